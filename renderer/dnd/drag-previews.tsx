/*
 * Draws the ghosts of a sidebar row, a board column and one or more board cards. The row gets its
 * data as props, while the column and card ghosts take the board's own components and lookups from
 * slots in the drag registry, and their sizes from measures kept there. Those slots are plain
 * variables, so filling one draws nothing anew. As long as the board has not put its preview
 * there, the column and card ghosts stay empty.
 */
import { countNoun } from '../../shared/translate'
import { ICONS } from '../items'
import { ProjectBullet } from '../projects'
import { useAppStore } from '../shell'
import { cn, useLocaleTag, useT } from '../ui'
import { selectedCardCount } from './cross-surface'
import {
  getBoardColumnPreview,
  getColumnDragMetrics,
  getKanbanCardDragMetrics,
  getKanbanCardPreview,
  type SidebarRowDragMetrics,
  type SidebarRowPreviewInfo,
} from './drag-registry'
import type { DragSource } from './zone-ids'

// What is dragged, as it hangs at the pointer.

export interface SidebarRowDragPreviewProps extends SidebarRowDragMetrics {
  info: SidebarRowPreviewInfo
  // Where it is held, from its left edge.
  heldAtX: number
  className: string
}

// Only as wide as its name, or as far as the pointer, and never wider than half the row: a
// whole one would cover the line that shows where it goes.
export function SidebarRowDragPreview(props: SidebarRowDragPreviewProps) {
  // In CSS min-width wins over max-width, so `heldAtX` has to stay within `rightmostHoldX` for the
  // half-row limit to hold. A row 240 wide and held at 50 gives a chip between 66 and 120 wide.
  const { info, width, height, heldAtX, className } = props
  // False for a project, which gets its coloured bullet instead.
  const Icon = info.icon !== 'project' && ICONS[info.icon]
  return (
    <div
      style={{ height, maxWidth: width / 2, minWidth: heldAtX + POINTER_ROOM_PX }}
      className={cn('flex items-center gap-2 rounded-sm px-2 text-chrome-xs', className)}
    >
      {Icon ? (
        <Icon aria-hidden size={12} className="shrink-0 opacity-70" />
      ) : (
        <ProjectBullet color={info.color ?? null} />
      )}
      <span className="truncate">{info.label}</span>
    </div>
  )
}

const POINTER_ROOM_PX = 16

// A row that was pressed further to the right is held there.
export function rightmostHoldX({ width }: SidebarRowDragMetrics): number {
  // For a width of 240 this is 104; with the 16 added again, minWidth comes to 120, exactly the
  // maxWidth.
  return width / 2 - POINTER_ROOM_PX
}

export function ColumnDragPreview({ columnId }: { columnId: string }) {
  const column = useAppStore(state => state.kanban.columns.find(({ id }) => id === columnId))
  const board = getBoardColumnPreview()
  if (!column || !board) return null
  const { Card, Column } = board
  const items = board.getColumnItems(columnId)
  // Without measures both are undefined, and the column takes its natural size.
  const { width, height } = getColumnDragMetrics() ?? {}
  return (
    <div style={{ width, minHeight: height }} className="flex flex-col">
      <Column column={column} cardCount={items.length}>
        <div className="flex flex-col gap-2">
          {items.map(item => (
            <Card
              key={item.id}
              item={item}
              projectColor={board.getProjectColor(item.project_id)}
              done={board.isLastColumn(columnId)}
            />
          ))}
        </div>
      </Column>
    </div>
  )
}

// Several cards lie under each other, with their number.
export function CardDragPreview({ source }: { source: DragSource }) {
  const t = useT()
  const locale = useLocaleTag()
  const board = getKanbanCardPreview()
  const item = board?.getItem(source.id)
  if (!board || !item) return null
  const count = selectedCardCount(source)
  const card = (
    <board.Card
      item={item}
      projectColor={board.getProjectColor(item.project_id)}
      done={board.isLastColumn(source.zoneId)}
    />
  )
  // The layers behind repeat the pressed card, not the others selected: three cards or ten show
  // the same two, and the number tells the rest. They are absolute, so the front card alone gives
  // the box its height.
  return (
    <div style={{ width: getKanbanCardDragMetrics()?.width }} className="relative">
      {count > 1 && (
        <>
          <div className="absolute inset-0 translate-2 scale-98 opacity-40">{card}</div>
          <div className="absolute inset-0 translate-1 scale-96 opacity-20">{card}</div>
        </>
      )}
      <div className="relative rotate-[1.5deg]">{card}</div>
      {count > 1 && (
        <span
          role="img"
          aria-label={t('dnd.draggingTasks', { tasks: countNoun(locale, count, TASKS[locale]) })}
          className="absolute -top-2 -right-2 grid h-[22px] min-w-[22px] place-items-center rounded-full bg-accent-solid px-1.5 text-chrome-xs text-white tabular-nums"
        >
          {count}
        </span>
      )}
    </div>
  )
}

/**
 * Noun forms split by bars, as the count needs them: three in Russian (1 задача, 2 задачи, 5
 * задач), two in English.
 */
const TASKS = { ru: 'задача|задачи|задач', en: 'task|tasks' }
