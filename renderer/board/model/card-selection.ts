// Which cards are chosen, to be moved or changed together.

export interface CardSelection {
  ids: ReadonlySet<string>
  // Where a range begins.
  anchorId: string | null
}

export const NOTHING_SELECTED: CardSelection = { ids: new Set(), anchorId: null }

export interface SelectionClick {
  id: string
  // Of its column, as shown.
  columnItemIds: readonly string[]
  shiftKey: boolean
  ctrlKey: boolean
  metaKey: boolean
}

export function applyKanbanSelectionClick(
  { ids, anchorId }: CardSelection,
  { id, columnItemIds, shiftKey, ctrlKey, metaKey }: SelectionClick,
): CardSelection {
  const isAdding = ctrlKey || metaKey
  const from = anchorId === null ? -1 : columnItemIds.indexOf(anchorId)
  const to = columnItemIds.indexOf(id)
  if (shiftKey && anchorId !== id && from >= 0 && to >= 0) {
    const range = columnItemIds.slice(Math.min(from, to), Math.max(from, to) + 1)
    return { ids: new Set(isAdding ? [...ids, ...range] : range), anchorId }
  }
  return { ids: toggled(isAdding || shiftKey ? ids : new Set(), id), anchorId: id }
}

export function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids)
  if (!next.delete(id)) next.add(id)
  return next
}

// One of several chosen cards takes the others along.
export function shouldMultiDragCard(cardId: string, selectedIds: ReadonlySet<string>): boolean {
  return selectedIds.size > 1 && selectedIds.has(cardId)
}
