/*
 * Offers what can be done with a page as a whole, as buttons in a toolbar and as rows in a menu.
 * The quick actions exist in both forms, and the width of the row decides which one is seen. Rows
 * close the menu and then act, mostly by a request to another store or a command of an area.
 * Saving fields and making a template both need the text of the editor first, so they flush the
 * panes before they go on.
 */
import { Ellipsis, Link } from 'lucide-react'
import { useRef, useState } from 'react'
import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import { type Item, isTextPage } from '../../../shared/records'
import { itemById, itemOperations, useItemsStore, usePageActionsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import { allAreas, commandOf } from '../../shell'
import {
  Button,
  cn,
  ICON_MD,
  invoke,
  localizeIpcError,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  MenuSeparator,
  Popover,
  passUndo,
  translateCached,
  useT,
  useToastStore,
} from '../../ui'
import { useEditorStore } from '../editor-store'
import { isLockGated } from '../item-lock-store'
import { copyTabLink } from '../save/copy-tab-link'
import { flushAllPanes } from '../save/pane-registry'
import { flushAndSaveAll } from '../save/save-all'
import { tabOf } from '../state'
import { ToolbarButton } from './editor-toolbar'
import { ItemActionRows } from './item-action-rows'
import { itemEditorOf } from './item-editors'
import { SaveTemplateDialog } from './tabs/save-template-dialog'

/**
 * Text and title are left out of the type, so a caller can't overwrite them by this way.
 */
type ItemFields = Omit<PayloadOf<(typeof itemChannels)['items:update']>, 'id' | 'body' | 'title'>

/**
 * Taken once from the store, because functions outside of components use it too.
 */
const toast = useToastStore.getState().push

// Stores fields of the page that the pane shows. False: the user was told why not.
export async function saveItemFields(itemId: string, fields: ItemFields): Promise<boolean> {
  passUndo()
  try {
    // The text first: an answer with the text from before would come after it.
    await flushAndSaveAll()
    await itemOperations.updateItem(itemId, fields)
    return true
  } catch (error) {
    // Both steps end up here: if saving the text throws, the fields were never sent.
    toast(localizeIpcError(error, translateCached('tabBar.saveFailed')), 'error')
    return false
  }
}

// In a narrow row they stand in the page's menu.
export function QuickActions({ itemId }: { itemId: string }) {
  const t = useT()
  const hasAddress = useHasAddress(itemId)
  return (
    <div className="flex items-center in-data-compact:hidden">
      {hasAddress && (
        <ToolbarButton
          label={t('copyItemLink.copy')}
          icon={Link}
          onClick={() => void copyTabLink(itemId)}
        />
      )}
      {allAreas().map(
        ({ id, pageButton: PageButton }) => PageButton && <PageButton key={id} itemId={itemId} />,
      )}
    </div>
  )
}

/**
 * The same actions as in QuickActions, as rows. `run` comes from the menu and closes it before the
 * action.
 */
function QuickRows({ itemId, run }: { itemId: string; run(action: () => void): () => void }) {
  const t = useT()
  const hasAddress = useHasAddress(itemId)
  return (
    <>
      {hasAddress && (
        <MenuRow label={t('copyItemLink.copy')} onClick={run(() => void copyTabLink(itemId))} />
      )}
      {allAreas().map(
        ({ id, pageMenuRow: row }) =>
          row && <MenuRow key={id} label={t(row.title)} onClick={run(() => row.run(itemId))} />,
      )}
      <MenuSeparator />
    </>
  )
}

/**
 * A page has an address to copy only when its project is among the loaded ones. An item that isn't
 * in the store gives no project id, finds no project and so answers false.
 */
function useHasAddress(itemId: string): boolean {
  const projectId = useItemsStore(({ items }) => itemById(items, itemId)?.project_id)
  return useProjectsStore(state => state.projects.some(({ id }) => id === projectId))
}

// What is done with the page as a whole.
export function DocumentMenu({ itemId }: { itemId: string }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  // Held beside the popover and not in its rows, since the menu closes before the dialog opens.
  // Null keeps the dialog shut.
  const [template, setTemplate] = useState<TemplateDraft | null>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  const [isRowNarrow, setRowNarrow] = useState(false)
  return (
    <>
      <Popover
        open={isOpen}
        onOpenChange={open => {
          setOpen(open)
          // QuickActions hide by style under this same attribute, so the rows appear just where
          // the buttons don't. It is looked up at each opening and holds until the next one.
          if (open) setRowNarrow(Boolean(trigger.current?.closest('[data-compact]')))
        }}
        align="right"
        label={t('docActions.title')}
        contentClassName="min-w-[240px] max-w-[320px]"
        trigger={
          <Button ref={trigger} size="sm">
            <Ellipsis aria-hidden size={ICON_MD} />
          </Button>
        }
      >
        <DocumentRows
          itemId={itemId}
          hasQuickRows={isRowNarrow}
          close={() => setOpen(false)}
          onTemplate={setTemplate}
        />
      </Popover>
      <SaveTemplateDialog
        open={template !== null}
        defaultName={template?.name ?? ''}
        onSave={name => {
          // The name from the dialog replaces the page's title in the draft. On false the draft
          // stays, and with it the dialog and the name typed there.
          if (template && saveTemplate({ ...template, name })) setTemplate(null)
        }}
        onCancel={() => setTemplate(null)}
      />
    </>
  )
}

interface DocumentRowsProps {
  itemId: string
  hasQuickRows: boolean
  close(): void
  /**
   * Null when the page couldn't be read: no dialog opens then.
   */
  onTemplate(template: TemplateDraft | null): void
}

function DocumentRows({ itemId, hasQuickRows, close, onTemplate }: DocumentRowsProps) {
  const t = useT()
  const item = useItemsStore(({ items }) => itemById(items, itemId))
  // The title of a document is edited above its text. A pinned tab shows none.
  const isPinned = useEditorStore(state => tabOf(state, itemId)?.pinned === true)
  // Gives the component as it was registered, the same one each time, so the rows are drawn anew
  // only when the tab's kind changes its menu. Undefined without a tab or without own rows.
  const OwnRows = useEditorStore(state => {
    const tab = tabOf(state, itemId)
    return tab && itemEditorOf(tab.viewMode)?.menu
  })
  // Stands behind the hooks, which React needs in the same order at every draw, also when the item
  // has just gone.
  if (!item) return null
  // What is neither a diagram nor a text page. Templates and the view as code are for these alone.
  const isDocument = item.type !== 'diagram' && !isTextPage(item)
  // A pinned diagram gets neither this row nor the labels, and so the separator below them is left
  // out as well.
  const canRename = !isDocument && !isPinned
  // Makes a click handler that closes the menu first and then acts, so a dialog doesn't open
  // behind an open menu. Rows from elsewhere get `close` itself instead.
  const run = (action: () => void) => () => {
    close()
    action()
  }
  return (
    <>
      {hasQuickRows && <QuickRows itemId={itemId} run={run} />}
      <ItemActionRows item={item} close={close} />
      {canRename && (
        <MenuRow
          label={t('docActions.rename')}
          onClick={run(() => usePageActionsStore.getState().requestRename(itemId))}
        />
      )}
      {item.type !== 'diagram' && (
        <MenuRow
          label={t('docActions.labels')}
          onClick={run(() => usePageActionsStore.getState().requestLabels(itemId))}
        />
      )}
      {(canRename || item.type !== 'diagram') && <MenuSeparator />}
      {item.type !== 'diagram' && <CopyRows item={item} run={run} />}
      {isDocument && !item.locked && (
        <MenuRow
          label={t('docActions.saveAsTemplate')}
          onClick={run(() => onTemplate(readTemplate(item)))}
        />
      )}
      {isDocument && (
        <MenuRow
          label={t('noteSource.viewAsCode')}
          onClick={run(() => usePageActionsStore.getState().requestViewSource(itemId))}
        />
      )}
      {item.type !== 'diagram' && <MenuSeparator />}
      {OwnRows && <OwnRows itemId={itemId} close={close} />}
      <MenuRow
        label={t(item.recurrence ? 'itemAction.deleteSeries' : 'itemAction.delete')}
        className={MENU_DANGER_CLASS}
        onClick={run(() => usePageActionsStore.getState().requestDelete(item))}
      />
    </>
  )
}

// The page for others, in a file or on paper.
function CopyRows({ item, run }: { item: Item; run(action: () => void): () => void }) {
  const t = useT()
  const exportPage = commandOf('exportPage')
  // While the lock gate holds, the row is missing just as if there were no such command.
  const printPage = isLockGated(item.id, item.locked) ? undefined : commandOf('printPage')
  return (
    <>
      {exportPage && (
        <MenuRow label={t('docActions.exportPage')} onClick={run(() => exportPage(item.id))} />
      )}
      {printPage && (
        <MenuRow label={t('docActions.print')} onClick={run(() => printPage(item.id))} />
      )}
    </>
  )
}

function MenuRow(props: { label: string; className?: string; onClick(): void }) {
  return (
    <button type="button" className={cn(MENU_ITEM_CLASS, props.className)} onClick={props.onClick}>
      {props.label}
    </button>
  )
}

/**
 * A copy from the moment the row was pressed: what is typed into the page later isn't in it.
 */
interface TemplateDraft {
  itemId: string
  name: string
  body: string
}

function readTemplate({ id, title }: Item): TemplateDraft | null {
  try {
    // Brings what the editors still hold into their tabs. Without it the template would get the
    // text from before the last edits; if it throws, no draft is made.
    flushAllPanes()
  } catch (error) {
    console.error('The page could not be read for its template:', error)
    toast(translateCached('workspacePane.templateSaveFailed'), 'error')
    return null
  }
  // Read only after the flush, from the tab and not from the item. Without an open tab the body is
  // empty.
  return { itemId: id, name: title, body: tabOf(useEditorStore.getState(), id)?.body ?? '' }
}

// False: the dialog stays open. The page may have been locked since it was opened.
function saveTemplate({ itemId, name, body }: TemplateDraft): boolean {
  // Looked up anew by id, as the draft knows nothing of locks. An item that is gone counts like a
  // locked one.
  const item = itemById(useItemsStore.getState().items, itemId)
  if (!item || item.locked) {
    toast(translateCached('workspacePane.templateBlockedLocked'), 'error')
    return false
  }
  invoke('templates:save', { name, body }).then(
    () => toast(translateCached('workspacePane.templateSaved'), 'info'),
    error =>
      toast(localizeIpcError(error, translateCached('workspacePane.templateSaveFailed')), 'error'),
  )
  // Says only that the save has been sent off. The dialog closes on it, and a later failure
  // reaches the user as a toast.
  return true
}
