import type { Item } from '../../shared/records'
import { Turns } from '../../shared/turns'
import { createTaskInSight } from '../items'
import { translateCached as t, useToastStore } from '../ui'
import { boardCommands, shownBoard } from './board-store'

const creations = new Turns()

// A task that is typed onto the board. The board stays as it is, but for the new card. Several
// come one after the other, in the order in which they were typed. False: there is none, and the
// user knows why.
export function createCard(columnId: string, title: string): Promise<boolean> {
  return creations.take(() => create(columnId, title)).catch(() => false)
}

async function create(columnId: string, title: string): Promise<boolean> {
  const item = await createTaskInSight({ columnId, title })
  if (item) notifyIfHiddenByFilter(item)
  return item !== null
}

export function notifyIfHiddenByFilter(item: Item): void {
  if (shownBoard()?.passesFilters(item) !== false) return
  useToastStore.getState().push(t('board.cardHiddenByFilter'), 'info', {
    variant: 'subtle',
    durationMs: 6000,
    actions: [{ label: t('board.show'), onClick: boardCommands.resetFilters }],
  })
}
