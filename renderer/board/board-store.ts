import { create } from 'zustand'
import type { Item } from '../../shared/records'
import type { BoardCards } from './model/board-cards'
import { type BoardFilters, EMPTY_BOARD_FILTERS } from './model/board-filters'
import {
  applyKanbanSelectionClick,
  type CardSelection,
  NOTHING_SELECTED,
  type SelectionClick,
  shouldMultiDragCard,
  toggled,
} from './model/card-selection'

// What the user narrowed the board to and what he chose on it, for as long as it is open.

interface BoardState {
  filters: BoardFilters
  selection: CardSelection
  // The column for which a task is being typed.
  typingIn: string | null
  // The card that was typed last.
  madeId: string | null
  // The card of which a panel is open, as it was then.
  held: Item | null
}

const CLOSED: BoardState = {
  filters: EMPTY_BOARD_FILTERS,
  selection: NOTHING_SELECTED,
  typingIn: null,
  madeId: null,
  held: null,
}

export const useBoardStore = create<BoardState>(() => CLOSED)

const set = useBoardStore.setState
const selected = () => useBoardStore.getState().selection

export const boardCommands = {
  setFilters: (patch: Partial<BoardFilters>) =>
    set(({ filters }) => ({ filters: { ...filters, ...patch } })),
  resetFilters: () => set({ filters: EMPTY_BOARD_FILTERS }),

  handleCardSelect: (click: SelectionClick) =>
    set(({ selection }) => ({ selection: applyKanbanSelectionClick(selection, click) })),
  toggleRowSelected: (id: string) =>
    set(({ selection }) => ({ selection: { ids: toggled(selection.ids, id), anchorId: id } })),
  selectTasks: (tasks: readonly Item[]) =>
    set({
      selection: { ids: new Set(tasks.map(task => task.id)), anchorId: tasks[0]?.id ?? null },
    }),
  clearSelection() {
    if (selected().ids.size > 0) set({ selection: NOTHING_SELECTED })
  },
  // Before a card is dragged: it takes the others along only when it is one of them.
  handlePrepareDrag(id: string) {
    if (!shouldMultiDragCard(id, selected().ids)) boardCommands.clearSelection()
  },

  typeIn: (typingIn: string | null) => set({ typingIn }),
  showMade: (madeId: string) => set({ madeId }),

  // Answers how to let it go.
  holdCard(id: string) {
    const held = shown?.boardTasks.find(task => task.id === id)
    // A panel can open another one.
    if (!held || useBoardStore.getState().held) return () => {}
    set({ held })
    return () => set({ held: null })
  },

  close: () => set(CLOSED),
}

// What is drawn at the moment, for what acts outside of the drawing: drags, menus, keys.
let shown: BoardCards | null = null

export function showBoard(cards: BoardCards | null): void {
  shown = cards
}

export function shownBoard(): BoardCards | null {
  return shown
}
