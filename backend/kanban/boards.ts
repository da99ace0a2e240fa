import {
  ARCHIVED_STATUS,
  getFirstColumnId,
  getLastColumnId,
  type KanbanSettings,
} from '../../shared/board/columns'
import {
  applySelectedColumns,
  type KanbanBySpace,
  type KanbanColumnsByProject,
  resolveKanbanForSpace,
  spaceIdOfFolder,
} from '../../shared/projects/spaces'
import type { ProjectFolder } from '../../shared/records'
import { listFolders } from '../folders/store'
import type { Store } from '../store/store'

// Everything that decides which columns a project's board has.
export interface BoardLayout {
  folders: readonly ProjectFolder[]
  // Project id to its folder.
  projects: ReadonlyMap<string, string | null>
  kanbanBySpace: KanbanBySpace
  kanbanColumnsByProject: KanbanColumnsByProject
}

interface LayoutSource {
  store: Store
  settings: { get(): Partial<Pick<BoardLayout, 'kanbanBySpace' | 'kanbanColumnsByProject'>> }
}

export function readLayout({ store, settings }: LayoutSource): BoardLayout {
  const { kanbanBySpace = {}, kanbanColumnsByProject = {} } = settings.get()
  const projects = store.all<{ id: string; folder_id: string | null }>(
    'SELECT id, folder_id FROM projects',
  )
  return {
    folders: listFolders(store),
    projects: new Map(projects.map(project => [project.id, project.folder_id])),
    kanbanBySpace,
    kanbanColumnsByProject,
  }
}

// The columns of the project's space.
export function spaceColumns(layout: BoardLayout, projectId: string): KanbanSettings {
  const folders = [...layout.folders]
  return resolveKanbanForSpace(layout, spaceOf(layout, projectId), folders)
}

export function spaceOf({ folders, projects }: BoardLayout, projectId: string): string {
  return spaceIdOfFolder(projects.get(projectId), folders)
}

// The columns of the project's own board: its space's, narrowed to its selection.
export function boardColumns(layout: BoardLayout, projectId: string): KanbanSettings {
  return applySelectedColumns(
    spaceColumns(layout, projectId),
    layout.kanbanColumnsByProject[projectId],
  )
}

// Where a card goes that comes back to a column which can be gone by now: where those went that stood in it.
export function remainingColumn(context: LayoutSource, projectId: string, status: string): string {
  const layout = readLayout(context)
  const isThere = status === ARCHIVED_STATUS || hasColumn(spaceColumns(layout, projectId), status)
  return isThere ? status : getFirstColumnId(boardColumns(layout, projectId))
}

// For one request: folders and settings can change after it.
export function boardsOf(context: LayoutSource) {
  let layout: BoardLayout | undefined
  const boards = new Map<string, KanbanSettings>()

  function boardOf(projectId: string): KanbanSettings {
    let board = boards.get(projectId)
    if (!board) {
      layout ??= readLayout(context)
      board = boardColumns(layout, projectId)
      boards.set(projectId, board)
    }
    return board
  }

  return {
    boardOf,
    firstColumn: (projectId: string) => getFirstColumnId(boardOf(projectId)),
    doneColumn: (projectId: string) => getLastColumnId(boardOf(projectId)),
    hasColumn: (projectId: string, status: string) => hasColumn(boardOf(projectId), status),
  }
}

export type Boards = ReturnType<typeof boardsOf>

export function hasColumn(columns: KanbanSettings, status: string): boolean {
  return columns.columns.some(column => column.id === status)
}
