/*
 * Shows a searchable list of diagrams beside an anchor and puts the chosen one into the page of
 * the session. Query and scope are local state, and the list is filtered from them on each render.
 * Choosing a row closes the panel and inserts at once; creating closes it first, waits for the new
 * diagram, then inserts and opens it. Dismissing inserts nothing and gives the focus back to the
 * editor.
 */
import { Network, Plus } from 'lucide-react'
import { useCallback, useState } from 'react'
import type { Item } from '../../../../shared/records'
import { createOperations, itemById, useItemsStore } from '../../../items'
import { useProjectsStore } from '../../../projects'
import { useAppStore } from '../../../shell'
import {
  type AnchorRect,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  MenuSeparator,
  SegmentedControl,
  useT,
} from '../../../ui'
import { insertDiagramEmbed } from '../../commands'
import type { EditorSession } from '../../core/editor-session'
import { DismissLayer, FloatingPanel } from '../../links/floating-panel'
import { filterItemLinkCandidates, useAllItems } from '../../links/item-candidates'

/**
 * Limits the rows drawn, not the search: with 55 matches the heading says 55 and the list shows
 * the first 40. A narrower query brings up the rest.
 */
const ROW_CAP = 40

interface DiagramPickerProps {
  session: EditorSession
  anchor: AnchorRect
  onClose(): void
}

// Chooses the diagram that is to stand at the caret, or makes one.
export function DiagramPicker({ session, anchor, onClose }: DiagramPickerProps) {
  const t = useT()
  const { view, itemId } = session
  const [query, setQuery] = useState('')
  const [scope, setScope] = useState<'project' | 'all'>('project')
  const ownItems = useItemsStore(state => state.items)
  // The flag is true only for the wide scope. While this has no value, the filter below works on
  // the items of the store instead, so the list needn't wait.
  const allItems = useAllItems(scope === 'all')
  const projects = useProjectsStore(state => state.projects)
  // Null when the store's list doesn't hold the page. The create button is then left out, as there
  // is no project to create in.
  const ownProjectId = itemById(ownItems, itemId)?.project_id ?? null
  const diagrams = filterItemLinkCandidates(allItems ?? ownItems, {
    projectId: scope === 'project' ? ownProjectId : null,
    type: 'diagram',
    query,
  })
  // Names a new diagram and words the create button. The filter gets the query untrimmed; a query
  // of mere spaces counts as no title here.
  const title = query.trim()

  // The search field had the focus, so the view must take it back or typing would no longer reach
  // the page.
  const dismiss = useCallback(() => {
    onClose()
    view.focus()
  }, [onClose, view])

  function choose(diagram: Item) {
    onClose()
    insertDiagramEmbed(view, diagram.id)
  }

  // Takes the project as an argument because the button exists only where ownProjectId is set,
  // which spares a null check here. The scope doesn't matter: even when all projects are listed,
  // the new diagram goes into the page's own.
  async function create(projectId: string) {
    // Closed before the wait, so a second press can't create another diagram meanwhile.
    onClose()
    const options = { background: true, skipFlush: true, title }
    const diagram = await createOperations.createInProject('diagram', projectId, null, options)
    // The editor can be gone once the wait is over, and a destroyed view must get no transaction.
    // In that case the diagram isn't opened either.
    if (!diagram || view.isDestroyed) return
    // Inserted before the diagram is opened, while the view checked above is still there.
    insertDiagramEmbed(view, diagram.id)
    useAppStore.getState().openItem(diagram.id)
  }

  const label = t('richEditor.insertDiagramDialog')
  return (
    <>
      <DismissLayer onClose={dismiss} />
      <FloatingPanel
        anchor={anchor}
        content={`${diagrams.length} ${query}`}
        role="dialog"
        label={label}
        className="flex w-80 flex-col p-1"
      >
        <div className="flex flex-col gap-2 p-2">
          <p className="flex items-center gap-1.5 font-current">
            <Network aria-hidden size={ICON_SM} />
            {label}
            {diagrams.length > 0 && (
              <span className="ml-auto text-subtle tabular-nums">{diagrams.length}</span>
            )}
          </p>
          <Input
            autoFocus
            type="search"
            inputSize="sm"
            aria-label={t('richEditor.searchDiagramPlaceholder')}
            placeholder={t('richEditor.searchDiagramPlaceholder')}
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
          {diagrams.slice(0, ROW_CAP).map(diagram => (
            <button
              key={diagram.id}
              type="button"
              className={`${MENU_ITEM_CLASS} h-auto min-h-7 flex-col items-start gap-0 py-1`}
              onClick={() => choose(diagram)}
            >
              <span className="w-full truncate">{diagram.title}</span>
              <span className="w-full truncate text-chrome-xs text-subtle">
                {projects.find(({ id }) => id === diagram.project_id)?.name}
              </span>
            </button>
          ))}
          {diagrams.length === 0 && (
            <div className={`${MENU_NOTE_CLASS} px-2 py-3 text-center`}>
              <p>{t('itemLinkPicker.noDiagrams')}</p>
              <p>{t('itemLinkPicker.noDiagramsHint')}</p>
            </div>
          )}
        </div>
        {ownProjectId && (
          <>
            <MenuSeparator />
            <button
              type="button"
              className={MENU_ITEM_CLASS}
              onClick={() => void create(ownProjectId)}
            >
              <Plus aria-hidden size={ICON_SM} />
              <span className="truncate">
                {title
                  ? t('itemLinkPicker.createTitled', { title })
                  : t('itemLinkPicker.createDiagram')}
              </span>
            </button>
          </>
        )}
      </FloatingPanel>
    </>
  )
}
