import type { TodayData, TodayItem } from '../../../shared/items/lists'

// Puts a new title into the sidebar's rows at once, before they are read again. What
// doesn't change keeps its identity, so that the sidebar can skip it.

export function patchTodayItemTitle(data: TodayData, itemId: string, title: string): TodayData {
  const notesByProject = patchRecord(data.notesByProject, itemId, title)
  const diagramsByProject = patchRecord(data.diagramsByProject, itemId, title)
  if (notesByProject === data.notesByProject && diagramsByProject === data.diagramsByProject) {
    return data
  }
  return { ...data, notesByProject, ...(diagramsByProject && { diagramsByProject }) }
}

type ByProject = Record<string, TodayItem[]>

function patchRecord<Lists extends ByProject | undefined>(
  record: Lists,
  itemId: string,
  title: string,
): Lists {
  if (!record) return record
  const patched = Object.fromEntries(
    Object.entries(record).map(([id, list]) => [id, patchItemList(list, itemId, title)]),
  )
  const isChanged = Object.keys(record).some(id => patched[id] !== record[id])
  return isChanged ? (patched as Lists) : record
}

function patchItemList<Row extends { id: string; title: string }>(
  list: Row[],
  itemId: string,
  title: string,
): Row[] {
  const isStale = (row: Row) => row.id === itemId && row.title !== title
  return list.some(isStale) ? list.map(row => (isStale(row) ? { ...row, title } : row)) : list
}
