import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { collectLists, isMade, isSameList, type Lists } from '../../../shared/wire/late-lists'
import { keepUnchanged } from '../../shell'

// The rows of a folded project are made only when somebody reads them. So nobody looks through the
// lists of all projects who can do with those in sight.

type TreeLists = Lists<TodayItem>
type TreeData = Pick<TodayData, 'notesByProject' | 'diagramsByProject'>

// `projectId`: the only one in whose tree it can stand, if that is known.
export function findTreeRow(
  data: TreeData | null,
  itemId: string,
  projectId?: string,
): { projectId: string; row: TodayItem } | null {
  const lists = [data?.notesByProject ?? {}, data?.diagramsByProject ?? {}].flatMap(record =>
    Object.keys(record)
      .filter(name => projectId === undefined || name === projectId)
      .map(name => ({ record, name, isMade: isMade(record, name) })),
  )
  for (const { record, name } of lists.sort((a, b) => Number(b.isMade) - Number(a.isMade))) {
    const row = record[name]?.find(({ id }) => id === itemId)
    if (row) return { projectId: name, row }
  }
  return null
}

export function withLists(
  lists: TreeLists,
  changed: Readonly<Record<string, TodayItem[]>>,
): Record<string, TodayItem[]> {
  const names = new Set([...Object.keys(lists), ...Object.keys(changed)])
  return collectLists([...names], name => (Object.hasOwn(changed, name) ? changed : lists))
}

// `next` with every part of `before` that says the same.
export function keepTree(before: TodayData | null, next: TodayData): TodayData {
  if (!before) return next
  const { notesByProject, diagramsByProject = {}, ...others } = next
  const { notesByProject: notes, diagramsByProject: diagrams = {}, ...othersBefore } = before
  const kept = keepUnchanged(othersBefore, others)
  const lists = {
    notesByProject: keepLists(notes, notesByProject),
    diagramsByProject: keepLists(diagrams, diagramsByProject),
  }
  const isSame =
    kept === othersBefore && lists.notesByProject === notes && lists.diagramsByProject === diagrams
  return isSame ? before : { ...kept, ...lists }
}

function keepLists(before: TreeLists, next: TreeLists): TreeLists & TodayData['notesByProject'] {
  const names = Object.keys(next)
  const kept = new Set(
    names.filter(
      name =>
        isSameList(before, next, name) ||
        (Object.hasOwn(before, name) &&
          isMade(before, name) &&
          keepUnchanged(before[name], next[name]) === before[name]),
    ),
  )
  const isSame = kept.size === names.length && Object.keys(before).length === names.length
  return isSame ? before : collectLists(names, name => (kept.has(name) ? before : next))
}
