import type { TodayData } from '../../../shared/items/lists'
import { findTreeRow, withLists } from './tree-lists'

// Puts a new title into the sidebar's rows at once, before they are read again. What
// doesn't change keeps its identity, so that the sidebar can skip it.
export function patchTodayItemTitle(
  data: TodayData,
  itemId: string,
  title: string,
  itemProjectId?: string,
): TodayData {
  const place = findTreeRow(data, itemId, itemProjectId)
  if (!place || place.row.title === title) return data
  const { projectId, row } = place
  const field = data.notesByProject[projectId]?.includes(row)
    ? 'notesByProject'
    : 'diagramsByProject'
  const lists = data[field] ?? {}
  const patched = lists[projectId]?.map(each => (each === row ? { ...row, title } : each)) ?? []
  return { ...data, [field]: withLists(lists, { [projectId]: patched }) }
}
