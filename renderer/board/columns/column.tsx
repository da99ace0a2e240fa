/*
 * Puts one board column together: the frame with its header, the menu, the list of cards and the
 * field for a new one. It holds no state of its own; folding, renaming and archiving are passed
 * through to the caller's handlers.
 */
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import type { KanbanColumn } from '../../../shared/board/columns'
import type { Item } from '../../../shared/records'
import { BOARD_COLUMN_KIND, BOARD_COLUMNS_ZONE_ID, useDraggable } from '../../dnd'
import { useT } from '../../ui'
import { useBoard } from '../use-board-view-model'
import { ColumnAddCard } from './column-add-card'
import { ColumnChrome, type ColumnRename } from './column-chrome'
import { ColumnDropZone } from './column-drop-zone'
import { KanbanColumnMenu } from './column-menu'

interface ColumnProps {
  column: KanbanColumn
  /**
   * The column's place as the drag source reports it.
   */
  index: number
  isCollapsed: boolean
  onToggleCollapsed(): void
  rename: ColumnRename
  onArchive(items: readonly Item[]): void
}

export function Column(props: ColumnProps) {
  const { column, index, isCollapsed, onToggleCollapsed, rename, onArchive } = props
  const t = useT()
  const board = useBoard()
  // Such a column is marked in its frame and offers no field for adding cards.
  const isLeftOut = board.safetyNetColumnIds.has(column.id)
  // The kind and the zone must be these two, or computeBoardColumnDragCommit answers a drop with a
  // noop. The shell takes the draggable props and the header the handle props.
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: BOARD_COLUMN_KIND,
    id: column.id,
    zoneId: BOARD_COLUMNS_ZONE_ID,
    index,
    label: kanbanColumnLabel(column, t),
  })
  return (
    <ColumnChrome
      column={column}
      itemCount={board.getColumnCount(column.id)}
      isCollapsed={isCollapsed}
      onToggleCollapsed={onToggleCollapsed}
      isLeftOut={isLeftOut}
      rename={rename}
      shellProps={draggableProps}
      headerProps={dragHandleProps}
      menu={
        <KanbanColumnMenu
          column={column}
          isCollapsed={isCollapsed}
          onToggleCollapsed={onToggleCollapsed}
          onArchive={onArchive}
        />
      }
    >
      <div className="kanban-column-body">
        <ColumnDropZone
          columnId={column.id}
          addCard={!isLeftOut && <ColumnAddCard columnId={column.id} />}
        />
      </div>
    </ColumnChrome>
  )
}
