/*
 * Draws the board's columns as one scrolling grid, with a sticky head of sort buttons and, under
 * it, a collapsible group of rows for each shown column. The sort and the collapsed groups are
 * kept in saved state per board scope, and a counter in the component makes them be read again
 * after each change. Every group takes its cards from the board view model, sorts them, caps how
 * many are drawn, and passes the rest of the work to the row component. A group is also a drop
 * zone, which follows the drag state to show where a card would land.
 */
import { ArrowDown, ArrowUp, ChevronDown, ChevronRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import type { KanbanColumn } from '../../../shared/board/columns'
import type { MessageKey } from '../../../shared/messages'
import { ATTR_DROP_ZONE, KANBAN_CARD_KIND, useDragContext } from '../../dnd'
import { useAppStore } from '../../shell'
import { cn, ICON_SM, ShowMoreRow, Tip, useT } from '../../ui'
import { useBoardStore } from '../board-store'
import {
  type ListSort,
  type ListSortKey,
  loadCollapsed,
  loadListSort,
  saveListSort,
  toggleCollapsed,
} from '../board-ui-state'
import { columnDrag } from '../columns/card-shifts'
import { ColumnAddCard } from '../columns/column-add-card'
import { useHoverClass } from '../columns/hover-class'
import { useBoard } from '../use-board-view-model'
import { useCappedCards } from '../use-capped-cards'
import { listGrid, WholeRow } from './list-cell'
import { cycleListSort, insertLineRow, sortListRows } from './list-rows'
import { TaskListRow } from './task-list-row'

/**
 * The order here is the order of the heads from left to right. Literal types are kept, so each key
 * can go to the sort functions and each label to the translator without a cast.
 */
const SORTABLE = [
  ['title', 'list.sortTask'],
  ['project', 'list.sortProject'],
  ['due', 'list.sortDue'],
  ['priority', 'list.sortPriority'],
] as const satisfies [ListSortKey, MessageKey][]

// The cards of the board as a table, a group a column.
export function TaskList() {
  const t = useT()
  const board = useBoard()
  const { boardScopeKey: scopeKey, columnIds } = board
  // The memo below compares this string, so a new array with the same column ids does not cause
  // another read of the saved state.
  const ids = columnIds.join(' ')
  // The saved sort and collapsed groups live outside React, and writing them draws nothing.
  // Raising this number is what makes the memo below read them again.
  const [changes, setChanges] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change is read again
  const { sort, collapsed } = useMemo(
    () => ({
      sort: loadListSort(scopeKey),
      collapsed: loadCollapsed('listCollapsedGroupsByScope', scopeKey, columnIds),
    }),
    [scopeKey, ids, changes],
  )
  // The same flag goes to the grid class of the head, so the project head and its track come and
  // go together.
  const headers = SORTABLE.filter(([key]) => key !== 'project' || board.showProjectNames)

  function sortBy(key: ListSortKey) {
    // The next sort is worked out from the one now in force and is stored for this scope alone.
    // Without the count below, the arrows and the rows would stay as they were.
    saveListSort(scopeKey, cycleListSort(sort, key))
    setChanges(changes + 1)
  }

  return (
    // Below its head, a row that the keyboard comes to is seen whole.
    <div className="min-h-0 flex-1 scroll-pt-10 scroll-pb-1.5 overflow-y-auto px-4 pb-4">
      {/* biome-ignore lint/a11y/useSemanticElements: rows are dragged and open, which no table does */}
      <div role="grid" aria-label={t('list.tasksAria')} className="min-w-min text-chrome-xs">
        {/* biome-ignore lint/a11y/useSemanticElements: as above */}
        {/* biome-ignore lint/a11y/useFocusableInteractive: its buttons take the focus */}
        <div
          role="row"
          data-task-list-header
          className={cn(
            listGrid(board.showProjectNames),
            'sticky top-0 z-20 h-8 border-border-strong border-b bg-surface text-subtle',
          )}
        >
          <HeaderCell name={t('list.selectColumn')} />
          {headers.map(([key, label]) => (
            // biome-ignore lint/a11y/useSemanticElements: as above
            // biome-ignore lint/a11y/useFocusableInteractive: its button takes the focus
            <div key={key} role="columnheader" aria-sort={ariaSort(sort, key)}>
              <Tip content={t('list.sortHint')}>
                <button
                  type="button"
                  className="flex items-center gap-1 hover:text-fg"
                  onClick={() => sortBy(key)}
                >
                  {t(label)}
                  {sort?.key === key &&
                    (sort.dir === 'asc' ? (
                      <ArrowUp aria-hidden size={12} />
                    ) : (
                      <ArrowDown aria-hidden size={12} />
                    ))}
                </button>
              </Tip>
            </div>
          ))}
          {/* biome-ignore lint/a11y/useSemanticElements: as above */}
          {/* biome-ignore lint/a11y/useFocusableInteractive: it does nothing */}
          <div role="columnheader">{t('list.labels')}</div>
          <HeaderCell name={t('list.actionsColumn')} />
        </div>
        {board.shownColumns.map(column => (
          <TaskListGroup
            key={column.id}
            column={column}
            sort={sort}
            isCollapsed={collapsed.has(column.id)}
            onToggleCollapsed={() => {
              // Written first and then read back through the counter, as with the sort, so the
              // saved state stays the one source of what is collapsed.
              toggleCollapsed('listCollapsedGroupsByScope', scopeKey, column.id, columnIds)
              setChanges(changes + 1)
            }}
          />
        ))}
      </div>
    </div>
  )
}

/**
 * For columns whose head shows nothing: the name is there for screen readers only, so that the
 * cells below still belong to a named column.
 */
function HeaderCell({ name }: { name: string }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: rows are dragged and open, which no table does
    // biome-ignore lint/a11y/useFocusableInteractive: it does nothing
    <div role="columnheader">
      <span className="sr-only">{name}</span>
    </div>
  )
}

/**
 * With a sort of due and desc, the due head gives "descending" and the title head "none". A null
 * sort matches no key, so every head gives "none".
 */
function ariaSort(sort: ListSort | null, key: ListSortKey) {
  if (sort?.key !== key) return 'none'
  return sort.dir === 'asc' ? 'ascending' : 'descending'
}

/**
 * Reads both stores at the moment of the call and subscribes to neither. It is therefore no hook
 * and may be called inside a condition, as the insertion line does; the caller must already be
 * drawn again when the drag moves. With no drag to report it gives an empty set.
 */
function draggedCardIds(columnId: string): ReadonlySet<string> {
  const { selection } = useBoardStore.getState()
  const drag = columnDrag(useDragContext.getState().state, columnId, selection.ids)
  return drag?.draggedIds ?? new Set()
}

interface TaskListGroupProps {
  column: KanbanColumn
  /**
   * Null when no head is chosen. Only then can a drop line be drawn between the rows.
   */
  sort: ListSort | null
  /**
   * Held by the parent, which reads it from the saved state; the group itself keeps no copy.
   */
  isCollapsed: boolean
  onToggleCollapsed(): void
}

function TaskListGroup({ column, sort, isCollapsed, onToggleCollapsed }: TaskListGroupProps) {
  const t = useT()
  const board = useBoard()
  const priorities = useAppStore(state => state.priorities)
  const tasks = board.getColumnTasks(column.id)
  // Sorting is repeated only when the cards, the sort, the projects or the priorities change, not
  // on each move of a drag.
  const rows = useMemo(
    () =>
      sortListRows(tasks, sort, {
        // An id without a project gives undefined, so the sort has to cope with a missing name.
        getProjectName: id => board.projectById.get(id)?.name,
        priorityOrder: priorities.levels.map(level => level.id),
        now: new Date(),
      }),
    [tasks, sort, board.projectById, priorities],
  )
  // The ids of all rows in the group, also of those the cap still hides, in the order in which
  // they are sorted.
  const rowIds = useMemo(() => rows.map(row => row.id), [rows])
  const capped = useCappedCards(rows, column.id)
  // Where a dropped card goes; null: not here, or always to the end.
  const insertIndex = useDragContext(({ state }) => {
    // All three must hold: a drag is under way, it carries a board card, and the pointer is over
    // this very column.
    const isOver =
      state.phase === 'dragging' &&
      state.source.kind === KANBAN_CARD_KIND &&
      state.hoveredZoneId === column.id
    // A plain number or null, so a group that the pointer is not over keeps the same value while
    // the drag goes on elsewhere.
    return isOver ? state.insertIndex : null
  })
  // Under a sort the place of a row follows from its values, so no line is promised. Otherwise the
  // insert index is turned into a row among those drawn, with the dragged cards taken into
  // account.
  const lineAt =
    sort === null && insertIndex !== null
      ? insertLineRow(
          capped.visible.map(row => row.id),
          draggedCardIds(column.id),
          insertIndex,
        )
      : null
  // Such a column is shown only for the cards it still holds. It gets a badge and no field for
  // adding another card.
  const isLeftOut = board.safetyNetColumnIds.has(column.id)
  const label = kanbanColumnLabel(column, t)

  // The group stays a drop zone when collapsed; with no rows to put a line between, it then shows
  // a text while a card is over it. When open, a line index equal to the number of drawn rows
  // means the end, and the line is drawn below the last row: with 3 rows, 0 to 2 lie above a row
  // and 3 below them all. An empty group draws no line, but drops its "no tasks" text while a card
  // is over it.
  return (
    // biome-ignore lint/a11y/useSemanticElements: rows are dragged and open, which no table does
    <div
      role="rowgroup"
      data-task-list-group
      {...{ [ATTR_DROP_ZONE]: column.id }}
      className={cn('relative rounded-md pb-1', useHoverClass(column.id))}
    >
      <WholeRow>
        <button
          type="button"
          aria-expanded={!isCollapsed}
          className="-outline-offset-2 flex h-9 w-full items-center gap-1.5 rounded-md font-strong"
          onClick={onToggleCollapsed}
        >
          {isCollapsed ? (
            <ChevronRight aria-hidden size={ICON_SM} className="text-subtle" />
          ) : (
            <ChevronDown aria-hidden size={ICON_SM} className="text-subtle" />
          )}
          <span
            aria-hidden
            className="size-2 rounded-full"
            style={{ backgroundColor: column.color }}
          />
          {label}
          <span className="font-text text-subtle tabular-nums">
            {board.getColumnCount(column.id)}
          </span>
          {isLeftOut && (
            <span className="rounded-sm border border-surface-border px-1 font-text text-compact text-subtle">
              {t('board.columnHiddenBadge')}
            </span>
          )}
        </button>
      </WholeRow>
      {isCollapsed ? (
        insertIndex !== null && (
          <WholeRow className="pl-8 text-muted">{t('list.dropToMove', { column: label })}</WholeRow>
        )
      ) : (
        <>
          {capped.visible.map((item, index) => (
            <TaskListRow
              key={item.id}
              item={item}
              index={index}
              zoneId={column.id}
              rowIds={rowIds}
              hasLineAbove={lineAt === index}
            />
          ))}
          {lineAt !== null && lineAt >= capped.visible.length && rows.length > 0 && (
            <div aria-hidden className="h-0.5 bg-accent" />
          )}
          {capped.hiddenCount > 0 && (
            <WholeRow>
              <ShowMoreRow className="pl-8" count={capped.nextChunk} onClick={capped.showMore} />
            </WholeRow>
          )}
          {rows.length === 0 && insertIndex === null && (
            <WholeRow className="py-1 pl-8 text-subtle">{t('list.noTasks')}</WholeRow>
          )}
          {!isLeftOut && (
            <WholeRow className="ml-[15px] max-w-80">
              <ColumnAddCard columnId={column.id} />
            </WholeRow>
          )}
        </>
      )}
    </div>
  )
}
