import { DEFAULT_KANBAN_SETTINGS, getLastColumnId } from '../../../shared/board/columns'
import { normalizePrioritySettings, type PrioritySettings } from '../../../shared/board/priorities'
import {
  DEFAULT_SPACE_ID,
  resolveKanbanForSpace,
  spaceIdOfFolder,
} from '../../../shared/projects/spaces'
import {
  type BoardLayout,
  boardColumns,
  boardsOf,
  hasColumn,
  readLayout,
  spaceColumns,
} from '../../kanban/boards'
import { boardSettingsOf, writeBoardSettings } from '../../settings/settings'
import type { Store } from '../../store/store'

// The columns and priorities that the items of an archive refer to.
export interface ArchivedBoards extends BoardLayout {
  priorities: PrioritySettings | undefined
  // The statuses and priorities that its items have.
  used: ReadonlySet<string>
}

const MAX_ENTRIES = 10

// Inside a write, before the projects of the archive are there. Spaces that have tasks here, or
// that somebody has arranged, keep their columns, and get those in which tasks would be missing.
export function takeBoards(store: Store, archived: ArchivedBoards): void {
  const own = boardSettingsOf(store)
  const layout = readLayout({ store, settings: { get: () => own } })
  const hasTasks = (projectId: string) =>
    store.get(
      'SELECT 1 FROM items WHERE project_id = ? AND on_board = 1 AND deleted_at IS NULL',
      projectId,
    )
  const spacesHere = new Set<string>()
  for (const [id, folder] of layout.projects) {
    const space = spaceIdOfFolder(folder, layout.folders)
    if (own.priorities || layout.kanbanBySpace[space] || hasTasks(id)) spacesHere.add(space)
  }
  const kanbanBySpace = { ...layout.kanbanBySpace }
  for (const id of [DEFAULT_SPACE_ID, ...archived.folders.map(folder => folder.id)]) {
    const theirs = archived.kanbanBySpace[id]
    if (spacesHere.has(id)) {
      const { columns } = resolveKanbanForSpace(layout, id, layout.folders)
      // The first and the last stand for what is new and what is done on every board.
      const between = (theirs ?? DEFAULT_KANBAN_SETTINGS).columns.slice(1, -1)
      const missing = missingOf(columns, between, archived.used)
      const place = columns.length - 1
      if (missing.length > 0)
        kanbanBySpace[id] = { columns: columns.toSpliced(place, 0, ...missing) }
    } else if (theirs) kanbanBySpace[id] = theirs
    else delete kanbanBySpace[id]
  }
  const isHere = ([id]: [string, unknown]) => layout.projects.has(id)
  const boards = { ...archived, kanbanBySpace }
  // Without its last column, another one would stand for what is done.
  const isWhole = ([id]: [string, unknown]) =>
    hasColumn(spaceColumns(boards, id), getLastColumnId(boardColumns(archived, id)))
  const selections = [
    ...Object.entries(layout.kanbanColumnsByProject).filter(isHere),
    ...Object.entries(archived.kanbanColumnsByProject)
      .filter(entry => !isHere(entry))
      .filter(isWhole),
  ]
  const { levels } = normalizePrioritySettings(own.priorities)
  const theirLevels = normalizePrioritySettings(archived.priorities).levels
  const missingLevels = missingOf(levels, theirLevels, archived.used)
  writeBoardSettings(store, {
    kanbanBySpace,
    kanbanColumnsByProject: Object.fromEntries(selections),
    ...(spacesHere.size === 0
      ? { priorities: archived.priorities }
      : missingLevels.length > 0 && { priorities: { levels: [...levels, ...missingLevels] } }),
  })
}

function missingOf<Entry extends { id: string }>(
  own: readonly Entry[],
  theirs: readonly Entry[],
  used: ReadonlySet<string>,
): Entry[] {
  return theirs
    .filter(({ id }) => used.has(id) && own.every(entry => entry.id !== id))
    .slice(0, MAX_ENTRIES - own.length)
}

// The column here of a task that stood in one there. It stays open or done, though the same column may be
// the last one in only one of both stores; one that stands in that column here already stays there, too.
export function columnFinder(
  store: Store,
  archived: ArchivedBoards,
): (task: { id: string; project_id: string; status: string }) => string {
  const own = boardSettingsOf(store)
  const boards = boardsOf({ store, settings: { get: () => own } })
  return ({ id, project_id, status }) => {
    const doneId = boards.doneColumn(project_id)
    const isDone = status === getLastColumnId(boardColumns(archived, project_id))
    const stays =
      isDone === (status === doneId) ||
      store.get('SELECT 1 FROM items WHERE id = ? AND status = ?', id, status)
    if (stays && boards.hasColumn(project_id, status)) return status
    return isDone ? doneId : boards.firstColumn(project_id)
  }
}
