/*
 * Gathers the projects in scope, their items and the board's settings, has boardCards work out the
 * cards, and adds what the view needs around them. The work is memoized in two steps, so that the
 * cards are computed again only when their own inputs or the date change. The result reaches
 * components through BoardProvider and useBoard, while the cards alone are also published with
 * showBoard for as long as the board is mounted.
 */
import { createContext, useContext, useLayoutEffect, useMemo } from 'react'
import type { KanbanColumn } from '../../shared/board/columns'
import { DEFAULT_SPACE_ID, isSelectionFailSafe } from '../../shared/projects/spaces'
import type { Project } from '../../shared/records'
import { localDateString } from '../../shared/schedule/days'
import { useBoardItems } from '../items'
import { useActiveSpace, useAtRefresh } from '../projects'
import { useAppStore } from '../shell'
import { showBoard, useBoardStore } from './board-store'
import { kanbanBoardScopeKey } from './board-ui-state'
import { type BoardCards, boardCards } from './model/board-cards'

export interface BoardViewModel extends BoardCards {
  // Null: all projects of the space.
  currentProjectId: string | null
  boardScopeKey: string
  // What is typed for a board belongs to it: each space has one of all its projects.
  draftScope: string
  /**
   * Includes the column of what is done even when `shownColumns` leaves it out.
   */
  columnIds: readonly string[]
  // What is drawn: the column of what is done can be hidden.
  shownColumns: readonly KanbanColumn[]
  projectById: ReadonlyMap<string, Project>
  // With cards of several projects each says its own.
  showProjectNames: boolean
  // The columns of a project can be chosen.
  canEditSelection: boolean
  /**
   * Tells why no card is visible; null as long as at least one is.
   */
  emptyState: 'project' | 'space' | 'filters' | null
}

const BoardContext = createContext<BoardViewModel | null>(null)

export const BoardProvider = BoardContext.Provider

export function useBoard(): BoardViewModel {
  const board = useContext(BoardContext)
  // Throwing here spares callers a null check, but they must be rendered below BoardProvider.
  if (!board) throw new Error('Only the board has cards')
  return board
}

export function useBoardViewModel(): BoardViewModel {
  const space = useActiveSpace()
  const currentProjectId = useAppStore(state => state.currentProjectId)
  // An archived project is shown by itself alone.
  const projects = currentProjectId === null ? space.activeProjects : space.projects
  const items = useBoardItems(projects)
  const kanban = useAppStore(state => state.kanban)
  const kanbanColumnsByProject = useAppStore(state => state.kanbanColumnsByProject)
  const doneDisplay = useAppStore(state => state.kanbanDoneDisplay)
  const hideDays = useAppStore(state => state.kanbanDoneHideDays)
  const filters = useBoardStore(state => state.filters)
  // Below it is compared with the items by identity, not by id: once the item is replaced by a new
  // object or leaves the list, the old object is what is held.
  const inPanel = useBoardStore(state => state.held)
  // Most panels open and close without any change of the card.
  const held = inPanel && !items.includes(inPanel) ? inPanel : null
  // A string compares equal all day long, so a refresh recomputes the cards only when the date has
  // turned. Until then the `now` inside the memo is the time of the last computation.
  const day = useAtRefresh(() => localDateString(new Date()))

  // biome-ignore lint/correctness/useExhaustiveDependencies: on another day other tasks are late
  const cards = useMemo(
    () =>
      boardCards({
        items,
        kanban,
        kanbanColumnsByProject,
        currentProjectId,
        scopeProjectIds: projects.map(project => project.id),
        filters,
        held,
        doneDisplay,
        hideDays,
        now: new Date(),
      }),
    [
      items,
      kanban,
      kanbanColumnsByProject,
      currentProjectId,
      projects,
      filters,
      held,
      doneDisplay,
      hideDays,
      day,
    ],
  )
  // `own` adds the current project when it is archived and so absent from the active ones. An
  // active one is listed twice, but the Map keeps one entry per id.
  const projectById = useMemo(() => {
    const own = projects.filter(project => project.id === currentProjectId)
    return new Map([...space.activeProjects, ...own].map(project => [project.id, project]))
  }, [space.activeProjects, projects, currentProjectId])
  // When the cards change, the cleanup publishes null and the new cards follow in the same commit,
  // before the browser paints. After unmounting, null remains.
  useLayoutEffect(() => {
    showBoard(cards)
    return () => showBoard(null)
  }, [cards])

  return useMemo(() => {
    const { renderColumns, doneColumnId } = cards
    const isDoneHidden = doneDisplay === 'hideColumn'
    // The key is made from the project alone, so without a project it cannot tell spaces apart.
    // `draftScope` therefore uses the space's id there: a space s1 that is not the default gives
    // space:s1.
    const boardScopeKey = kanbanBoardScopeKey(currentProjectId)
    return {
      ...cards,
      currentProjectId,
      boardScopeKey,
      draftScope:
        currentProjectId || space.id === DEFAULT_SPACE_ID ? boardScopeKey : `space:${space.id}`,
      columnIds: renderColumns.map(column => column.id),
      shownColumns: isDoneHidden
        ? renderColumns.filter(column => column.id !== doneColumnId)
        : renderColumns,
      projectById,
      showProjectNames: currentProjectId === null,
      canEditSelection:
        currentProjectId !== null &&
        !isSelectionFailSafe(kanban, kanbanColumnsByProject[currentProjectId]),
      emptyState: emptyStateOf(cards, currentProjectId),
    }
  }, [cards, currentProjectId, space.id, doneDisplay, kanban, kanbanColumnsByProject, projectById])
}

function emptyStateOf(
  { baseVisibleCount, filteredVisibleCount }: BoardCards,
  currentProjectId: string | null,
): BoardViewModel['emptyState'] {
  // Checked before the filters: a project that has no cards to begin with reports 'project' even
  // while a filter is set.
  if (baseVisibleCount === 0) return currentProjectId === null ? 'space' : 'project'
  return filteredVisibleCount === 0 ? 'filters' : null
}
