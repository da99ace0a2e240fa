/*
 * Lets the user find a diagram or page, or create one, and hands it to the insert command of its
 * kind or to the caller. A table of kinds supplies the item type, icon, texts and command, so a
 * single component serves them all. The focus is remembered at the first render, so that
 * dismissing can lead back to it. Choosing inserts at once, while creating closes the panel,
 * waits, inserts and then opens the new item.
 */
import { FileSymlink, Network, Plus } from 'lucide-react'
import { useCallback, useState } from 'react'
import type { Item } from '../../../../shared/records'
import { createOperations, itemById, useItemsStore } from '../../../items'
import { useProjectsStore } from '../../../projects'
import { useAppStore } from '../../../shell'
import {
  type AnchorRect,
  focusedText,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  MenuSeparator,
  SegmentedControl,
  useT,
  useToastStore,
} from '../../../ui'
import { insertDiagramEmbed, insertPageEmbed } from '../../commands'
import { goBackTo } from '../../core/own-carets'
import type { EditorSession } from '../../editor/editor-session'
import { DismissLayer, FloatingPanel } from '../../links/floating-panel'
import { useItemLinkCandidates } from '../../links/item-candidates'

/**
 * Caps the rows drawn, while the heading counts all matches: 55 found means 55 in the heading and
 * 40 rows.
 */
const ROW_CAP = 40

/**
 * Two nulls steer the component: without a create text there is no create button, and without an
 * insert command the choice reaches nobody but onChoose. As const keeps the message keys and item
 * types literal, which lets them be checked where they are used.
 */
const KINDS = {
  diagram: {
    type: 'diagram',
    icon: Network,
    label: 'richEditor.insertDiagramDialog',
    search: 'richEditor.searchDiagramPlaceholder',
    create: 'itemLinkPicker.createDiagram',
    nothing: 'itemLinkPicker.noDiagrams',
    insert: insertDiagramEmbed,
  },
  page: {
    type: 'note',
    icon: FileSymlink,
    label: 'richEditor.embedPageDialog',
    search: 'richEditor.searchPagePlaceholder',
    create: 'itemLinkPicker.createPage',
    nothing: 'itemLinkPicker.empty',
    insert: insertPageEmbed,
  },
  // Of a link.
  otherPage: {
    type: 'note',
    icon: FileSymlink,
    label: 'richEditor.replacePageDialog',
    search: 'richEditor.searchPagePlaceholder',
    create: null,
    nothing: 'itemLinkPicker.empty',
    insert: null,
  },
} as const

interface EmbedPickerProps {
  kind: keyof typeof KINDS
  session: EditorSession
  anchor: AnchorRect
  // In place of what its kind does with it.
  onChoose?(item: Item): void
  onClose(): void
}

// Chooses the diagram or page that is to stand at the caret, or makes one.
export function EmbedPicker({ kind, session, anchor, onChoose, onClose }: EmbedPickerProps) {
  const t = useT()
  const { view, itemId } = session
  // What is left after type, icon and insert goes into texts. These are message keys, not yet
  // translated.
  const { type, icon: Icon, insert, ...texts } = KINDS[kind]
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<'project' | 'all'>('project')
  const projects = useProjectsStore(state => state.projects)
  // Selects just the id, so other changes in the items store don't render the picker again through
  // this line. Null if the list lacks the page, which also hides the create button.
  const ownProjectId = useItemsStore(state => itemById(state.items, itemId)?.project_id ?? null)
  // Null stands for no limit to a project, as chosen with the wide scope.
  const projectId = scope === 'project' ? ownProjectId : null
  const items = useItemLinkCandidates({ projectId, type, query })
  const title = query.trim()

  // The function itself is passed, so React calls it once, on the first render. That is before the
  // search field takes the focus by autoFocus; a later call would find the field instead.
  const [before] = useState(focusedText)

  const dismiss = useCallback(() => {
    onClose()
    goBackTo(before, view)
  }, [onClose, before, view])

  function choose(item: Item) {
    // A page must not be embedded in itself. The test applies only to kinds that insert, so a link
    // may still be pointed at its own page. The return comes before onClose and leaves the panel
    // open for another choice.
    if (insert && item.id === itemId) {
      useToastStore.getState().push(t('richEditor.cannotEmbedSelf'), 'warn')
      return
    }
    onChoose?.(item)
    onClose()
    // Runs after onClose, and is skipped for otherPage, which has no command.
    insert?.(view, item.id)
  }

  // Reached only through the create button, thus with a project and a kind that has a create text.
  // The item goes into the page's own project even when all projects are searched.
  async function create(projectId: string) {
    // Closing before the wait keeps a second press from creating a second item.
    onClose()
    const options = { background: true, skipFlush: true, title }
    const created = await createOperations.createInProject(type, projectId, null, options)
    // Nothing was created, or the editor went away during the wait. Either way there is no view to
    // insert into or no id to insert.
    if (!created || view.isDestroyed) return
    insert?.(view, created.id)
    useAppStore.getState().openItem(created.id)
  }

  const label = t(texts.label)
  return (
    <>
      <DismissLayer onClose={dismiss} />
      <FloatingPanel
        anchor={anchor}
        content={`${items.length} ${query}`}
        role="dialog"
        label={label}
        className="flex w-80 flex-col p-1"
      >
        <div className="flex flex-col gap-2 p-2">
          <p className="flex items-center gap-1.5 font-current">
            <Icon aria-hidden size={ICON_SM} />
            {label}
            {items.length > 0 && (
              <span className="ml-auto text-subtle tabular-nums">{items.length}</span>
            )}
          </p>
          <Input
            autoFocus
            type="search"
            inputSize="sm"
            aria-label={t(texts.search)}
            placeholder={t(texts.search)}
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
          <SegmentedControl
            ariaLabel={label}
            value={scope}
            onChange={setScope}
            items={[
              { id: 'project', label: t('itemLinkPicker.scopeThisProject') },
              { id: 'all', label: t('itemLinkPicker.scopeAllProjects') },
            ]}
          />
        </div>
        <div className="max-h-64 overflow-y-auto">
          {items.slice(0, ROW_CAP).map(item => (
            <button
              key={item.id}
              type="button"
              className={`${MENU_ITEM_CLASS} h-auto min-h-7 flex-col items-start gap-0 py-1`}
              onClick={() => choose(item)}
            >
              <span className="w-full truncate">{item.title}</span>
              <span className="w-full truncate text-chrome-xs text-subtle">
                {[
                  ...(type === 'note' ? [t('linkGraph.kindNote')] : []),
                  ...projects.flatMap(({ id, name }) => (id === item.project_id ? [name] : [])),
                ].join(' · ')}
              </span>
            </button>
          ))}
          {items.length === 0 && (
            <div className={`${MENU_NOTE_CLASS} px-2 py-3 text-center`}>
              <p>{t(texts.nothing)}</p>
              {kind === 'diagram' && <p>{t('itemLinkPicker.noDiagramsHint')}</p>}
            </div>
          )}
        </div>
        {ownProjectId && texts.create && (
          <>
            <MenuSeparator />
            <button
              type="button"
              className={MENU_ITEM_CLASS}
              onClick={() => void create(ownProjectId)}
            >
              <Plus aria-hidden size={ICON_SM} />
              <span className="truncate">
                {title ? t('itemLinkPicker.createTitled', { title }) : t(texts.create)}
              </span>
            </button>
          </>
        )}
      </FloatingPanel>
    </>
  )
}
