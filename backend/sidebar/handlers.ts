import { isBoardBaseVisible, resolveKanbanDoneDisplay } from '../../shared/board/done-display'
import type { sidebarChannels } from '../../shared/channels/sidebar'
import type { TodayData } from '../../shared/items/lists'
import { Recurring } from '../../shared/wire/recurring'
import type { Basis, HandlersOf } from '../basis'
import { listFolders } from '../folders/store'
import { listItemFolders } from '../item-folders/store'
import type { Summaries } from '../items/summaries'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'
import type { TreeLists } from './tree-lists'

type Needs = Basis & { summaries: Summaries; treeDiagrams: TreeLists; treePages: TreeLists }

export const sidebarHandlers: HandlersOf<typeof sidebarChannels, Needs> = {
  'sidebar:today': (_payload, context) => {
    const { store, now } = context
    const projects = listProjects(store)
    return new Recurring<TodayData>({
      date: localDay(now()),
      notesByProject: context.treePages.byProject(projects),
      diagramsByProject: context.treeDiagrams.byProject(projects),
      itemFoldersByProject: groupByProject(listItemFolders(store)),
      projects: projects.filter(project => project.status === 'active'),
      archived: projects.filter(project => project.status === 'archived'),
      folders: listFolders(store),
      boardCountsByProject: boardCounts(context),
    })
  },
}

// How many cards each project's board shows before any filter.
function boardCounts(context: Basis & { summaries: Summaries }): Record<string, number> {
  const { summaries, settings, now } = context
  const { kanbanDoneDisplay, kanbanDoneHideDays } = settings.get()
  const mode = resolveKanbanDoneDisplay(kanbanDoneDisplay)
  const boards = boardsOf(context)
  const counts: Record<string, number> = {}
  const today = now()
  for (const card of summaries.all()) {
    if (card.on_board === 0) continue
    const isVisible = isBoardBaseVisible(
      { on_board: true, status: card.status, updated_at: card.updated_at },
      {
        doneColumnId: boards.doneColumn(card.project_id),
        mode,
        hideDays: kanbanDoneHideDays,
        now: today,
      },
    )
    if (isVisible) counts[card.project_id] = (counts[card.project_id] ?? 0) + 1
  }
  return counts
}

function groupByProject<Row extends { project_id: string }>(
  rows: readonly Row[],
): Record<string, Row[]> {
  const groups: Record<string, Row[]> = {}
  for (const row of rows) {
    const group = groups[row.project_id]
    if (group) group.push(row)
    else groups[row.project_id] = [row]
  }
  return groups
}

function localDay(date: Date): string {
  const part = (value: number) => String(value).padStart(2, '0')
  return `${date.getFullYear()}-${part(date.getMonth() + 1)}-${part(date.getDate())}`
}
