import type { TodayData, TodayItem } from '../../shared/channel-payloads'
import type { sidebarChannels } from '../../shared/channels/sidebar'
import { isBoardBaseVisible, resolveKanbanDoneDisplay } from '../../shared/done-display'
import type { ProjectItemFolder } from '../../shared/records'
import type { Context, HandlersOf } from '../context'
import { listFolders } from '../folders/store'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'

export const sidebarHandlers: HandlersOf<typeof sidebarChannels> = {
  'sidebar:today': (_payload, context) => {
    const { store, now } = context
    const projects = listProjects(store)
    const rows = treeRows(context)
    return {
      date: localDay(now()),
      notesByProject: groupByProject(rows.filter(row => row.type !== 'diagram')),
      diagramsByProject: groupByProject(rows.filter(row => row.type === 'diagram')),
      itemFoldersByProject: groupByProject(
        store.all<ProjectItemFolder>(
          'SELECT id, project_id, name, sort_order, parent_id FROM item_folders ORDER BY sort_order, name, id',
        ),
      ),
      projects: projects.filter(project => project.status === 'active'),
      archived: projects.filter(project => project.status === 'archived'),
      folders: listFolders(store),
      boardCountsByProject: boardCounts(context),
    } satisfies TodayData
  },
}

function treeRows({ store }: Context): TodayItem[] {
  return store
    .all<Omit<TodayItem, 'all_day' | 'locked'> & { all_day: number; locked: number }>(
      `SELECT items.id, title, type, body_format, due_date, scheduled_at, all_day, project_id,
         projects.name AS project_name, projects.color AS project_color, items.status, locked,
         sidebar_rank, sidebar_folder_id
       FROM items JOIN projects ON projects.id = items.project_id
       WHERE on_board = 0 AND deleted_at IS NULL ORDER BY sidebar_rank, items.id`,
    )
    .map(row => ({ ...row, all_day: row.all_day === 1, locked: row.locked === 1 }))
}

// How many cards each project's board shows before any filter.
function boardCounts(context: Context): Record<string, number> {
  const { store, settings, now } = context
  const { kanbanDoneDisplay, kanbanDoneHideDays } = settings.get()
  const mode = resolveKanbanDoneDisplay(kanbanDoneDisplay)
  const boards = boardsOf(context)
  const counts: Record<string, number> = {}
  const cards = store.all<{ project_id: string; status: string; updated_at: string }>(
    `SELECT project_id, status, updated_at FROM items WHERE on_board = 1 AND deleted_at IS NULL`,
  )
  const today = now()
  for (const card of cards) {
    const isVisible = isBoardBaseVisible(
      { ...card, on_board: true },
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
