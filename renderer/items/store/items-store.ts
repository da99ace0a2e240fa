import { create } from 'zustand'
import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import {
  type BoardReorderUpdate,
  type DraggedCard,
  placeCards,
  placesOfDragged,
} from '../../../shared/board/reorder'
import { type Item, toItemSummary } from '../../../shared/records'
import { workspacePorts } from '../../shell'
import { publishItemBody } from './item-body-cache'
import { adoptList, type ItemList, itemById, removeRow, replaceRows, setRow } from './item-list'

interface ItemsStore {
  // In the backend's order, then the rows of open tabs that its list lacks.
  items: ItemList
  loading: boolean
  loadFailed: boolean
  loadedOnce: boolean
  // Grows with every list that was stored.
  listVersion: number
  setItems(items: readonly Item[]): void
  setLoading(loading: boolean): void
  setLoadFailed(loadFailed: boolean): void
  // Replaces the item's row, or adds it at the end.
  updateLocal(item: Item): void
  // Replaces the rows that are there; adds none.
  updateLocalMany(items: readonly Item[]): void
  removeLocal(id: string): void
  reorderBoardLocal(updates: readonly BoardReorderUpdate[], dragged: readonly DraggedCard[]): void
  // Only places on the board.
  rankLocal(ranks: ReadonlyMap<string, Item['board_rank']>): void
  // Takes over what the backend answered to a write of several items.
  mergeItems(items: readonly Item[]): void
}

export const useItemsStore = create<ItemsStore>((set, get) => {
  // A list that didn't change notifies nobody.
  const setList = (items: ItemList) => {
    if (items !== get().items) set({ items })
  }
  const replaceAll = (items: readonly Item[]) => {
    setList(replaceRows(get().items, items.map(publishBody)))
  }
  return {
    items: [],
    loading: false,
    loadFailed: false,
    loadedOnce: false,
    listVersion: 0,
    setItems: items =>
      set(state => ({
        items: adoptList(state.items, items, workspacePorts.openTabIds()),
        loadFailed: false,
        loadedOnce: true,
        listVersion: state.listVersion + 1,
      })),
    setLoading: loading => set({ loading }),
    setLoadFailed: loadFailed => set({ loadFailed }),
    updateLocal(item) {
      setList(setRow(get().items, publishBody(item)))
    },
    updateLocalMany: replaceAll,
    removeLocal: id => setList(removeRow(get().items, id)),
    reorderBoardLocal(updates, dragged) {
      const { items } = get()
      const cards = items.filter(item => item.on_board && item.status !== ARCHIVED_STATUS)
      setList(placeCards(items, placesOfDragged(cards, updates, dragged)))
    },
    rankLocal(ranks) {
      const { items } = get()
      const ranked = items.filter(item => ranks.has(item.id))
      setList(
        replaceRows(
          items,
          ranked.map(({ board_rank: _old, ...item }) => {
            const board_rank = ranks.get(item.id)
            return board_rank === undefined ? item : { ...item, board_rank }
          }),
        ),
      )
    },
    mergeItems: replaceAll,
  }
})

// An answer that was read before the item's last change.
export function isOutdatedItem(item: Pick<Item, 'id' | 'updated_at'>): boolean {
  const row = itemById(useItemsStore.getState().items, item.id)
  return row !== undefined && item.updated_at < row.updated_at
}

// The text goes to those who show it. Answers the row as the backend's lists have it: one that is
// read after a save says the same.
function publishBody(item: Item): Item {
  if (item.body !== undefined) publishItemBody(item)
  const { links: _links, ...row } = toItemSummary(item)
  return row
}
