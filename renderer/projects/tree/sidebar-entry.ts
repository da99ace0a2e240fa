import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { compareUnits } from '../../../shared/text/compare-units'
import { compareNames } from './folder-tree'

// A page or a diagram in the tree.
export interface SidebarEntry extends TodayItem {
  entryType: 'note' | 'diagram'
  // Null: the project's root.
  sidebar_folder_id: string | null
}

type EntryOrder = Pick<SidebarEntry, 'id' | 'title' | 'sidebar_rank' | 'sidebar_sort_order'>

function compareSidebarOrder(a: EntryOrder, b: EntryOrder): number {
  const [rankA, rankB] = [a.sidebar_rank, b.sidebar_rank]
  const isRanked = typeof rankA === 'string' && typeof rankB === 'string'
  const order = isRanked ? compareUnits(rankA, rankB) : sortOrder(a) - sortOrder(b)
  return order || compareNames(a.title, b.title) || compareUnits(a.id, b.id)
}

export function sortSidebarEntries<E extends EntryOrder>(entries: readonly E[]): E[] {
  return [...entries].sort(compareSidebarOrder)
}

// All pages and diagrams of a project, in their order.
export function projectEntries(tree: TodayData | null, projectId: string): readonly SidebarEntry[] {
  const notes = tree?.notesByProject[projectId]
  const diagrams = tree?.diagramsByProject?.[projectId]
  const key = notes ?? diagrams
  if (!key) return NO_ENTRIES
  const known = sortedEntries.get(key)
  if (known && known.diagrams === diagrams) return known.entries
  const entries = sortSidebarEntries([
    ...(notes ?? []).map(row => toEntry(row, 'note')),
    ...(diagrams ?? []).map(row => toEntry(row, 'diagram')),
  ])
  sortedEntries.set(key, { diagrams, entries })
  return entries
}

const NO_ENTRIES: readonly SidebarEntry[] = []

// By the list of rows: a refresh keeps the lists in which nothing changed.
const sortedEntries = new WeakMap<
  readonly TodayItem[],
  { diagrams: readonly TodayItem[] | undefined; entries: readonly SidebarEntry[] }
>()

// The same entry for the same row: only what changed is drawn anew.
function toEntry(row: TodayItem, entryType: SidebarEntry['entryType']): SidebarEntry {
  const known = entryOfRow.get(row)
  if (known) return known
  const entry = { ...row, entryType, sidebar_folder_id: row.sidebar_folder_id ?? null }
  entryOfRow.set(row, entry)
  return entry
}

const entryOfRow = new WeakMap<TodayItem, SidebarEntry>()

function sortOrder(entry: EntryOrder): number {
  return entry.sidebar_sort_order ?? Number.MAX_SAFE_INTEGER
}
