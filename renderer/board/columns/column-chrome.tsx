/*
 * Draws the frame around a column's cards: a header with icon, name, menu and count, or a narrow
 * upright strip when collapsed. It keeps no state of its own. Collapsing and renaming are run by
 * whoever renders it, and a control whose props are missing is left out, so the same frame serves
 * the live board and the look of a dragged column. Both forms carry the same data marks and header
 * props, so a strip can be found and dragged like an open column.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import {
  isKanbanWipLimitExceeded,
  KANBAN_COLUMN_LABEL_MAX_LENGTH,
  type KanbanColumn,
} from '../../../shared/board/columns'
import { getStatusIconName } from '../../items'
import { useAppStore } from '../../shell'
import { CutText, cn, DynamicIcon, ICON_SM, InlineRename, Tip, useT } from '../../ui'

interface ColumnChromeProps {
  column: KanbanColumn
  /**
   * Passed in rather than counted from the children, as a collapsed column draws no children.
   */
  itemCount: number
  isCollapsed?: boolean
  /**
   * Without it an open column has no arrow.
   */
  onToggleCollapsed?: () => void
  // Of a column that the project leaves out.
  isLeftOut?: boolean
  /**
   * Without it the name is plain text. The tip about reordering is given to the editable name, and
   * there only if headerProps are present.
   */
  rename?: ColumnRename
  menu?: ReactNode
  // The marks by which a drag finds it.
  shellProps?: Record<`data-${string}`, string>
  // What takes the press of a drag.
  headerProps?: ComponentProps<'header'>
  children: ReactNode
}

/**
 * The caller owns the editing state. The frame reports start, commit and cancel, and the field
 * closes when isEditing comes back false.
 */
export interface ColumnRename {
  isEditing: boolean
  onStart(): void
  onCommit(label: string): void
  onCancel(): void
}

// The frame of a column, or the narrow strip that is left of it.
export function ColumnChrome(props: ColumnChromeProps) {
  const { column, itemCount, isCollapsed, onToggleCollapsed, isLeftOut, rename, menu } = props
  const { shellProps, headerProps, children } = props
  const t = useT()
  // The full set is needed for the icon, which is looked up by the column's id among them.
  const { columns } = useAppStore(state => state.kanban)
  const label = kanbanColumnLabel(column, t)
  const icon = (
    <DynamicIcon
      aria-hidden
      name={getStatusIconName(column.id, columns)}
      size={ICON_SM}
      className="own shrink-0"
    />
  )
  // Gives the column's colour to the styles as a custom property, so the style rules can use it
  // without knowing the column.
  const shell = { ...shellProps, style: { '--own': column.color } as CSSProperties }

  // The strip leaves out the menu, the badge of a left-out column, the renaming and the cards,
  // even if they are passed.
  if (isCollapsed) {
    return (
      <section aria-label={label} className="kanban-column collapsed" {...shell}>
        <Tip content={t('board.expandColumn')}>
          <button
            type="button"
            aria-label={t('board.expandColumn')}
            aria-expanded={false}
            className="my-1.5 rounded-sm p-1 text-subtle hover:text-fg"
            onClick={onToggleCollapsed}
          >
            <ChevronRight aria-hidden size={ICON_SM} />
          </button>
        </Tip>
        <header className="kanban-column-header h-auto min-h-0 flex-col gap-2" {...headerProps}>
          {icon}
          <CutText className="font-strong [writing-mode:vertical-rl]">{label}</CutText>
        </header>
        <CountBadge column={column} count={itemCount} isVertical />
      </section>
    )
  }
  return (
    <section aria-label={label} className="kanban-column" {...shell}>
      <header className="kanban-column-header" {...headerProps}>
        {onToggleCollapsed && (
          <Tip content={t('board.collapseColumn')}>
            <button
              type="button"
              aria-label={t('board.collapseColumn')}
              aria-expanded
              className="shows-on-header grid h-6 w-4 shrink-0 place-items-center text-subtle hover:text-fg"
              onClick={onToggleCollapsed}
            >
              <ChevronDown aria-hidden size={ICON_SM} />
            </button>
          </Tip>
        )}
        {icon}
        {rename ? (
          <InlineRename
            className="ml-[7px] min-w-0 truncate font-strong"
            tip={headerProps && t('board.columnReorderTitle')}
            value={column.label}
            displayValue={label}
            editing={rename.isEditing}
            maxLength={KANBAN_COLUMN_LABEL_MAX_LENGTH}
            ariaLabel={t('board.columnName')}
            onStartEdit={rename.onStart}
            onCommit={rename.onCommit}
            onCancel={rename.onCancel}
          />
        ) : (
          <CutText className="ml-[7px] font-strong">{label}</CutText>
        )}
        {isLeftOut && (
          <span className="ml-1.5 shrink-0 rounded-sm border border-surface-border px-1 text-compact text-subtle">
            {t('board.columnHiddenBadge')}
          </span>
        )}
        <span className="ml-auto flex items-center">
          {menu}
          <CountBadge column={column} count={itemCount} />
        </span>
      </header>
      {children}
    </section>
  )
}

/**
 * The number of cards, with the limit beside it if the column has one. The strip puts the limit
 * under the count, divided by a line, as there is no room for both side by side.
 */
function CountBadge(props: { column: KanbanColumn; count: number; isVertical?: boolean }) {
  const { column, count, isVertical } = props
  const t = useT()
  const limit = column.wipLimit
  // With a limit of 3, five cards give the look "over" and the text "5 / 3", while two cards give
  // "limited" and "2 / 3". Without a limit there is no extra look, and the bare count is shown.
  const look = isKanbanWipLimitExceeded(count, limit) ? 'over' : limit && 'limited'
  // Stays undefined without a limit, so the tip has no content. The upright form puts count and
  // limit into words, the other one names just the limit.
  const tip =
    limit &&
    (isVertical ? t('board.wipCount', { count, limit }) : t('board.wipLimitOf', { n: limit }))
  return (
    <Tip content={tip}>
      <span className={cn('column-count', look, isVertical && 'flex flex-col items-center')}>
        {count}
        {limit &&
          (isVertical ? <span className="border-current border-t">{limit}</span> : ` / ${limit}`)}
      </span>
    </Tip>
  )
}
