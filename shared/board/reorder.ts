/*
 * Works out new columns and keys for dropped cards without changing its input. `processBoardDrop`
 * first edits the id lists of the one or two columns concerned, applies them, reads back the order
 * of the board's columns as updates, and applies those to the original cards. `placesOfDragged`
 * serves the case where the board has changed since the drop, and returns places in the form that
 * `placeCards` takes. Both leave the choice of keys to `assignBoardRanks`, so cards whose keys
 * still fit keep them.
 */
import { dropAmong } from '../merging/merge-orders'
import type { Item } from '../records'
import { assignBoardRanks, sortBoardItems } from './order-keys'

// Plans what a dropped card changes. Nothing here is stored: the board shows the plan
// at once and sends its updates.

export interface BoardReorderUpdate {
  status: string
  item_ids: string[]
}

export interface BoardDrop {
  sourceStatus: string
  destStatus: string
  sourceIndex: number
  // Where the card is to stand once it is in the column.
  destIndex: number
}

type Card = Pick<Item, 'id' | 'on_board' | 'status' | 'board_rank'>

export function getBoardColumnTasks<C extends Card>(items: readonly C[], status: string): C[] {
  return sortBoardItems(items.filter(item => item.on_board && item.status === status))
}

export function reorderList<Entry>(list: readonly Entry[], from: number, to: number): Entry[] {
  const copy = [...list]
  if (from < 0 || from >= copy.length) return copy
  // The inner splice runs first, so `to` counts in the list without the card: moving index 0 of
  // ABCD to 3 leaves BCD and then gives BCDA.
  copy.splice(to, 0, ...copy.splice(from, 1))
  return copy
}

function normalizeBoardDropDestIndex(_sourceIndex: number, destIndex: number): number {
  // A splice counts negative indexes from the end, so a card dropped above a long column at -1
  // would land in front of its last card.
  return Math.max(0, destIndex)
}

function buildBoardReorderUpdates(
  input: BoardDrop & { sourceItems: readonly Card[]; destItems: readonly Card[] },
): BoardReorderUpdate[] | null {
  const { sourceStatus, destStatus, sourceIndex, sourceItems, destItems } = input
  const sourceIds = sourceItems.map(card => card.id)
  if (sourceStatus === destStatus) {
    const destIndex = normalizeBoardDropDestIndex(sourceIndex, input.destIndex)
    // Null means that there is nothing to show or send.
    if (destIndex === sourceIndex) return null
    return [{ status: sourceStatus, item_ids: reorderList(sourceIds, sourceIndex, destIndex) }]
  }
  const moved = sourceIds[sourceIndex]
  if (moved === undefined) return null
  const destIds = destItems.map(card => card.id)
  // Held within the column: index 9 in a column of two becomes 2, which is its end.
  destIds.splice(Math.min(Math.max(0, input.destIndex), destIds.length), 0, moved)
  return [
    { status: sourceStatus, item_ids: sourceIds.filter((_, index) => index !== sourceIndex) },
    { status: destStatus, item_ids: destIds },
  ]
}

// The complete order of every column; empty ones only where they are named.
function buildColumnUpdatesFromItems(
  items: readonly Card[],
  columnIds: readonly string[],
  includeEmptyStatuses: readonly string[] = [],
): BoardReorderUpdate[] {
  // Follows the order of `columnIds`; cards whose status is not among them appear in no update.
  return columnIds
    .map(status => ({
      status,
      item_ids: getBoardColumnTasks(items, status).map(card => card.id),
    }))
    .filter(({ status, item_ids }) => item_ids.length > 0 || includeEmptyStatuses.includes(status))
}

type Place = Pick<Card, 'status' | 'board_rank'>

export function applyBoardReorderToItems<C extends Card>(
  items: readonly C[],
  updates: readonly BoardReorderUpdate[],
): readonly C[] {
  // Keys are looked up over all columns, so a card that enters another column brings its key along
  // and keeps it where it fits between the new neighbours.
  const rankById = new Map(items.map(item => [item.id, item.board_rank]))
  const places = new Map<string, Place>()
  for (const { status, item_ids } of updates) {
    const assigned = assignBoardRanks(item_ids, rankById)
    for (const id of item_ids) {
      places.set(id, { status, ...rankOf(assigned.get(id) ?? rankById.get(id)) })
    }
  }
  return placeCards(items, places)
}

export interface DraggedCard {
  id: string
  // The column that it stood in.
  from: string
}

// A drop on a board where others have moved cards since: only what was dragged takes a new place,
// and another column only if it was dragged there. `updates` are the columns as the drop left them.
export function placesOfDragged(
  cards: readonly Card[],
  updates: readonly BoardReorderUpdate[],
  dragged: readonly DraggedCard[],
): Map<string, Place> {
  const byId = new Map(cards.map(card => [card.id, card]))
  const columnOf = new Map(dragged.map(({ id, from }) => [id, from]))
  const places = new Map<string, Place>()
  for (const { status, item_ids } of updates) {
    // Ids whose cards no longer exist drop out here.
    const here = item_ids.flatMap(id => byId.get(id) ?? [])
    const isMoved = (card: Card) => {
      const from = columnOf.get(card.id)
      return from !== undefined && (from !== status || card.status === status)
    }
    const moved = new Set(here.filter(isMoved).map(card => card.id))
    // Columns without a dragged card get no places, so an outdated order of theirs can't overwrite
    // the present one.
    if (moved.size === 0) continue
    const stored = here.filter(card => card.status === status)
    // The first list is the order by the keys of now, the second the order that the drop left
    // behind.
    const order = dropAmong(
      sortBoardItems(stored).map(card => card.id),
      here.map(card => card.id),
      moved,
    )
    const ranks = assignBoardRanks(order, new Map(here.map(card => [card.id, card.board_rank])))
    for (const id of order) {
      const rank = ranks.get(id)
      // A neighbour that was not dragged is included only if it needed a new key. A dragged card
      // is included even when its old key fits, since its status may change.
      if (rank || moved.has(id)) {
        places.set(id, { status, ...rankOf(rank ?? byId.get(id)?.board_rank) })
      }
    }
  }
  return places
}

// Cards that stay as they are need not be drawn anew.
export function placeCards<C extends Card>(
  items: readonly C[],
  places: ReadonlyMap<string, Place>,
): readonly C[] {
  const isChanged = (item: C) => {
    const place = places.get(item.id)
    return place && (place.status !== item.status || place.board_rank !== item.board_rank)
  }
  // Returning the same array lets a caller see by identity that nothing changed.
  if (!items.some(isChanged)) return items
  return items.map(item => (isChanged(item) ? { ...item, ...places.get(item.id) } : item))
}

/**
 * Without a key the field is left out, so that spreading a place over a card doesn't write
 * undefined into it.
 */
function rankOf(board_rank: string | undefined): Pick<Card, 'board_rank'> {
  return board_rank === undefined ? {} : { board_rank }
}

/**
 * A card has one status, so an id turns up twice when two cards share it or a column is listed
 * twice. Gives one message for each repetition, and an empty list if there is none.
 */
function validateBoardDraggables(items: readonly Card[], columnIds: readonly string[]): string[] {
  const seen = new Set<string>()
  const errors: string[] = []
  for (const status of columnIds) {
    for (const { id } of getBoardColumnTasks(items, status)) {
      if (seen.has(id)) errors.push(`duplicate draggable id: ${id}`)
      seen.add(id)
    }
  }
  return errors
}

export function processBoardDrop<C extends Card>(
  items: readonly C[],
  columnIds: readonly string[],
  drop: BoardDrop,
): { items: readonly C[]; updates: BoardReorderUpdate[] } | null {
  const moves = buildBoardReorderUpdates({
    ...drop,
    sourceItems: getBoardColumnTasks(items, drop.sourceStatus),
    destItems: getBoardColumnTasks(items, drop.destStatus),
  })
  if (!moves) return null
  // Noted before the columns are read back, because empty ones are left out there; without it no
  // update would tell that the last card has gone.
  const emptied = moves.filter(move => move.item_ids.length === 0).map(move => move.status)
  const updates = buildColumnUpdatesFromItems(
    applyBoardReorderToItems(items, moves),
    columnIds,
    emptied,
  )
  // On the items as given: only then does each card that stays in place keep its key.
  const result = applyBoardReorderToItems(items, updates)
  // Checked on the finished result, so a board with a repeated id throws instead of giving a plan.
  const errors = validateBoardDraggables(result, columnIds)
  if (errors.length > 0) throw new Error(`Invalid board state after drop: ${errors.join('; ')}`)
  return { items: result, updates }
}
