/*
 * Lays out the columns that the board shows and ties them to dragging. The board model says which
 * columns there are, while collapsing, the name being edited and the drag under way are kept
 * beside it. During a column drag the dragged one is taken out of the row and a gap marks where it
 * would land. The drop comes back through the registered surface, is turned into a new order of
 * the full set, and goes to editColumns, which may ask before saving.
 */
import { Fragment, useEffect, useMemo, useState } from 'react'
import { updateKanbanColumnLabel, validateKanbanColumnLabel } from '../../../shared/board/columns'
import type { Item } from '../../../shared/records'
import {
  BOARD_COLUMN_KIND,
  BOARD_COLUMNS_LAYOUT_CLASS,
  BOARD_COLUMNS_ZONE_ID,
  registerDragSurface,
  useDragContext,
} from '../../dnd'
import { findProject } from '../../projects'
import { useAppStore } from '../../shell'
import { cn } from '../../ui'
import { loadCollapsed, toggleCollapsed } from '../board-ui-state'
import { KanbanCardBody } from '../cards/kanban-card-body'
import { changeColumns } from '../column-set-writer'
import { editColumns } from '../columns-dialog/column-edits'
import { computeBoardColumnDragCommit } from '../drag/board-drag-commit'
import { columnPlaceAt } from '../drag/board-hits'
import { columnSurface } from '../drag/board-surface'
import type { CardLookProps, ColumnLookProps } from '../drag/drag-previews'
import { type BoardViewModel, useBoard } from '../use-board-view-model'
import { BOARD_SCROLL_CLASS, cancelPan, useDragScroll } from '../use-drag-scroll'
import { Column } from './column'
import { ColumnChrome } from './column-chrome'

// The columns side by side.
export function Board({ onArchive }: { onArchive(items: readonly Item[]): void }) {
  const board = useBoard()
  const { collapsed, toggle } = useCollapsedColumns(board)
  // One id for the board, so a single column name is edited at a time.
  const [editingId, setEditingId] = useState<string | null>(null)
  const scroller = useDragScroll()
  const drag = useColumnDrag()
  useColumnSurface(board, collapsed)

  // insertIndex counts the columns without the dragged one, so it has to be taken out before the
  // indexes are compared. Dragging B out of A, B, C, D leaves A, C, D: 1 puts the gap before C,
  // and 3 equals the length and puts it after D, which the loop cannot reach.
  const shown = board.shownColumns.filter(column => column.id !== drag?.id)
  const gap = <div className="kanban-gap h-full w-(--column) shrink-0" />
  return (
    <div ref={scroller} className={cn(BOARD_SCROLL_CLASS, 'min-h-0 flex-1')}>
      <div className={BOARD_COLUMNS_LAYOUT_CLASS}>
        {shown.map((column, index) => (
          <Fragment key={column.id}>
            {drag?.insertIndex === index && gap}
            <Column
              column={column}
              index={index}
              isCollapsed={collapsed.has(column.id)}
              onToggleCollapsed={() => toggle(column.id)}
              rename={{
                isEditing: editingId === column.id,
                onStart: () => setEditingId(column.id),
                onCancel: () => setEditingId(null),
                onCommit(label) {
                  // Editing ends before the name is checked, so a refused name closes the field
                  // and the old label stays.
                  setEditingId(null)
                  renameColumn(column.id, label)
                },
              }}
              onArchive={onArchive}
            />
          </Fragment>
        ))}
        {drag && drag.insertIndex === shown.length && gap}
      </div>
    </div>
  )
}

function renameColumn(id: string, label: string): void {
  if (!validateKanbanColumnLabel(label).ok) return
  // Starts from the store as it is now, not from the columns of the last render, so that changes
  // made in the meantime are not written over.
  const next = updateKanbanColumnLabel(useAppStore.getState().kanban, id, label)
  void changeColumns(next, 'board.saveColumnLabelFailed')
}

function useCollapsedColumns({ boardScopeKey, columnIds }: BoardViewModel) {
  // The ids as one string: an array with the same ids but a new identity does not cause another
  // read.
  const ids = columnIds.join(' ')
  // The collapsed set lives outside React's state. This number is a dependency of the memo, and
  // raising it makes the set be read again.
  const [changes, setChanges] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change is read again
  const collapsed = useMemo(
    () => loadCollapsed('collapsedColumnsByScope', boardScopeKey, columnIds),
    [boardScopeKey, ids, changes],
  )
  return {
    collapsed,
    toggle(id: string) {
      // Must come before the counter is raised, as the next render reads what is written here.
      toggleCollapsed('collapsedColumnsByScope', boardScopeKey, id, columnIds)
      setChanges(changes + 1)
    },
  }
}

// The dragged column travels with the pointer, and a gap shows where it goes.
function useColumnDrag(): { id: string; insertIndex: number | null } | null {
  const id = useDragContext(({ state }) =>
    state.phase === 'dragging' && state.source.kind === BOARD_COLUMN_KIND ? state.source.id : null,
  )
  // Null while the pointer is outside the zone of the columns. The dragged column is then still
  // out of the row, but no gap is drawn.
  const insertIndex = useDragContext(({ state }) =>
    state.phase === 'dragging' && state.hoveredZoneId === BOARD_COLUMNS_ZONE_ID
      ? state.insertIndex
      : null,
  )
  return id === null ? null : { id, insertIndex }
}

/**
 * Registers the board with the drag code and hands the result of the registration to React as the
 * effect's cleanup. It runs again when the board or the collapsed set changes, since the callbacks
 * hold on to both.
 */
function useColumnSurface(board: BoardViewModel, collapsed: ReadonlySet<string>): void {
  useEffect(
    () =>
      registerDragSurface(
        columnSurface({
          hitTest: (_source, point) => columnPlaceAt(point),
          onPress: cancelPan,
          reorder(drop) {
            // The drop speaks of places among the shown columns, while the full set may hold
            // others between them. Both lists are passed so that a new order of the full set can
            // be worked out. The set is read at the drop, as it may have changed since the
            // registration.
            const commit = computeBoardColumnDragCommit({
              ...drop,
              columns: useAppStore.getState().kanban.columns,
              shownIds: board.shownColumns.map(column => column.id),
            })
            if (commit.kind === 'noop') return
            editColumns({ columns: commit.columns })
          },
          Column: ColumnLook,
          Card: CardLook,
          // A collapsed column reports no cards to the drag code, whatever the board holds for it.
          getColumnItems: id => (collapsed.has(id) ? [] : board.getColumnTasks(id)),
          getProjectColor: id => board.projectById.get(id)?.color,
          isLastColumn: id => id === board.doneColumnId,
        }),
      ),
    [board, collapsed],
  )
}

/**
 * The column as drawn while it is dragged: the same frame, but without renaming, menu or collapse
 * button, as those props are not given.
 */
function ColumnLook({ column, cardCount, children }: ColumnLookProps) {
  return (
    <ColumnChrome column={column} itemCount={cardCount}>
      <div className="kanban-column-body">
        <div className="kanban-droppable">{children}</div>
      </div>
    </ColumnChrome>
  )
}

export function CardLook({ item, projectColor, done }: CardLookProps) {
  // With one project open the cards share its name, so it is left off. Otherwise it is looked up
  // by the card's project id, and a project that is not found gives no name.
  const isAlone = useAppStore(state => state.currentProjectId !== null)
  return (
    <KanbanCardBody
      item={item}
      projectColor={projectColor}
      projectName={isAlone ? undefined : findProject(item.project_id)?.name}
      isDone={done}
    />
  )
}
