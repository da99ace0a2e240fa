/*
 * Draws one item in the side panel: banners, a head with its place, title and buttons, then a body
 * that depends on the type. A diagram gets a preview and a button to its large editor, and other
 * types get the text page with a switch between tree and board. Both bodies end in the same foot
 * with the save status. The item is read from the items store by its id, while the diagram's body
 * and the save state come from the workspace. The only state kept here is the writing statistics,
 * in a small store of their own.
 */
import { Maximize2, MessageSquarePlus, X } from 'lucide-react'
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { createStore, useStore } from 'zustand'
import type { Item } from '../../shared/records'
import { ItemLocationBreadcrumb } from '../chrome'
import { DiagramPreview } from '../diagrams'
import { boardLocation, itemById, useItemsStore } from '../items'
import { useTreeStore } from '../projects'
import { areaOf, useAppStore, workspacePorts } from '../shell'
import {
  Button,
  cn,
  DIALOG_BUTTON_CLASS,
  SegmentedControl,
  Tip,
  useT,
  useToastInsetRef,
} from '../ui'
import {
  type EditorStats,
  focusSidePage,
  PageBanners,
  QuickActions,
  requestCloseSidePage,
  SaveStatus,
  SidePage,
  ToolbarButton,
  tabOf,
  useEditorStore,
  useIsMasked,
  useSaveStatus,
  useTitleField,
} from '../workspace'

// To be keyed by the item.
export function ShownItem({ itemId }: { itemId: string }) {
  const item = useItemsStore(state => itemById(state.items, itemId))
  // An id that the items store doesn't hold draws nothing; the panel's frame stays around it.
  if (!item) return null
  return (
    <>
      <PageBanners itemId={itemId} />
      <Head item={item} />
      {item.type === 'diagram' ? <Diagram item={item} /> : <Written item={item} />}
    </>
  )
}

/**
 * Serves every type. A task has no button for the large editor, and the chat button is there only
 * when an area with the id 'assistant' is registered.
 */
function Head({ item }: { item: Item }) {
  const t = useT()
  const itemFoldersByProject = useTreeStore(state => state.tree?.itemFoldersByProject)
  const title = useTitleField(item.id, focusSidePage)
  return (
    <header className="border-surface-border border-b px-3 pt-2.5 pb-2">
      <ItemLocationBreadcrumb
        projectId={item.project_id}
        folderId={item.sidebar_folder_id ?? null}
        itemFoldersByProject={itemFoldersByProject}
        className="px-1"
      />
      {/* In the narrowest panel the buttons have a row of their own. */}
      <div className="mt-1 flex flex-wrap items-center gap-x-1">
        <Tip content={title.value}>
          <input
            {...title}
            className="h-8 min-w-40 flex-1 truncate rounded-sm bg-transparent px-1 font-heading text-chrome-lg outline-none placeholder:text-subtle"
          />
        </Tip>
        <div className="ml-auto flex items-center">
          {item.type !== 'task' && (
            <ToolbarButton
              label={t('itemPanel.fullscreen')}
              icon={Maximize2}
              onClick={() => openLarge(item)}
            />
          )}
          <QuickActions itemId={item.id} />
          {areaOf('assistant') && (
            <ToolbarButton
              label={t('itemPanel.attachToChat')}
              icon={MessageSquarePlus}
              onClick={() => attachToChat(item.id)}
            />
          )}
          <ToolbarButton
            label={t('itemPanel.close')}
            icon={X}
            onClick={() => void requestCloseSidePage()}
          />
        </div>
      </div>
    </header>
  )
}

function openLarge({ id, type }: Item): void {
  // Read at the click and not on import, so that whatever stands in workspacePorts by then is
  // called. Anything but a diagram goes to the note editor, which is why the head leaves the
  // button out for tasks.
  const { openDiagramEditor, openNoteEditor } = workspacePorts
  const open = type === 'diagram' ? openDiagramEditor : openNoteEditor
  // The workspace tells of an open that fails.
  open(id, { fullscreen: true, takesKeyboard: true }).catch(() => {})
}

function attachToChat(itemId: string): void {
  const { chatOpen, setChatAttach, toggleChat } = useAppStore.getState()
  // Attached before the chat opens, so the chat finds the item there when it is first drawn.
  setChatAttach(itemId)
  // The action only toggles: without this check a chat that is already open would close.
  if (!chatOpen) toggleChat()
}

function Diagram({ item }: { item: Item }) {
  const t = useT()
  // Null as long as the editor store has no tab or no body for the item; the preview has to cope
  // with that.
  const body = useEditorStore(state => tabOf(state, item.id)?.body ?? null)
  const button = useRef<HTMLButtonElement>(null)
  // There is no text to write in here, so the button takes the focus. It does so once for each
  // mount, and as the parent keys by item, the next diagram takes it again. The layout effect runs
  // before the browser paints.
  useLayoutEffect(() => button.current?.focus(), [])
  return (
    <>
      <div className="min-h-0 flex-1">
        <DiagramPreview body={body} onOpen={() => openLarge(item)} />
      </div>
      <div className="p-3">
        <Button
          ref={button}
          variant="outline"
          className={cn(DIALOG_BUTTON_CLASS, 'w-full')}
          onClick={() => openLarge(item)}
        >
          {t('itemPanel.openDiagramEditor')}
        </Button>
      </div>
      <Foot itemId={item.id} />
    </>
  )
}

function Written({ item }: { item: Item }) {
  const t = useT()
  // The counts change with every letter: only the number is to be drawn anew for that.
  const [stats] = useState(() => createStore<EditorStats | null>(() => null))
  // The second argument replaces the whole state, so no field of the last statistics is left over.
  // The callback stays the same between draws, so it gives the page no cause to subscribe again.
  const setStats = useCallback((next: EditorStats) => stats.setState(next, true), [stats])
  const isMasked = useIsMasked(item.id)
  // Null before the first statistics and while heavyPending is set, which hides the count instead
  // of showing an old one. The selector returns a plain number, so a change that leaves the count
  // at, say, 120 draws nothing anew.
  const words = useStore(stats, now => (now && !now.heavyPending ? now.words : null))
  return (
    <>
      <Location item={item} />
      {item.type === 'task' && (
        <p className="px-4 pt-3 text-compact text-subtle">{t('itemPanel.description')}</p>
      )}
      <SidePage itemId={item.id} onStatsChange={setStats} />
      <Foot itemId={item.id}>
        {item.type === 'note' &&
          !isMasked &&
          words !== null &&
          t('itemPanel.wordCount', { count: words })}
      </Foot>
    </>
  )
}

function Location({ item }: { item: Item }) {
  const t = useT()
  const place = item.on_board ? 'board' : 'tree'
  return (
    <div className="flex items-center justify-between gap-3 border-surface-border border-b px-4 py-2">
      <span className="text-compact text-subtle">{t('location.field')}</span>
      <SegmentedControl
        ariaLabel={t('location.field')}
        value={place}
        items={[
          { id: 'tree', label: t('location.inTree') },
          { id: 'board', label: t('location.onBoard') },
        ]}
        onChange={next => {
          // A press on the segment that is already chosen must not start a move to where the item
          // lies.
          if (next === place) return
          void (next === 'board'
            ? boardLocation.moveToBoard(item)
            : boardLocation.returnToTree(item))
        }}
      />
    </div>
  )
}

// Whether it is stored.
function Foot({ itemId, children }: { itemId: string; children?: ReactNode }) {
  // Children follow the save status: the word count of a note, and nothing for a diagram.
  return (
    <footer
      ref={useToastInsetRef()}
      className="flex h-bar-status shrink-0 items-center gap-2 border-surface-border border-t bg-chrome px-3 text-chrome-xs text-subtle tabular-nums"
    >
      <SaveStatus {...useSaveStatus(itemId)} />
      {children}
    </footer>
  )
}
