import type { Item } from '../../shared/records'
import { Turns } from '../../shared/turns'
import { createTaskInSight } from '../items'
import { translateCached as t, useToastStore } from '../ui'
import { boardCommands, shownBoard } from './board-store'
import { reorderCards } from './card-order'

const creations = new Turns()

// A task that is typed onto the board. The board stays as it is, but for the new card. Several
// come one after the other, in the order in which they were typed. False: there is none, and the
// user knows why.
export function createCard(columnId: string, title: string): Promise<boolean> {
  return creations.take(() => create(columnId, title)).catch(() => false)
}

async function create(columnId: string, title: string): Promise<boolean> {
  const item = await createTaskInSight({ columnId, title })
  if (!item) return false
  standLast(item)
  boardCommands.showMade(item.id)
  notifyIfHiddenByFilter(item)
  return true
}

// It comes behind the last card of its project. Where the column shows others too, that may be far
// from the field in which it was typed.
function standLast({ id, status, board_rank = '' }: Item): void {
  const others =
    shownBoard()
      ?.getColumnTasks(status)
      .filter(card => card.id !== id) ?? []
  if (others.every(card => (card.board_rank ?? '') < board_rank)) return
  reorderCards([{ status, item_ids: [...others.map(card => card.id), id] }], [id])
}

export function notifyIfHiddenByFilter(item: Item): void {
  if (shownBoard()?.passesFilters(item) !== false) return
  useToastStore.getState().push(t('board.cardHiddenByFilter'), 'info', {
    variant: 'subtle',
    durationMs: 6000,
    actions: [{ label: t('board.show'), onClick: boardCommands.resetFilters }],
  })
}
