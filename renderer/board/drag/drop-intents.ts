/*
 * Decides whether something dropped onto the board may become a card, and words the caption for
 * it. It reads no store and changes nothing: the caller passes in all the facts, and carries out
 * the intent that comes back.
 */
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import type { KanbanColumn } from '../../../shared/board/columns'
import type { Translate } from '../../../shared/translate'
import type { CrossSurfaceVerdict, DropIntentInput } from '../../dnd'

// A page of the tree that is dropped onto a column becomes a card there.

export interface MoveToBoard {
  kind: 'move-to-board'
  itemId: string
  columnId: string
}

export interface BoardDropInput extends DropIntentInput {
  // What the board shows; null: all projects.
  scopeProjectId: string | null
}

export function resolveDropIntent(
  input: BoardDropInput,
): CrossSurfaceVerdict<MoveToBoard, 'foreignProjectBoard'> {
  const { sourceKind, sourceId: itemId, item, zone, scopeProjectId } = input
  // These refusals go first and give no reason. So a page that is on the board already stays
  // without one, even if its project isn't the one shown.
  if (sourceKind !== 'note' || !item || item.on_board || zone?.kind !== 'kanban-column') {
    return { kind: 'forbidden', reasonKey: null }
  }
  // With null as the scope, pages of every project are welcome.
  if (scopeProjectId !== null && scopeProjectId !== item.project_id) {
    return { kind: 'forbidden', reasonKey: 'foreignProjectBoard' }
  }
  return { kind: 'intent', intent: { kind: 'move-to-board', itemId, columnId: zone.columnId } }
}

export function buildIntentCaption(
  { columnId }: MoveToBoard,
  columns: readonly KanbanColumn[],
  t: Translate,
): string {
  // If the column is gone, its name and the dot before it are left out, and the rest of the
  // caption stands.
  const column = columns.find(({ id }) => id === columnId)
  const head = [t('dnd.moveToBoard'), column && kanbanColumnLabel(column, t)]
  return `${head.filter(Boolean).join(' · ')} — ${t('dnd.leavesTree')}`
}
