import { ARCHIVED_STATUS, type KanbanColumn } from '../../shared/board/columns'

// The name of a column's icon; without one of its own it follows from its place.
export function getStatusIconName(status: string, columns: readonly KanbanColumn[]): string {
  if (status === ARCHIVED_STATUS) return 'Archive'
  const place = columns.findIndex(column => column.id === status)
  if (place < 0) return 'CircleDot'
  const own = columns[place]?.icon
  if (own) return own
  if (place === 0) return 'ListTodo'
  return place === columns.length - 1 ? 'CircleCheck' : 'LoaderCircle'
}
