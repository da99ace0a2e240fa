import type { Item } from '../../../shared/records'
import { safeParseISO } from '../../../shared/schedule/days'
import { getEffectiveDueOfSchedule } from '../../../shared/schedule/due-state'
import { resolveOccurrenceSchedule } from '../../../shared/schedule/occurrence-schedule'
import { collator } from '../../../shared/text/collator'
import type { ListSort, ListSortKey } from '../board-ui-state'

export interface ListSortContext {
  getProjectName(projectId: string): string | undefined
  // Ids, from the first level on.
  priorityOrder: readonly string[]
  now: Date
}

const russianOrder = collator('ru', { sensitivity: 'base' })

// What has no value comes last, whichever way is up.
export function sortListRows(
  tasks: readonly Item[],
  sort: ListSort | null,
  context: ListSortContext,
): readonly Item[] {
  if (!sort) return tasks
  const sign = sort.dir === 'asc' ? 1 : -1
  return tasks
    .map(task => ({ task, value: sortValue(task, sort.key, context) }))
    .sort((a, b) => {
      if (a.value === null || b.value === null) {
        return Number(a.value === null) - Number(b.value === null)
      }
      return sign * compare(a.value, b.value)
    })
    .map(({ task }) => task)
}

function compare(a: string | number, b: string | number): number {
  return typeof a === 'string' ? russianOrder.compare(a, String(b)) : a - Number(b)
}

function sortValue(task: Item, key: ListSortKey, context: ListSortContext): string | number | null {
  switch (key) {
    case 'title':
      return task.title
    case 'project':
      return context.getProjectName(task.project_id) ?? null
    case 'due': {
      const { schedule } = resolveOccurrenceSchedule(task, context.now)
      return safeParseISO(getEffectiveDueOfSchedule(schedule))?.getTime() ?? null
    }
    case 'priority': {
      const place = context.priorityOrder.indexOf(task.priority)
      return place < 0 ? null : place
    }
  }
}

// Up, down, and as on the board.
export function cycleListSort(current: ListSort | null, key: ListSortKey): ListSort | null {
  if (current?.key !== key) return { key, dir: 'asc' }
  return current.dir === 'asc' ? { key, dir: 'desc' } : null
}

// Above which row the line of a drop stands; their number: below all. Dragged rows stay in the
// list, but its places are counted without them.
export function insertLineRow(
  rowIds: readonly string[],
  draggedIds: ReadonlySet<string>,
  insertIndex: number,
): number {
  const below = rowIds.filter(id => !draggedIds.has(id))[insertIndex]
  return below === undefined ? rowIds.length : rowIds.indexOf(below)
}
