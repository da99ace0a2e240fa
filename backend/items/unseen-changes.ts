import { mergeChanges } from '../../shared/merging/merge-changes'
import type { ItemChange } from '../../shared/records'
import { fromColumns } from './fields'
import type { ItemRow } from './rows'

const lists = ['labels', 'checklist'] as const

// A page sends whole lists. `began`: what it changed them from. What others have done to them since
// then stays.
export function withUnseenLists(
  item: ItemRow,
  change: ItemChange,
  began: Pick<ItemChange, (typeof lists)[number]> | undefined,
): ItemChange {
  if (!began) return change
  const stored = fromColumns(item, lists)
  const merged: Record<string, unknown> = { ...change }
  for (const field of lists) {
    const mine = change[field]
    if (!mine || !began[field]) continue
    merged[field] = mergeChanges<unknown>({ began: began[field], mine, stored: stored[field] })
  }
  return merged
}
