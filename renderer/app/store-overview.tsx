/*
 * Lists the items of the active space under project headings, or falls back to the editor's home
 * when the loaded store has nothing to list here. StoreOverview takes the space, the chosen
 * project and the items from hooks, rowsOf flattens them into one array of headings and items, and
 * Virtuoso mounts an OverviewRow for the rows in and near the viewport. A click on an item asks
 * the app store to open it by its id.
 */
import { SquareCheck } from 'lucide-react'
import { useMemo } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { Item, Project } from '../../shared/records'
import { ICONS, useItemsStore, useSpaceItems } from '../items'
import { ProjectBullet, useActiveSpace } from '../projects'
import { useAppStore } from '../shell'
import { ICON_SM } from '../ui'
import { EditorHome } from '../workspace'

type Row = { kind: 'project'; project: Project } | { kind: 'item'; item: Item }

// The active space, project by project. Shown where neither board nor editor is.
export function StoreOverview() {
  const space = useActiveSpace()
  const currentProjectId = useAppStore(state => state.currentProjectId)
  const items = useSpaceItems(space)
  const isLoaded = useItemsStore(state => state.loadedOnce)
  const rows = useMemo(() => {
    // With no project chosen every active project passes. A chosen one that isn't among the active
    // ones leaves no rows at all, which leads to EditorHome below.
    const projects = space.activeProjects.filter(
      project => !currentProjectId || project.id === currentProjectId,
    )
    return rowsOf(projects, items)
  }, [space.activeProjects, currentProjectId, items])

  // A project without items still has its heading, so the test looks for an item row and not at
  // the length. Until the first load has ended, only the empty frame is drawn.
  if (isLoaded && !rows.some(row => row.kind === 'item')) return <EditorHome />
  return (
    <div className="h-full overflow-hidden bg-surface">
      <div className="mx-auto h-full max-w-[var(--page-sheet)] border-surface-border border-x bg-editor-bg">
        {isLoaded && (
          <Virtuoso
            className="h-full"
            data={rows}
            computeItemKey={(_, row) => (row.kind === 'item' ? row.item.id : row.project.id)}
            itemContent={(_, row) => <OverviewRow row={row} />}
            increaseViewportBy={400}
            components={PADDING}
          />
        )}
      </div>
    </div>
  )
}

/**
 * Defined once, outside the component: functions made anew on each render would be new component
 * types to React, which would mount header and footer again.
 */
const PADDING = { Header: () => <div className="h-6" />, Footer: () => <div className="h-10" /> }

function OverviewRow({ row }: { row: Row }) {
  if (row.kind === 'project') {
    const { color, name } = row.project
    return (
      <h2 className="flex items-center gap-2 px-16 pt-6 pb-2 font-heading text-page-h3">
        <span className="flex w-3.5 justify-center">
          <ProjectBullet color={color} />
        </span>
        <span className="truncate">{name}</span>
      </h2>
    )
  }
  const { item } = row
  const Icon = iconOf(item)
  return (
    <button
      type="button"
      className="flex h-7 w-full items-center gap-2 px-16 text-left text-chrome-md text-muted hover:bg-hover hover:text-fg focus-visible:-outline-offset-2"
      onClick={() => useAppStore.getState().openItem(item.id)}
    >
      <Icon aria-hidden size={ICON_SM} className="shrink-0 text-subtle" />
      <span className="truncate">{item.title}</span>
    </button>
  )
}

/**
 * Groups the items in one pass, then walks the projects, so projects keep their order and items
 * keep theirs within a project. Projects A, B with items b1, a1, b2 give A, a1, B, b1, b2. An item
 * whose project isn't in the list is dropped.
 */
function rowsOf(projects: readonly Project[], items: readonly Item[]): Row[] {
  const byProject = new Map<string, Item[]>()
  for (const item of items) {
    const list = byProject.get(item.project_id)
    if (list) list.push(item)
    else byProject.set(item.project_id, [item])
  }
  return projects.flatMap((project): Row[] => [
    { kind: 'project', project },
    ...(byProject.get(project.id) ?? []).map(item => ({ kind: 'item', item }) as const),
  ])
}

function iconOf({ type, body_format }: Item) {
  // The type decides first. The body format only counts for what is neither a diagram nor a task.
  if (type === 'diagram') return ICONS.diagram
  if (type === 'task') return SquareCheck
  return body_format === 'text' ? ICONS['note-text'] : ICONS['note-doc']
}
