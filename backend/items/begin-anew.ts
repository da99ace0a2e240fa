import { ARCHIVED_STATUS } from '../../shared/board/columns'
import type { ItemChange } from '../../shared/records'
import { boardsOf } from '../kanban/boards'
import type { ItemRow } from './rows'

// What is planned after it was done, or archived, is to be done: it looks so, and is reminded of.
export function beginAnew(
  context: Parameters<typeof boardsOf>[0],
  { project_id, status }: ItemRow,
): Pick<ItemChange, 'status'> {
  const boards = boardsOf(context)
  const isOver = status === ARCHIVED_STATUS || status === boards.doneColumn(project_id)
  return isOver ? { status: boards.firstColumn(project_id) } : {}
}
