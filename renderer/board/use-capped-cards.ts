import type { Item } from '../../shared/records'
import { BOARD_COLUMN_RENDER_CAP, useListRenderCap } from '../ui'
import { useBoardStore } from './board-store'
import { useBoard } from './use-board-view-model'

// Drawing more holds the window up for longer than a new card is worth.
const MOST_FOR_ONE = 1000

// The first cards of a column, and as many as it takes to see the one that was just typed.
export function useCappedCards(cards: readonly Item[], columnId: string) {
  const { boardScopeKey } = useBoard()
  const madeId = useBoardStore(state => state.madeId)
  const upToMade = madeId === null ? 0 : cards.findIndex(card => card.id === madeId) + 1
  return useListRenderCap(
    cards,
    BOARD_COLUMN_RENDER_CAP,
    `${boardScopeKey}:${columnId}`,
    upToMade <= MOST_FOR_ONE ? upToMade : 0,
  )
}
