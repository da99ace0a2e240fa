/*
 * Draws what hangs at the pointer during a drag: a whole column with its cards, or one card with
 * up to two faded copies under it. The look comes from the board as components within the `board`
 * prop, and the data through its getters, so nothing here imports the board's own views. Both
 * previews draw nothing when what is dragged can no longer be found. The size and the grab point
 * come from the drag, and `AtPointer` gets the grab point to hang the preview by.
 */
import type { ComponentType, ReactNode } from 'react'
import type { KanbanColumn } from '../../../shared/board/columns'
import type { Item } from '../../../shared/records'
import { countNoun } from '../../../shared/translate'
import { AtPointer, type DragGhostProps } from '../../dnd'
import { useAppStore } from '../../shell'
import { useLocaleTag, useT } from '../../ui'

// Cards and columns hang at the pointer as they look on the board, which draws them.

export interface CardLookProps {
  item: Item
  projectColor: string | undefined
  // In the column of what is done.
  done: boolean
}

export interface ColumnLookProps {
  column: KanbanColumn
  cardCount: number
  // The cards.
  children: ReactNode
}

export interface BoardColumnPreviewContext {
  Column: ComponentType<ColumnLookProps>
  Card: ComponentType<CardLookProps>
  // As drawn: none in a collapsed column.
  getColumnItems(columnId: string): readonly Item[]
  getProjectColor(projectId: string): string | undefined
  /**
   * Decides the `done` look of the cards. It is asked with the id of the dragged column, so all
   * cards in that preview get the same answer.
   */
  isLastColumn(columnId: string): boolean
}

/**
 * The cards' surface extends this interface, so the object that does the drops also feeds the
 * preview.
 */
export interface KanbanCardPreviewContext {
  Card: ComponentType<CardLookProps>
  getItem(itemId: string): Item | undefined
  getProjectColor(projectId: string): string | undefined
  /**
   * Asked with the zone the card was taken from, so its look doesn't change while it passes over
   * other columns.
   */
  isLastColumn(columnId: string): boolean
}

export function ColumnDragPreview({
  board,
  source: { id },
  size: { width, height },
  grabOffset,
}: DragGhostProps & { board: BoardColumnPreviewContext }) {
  // Taken from the settings by id; the drag itself carries no more than the id. A column that is
  // removed meanwhile leaves nothing to draw.
  const column = useAppStore(state => state.kanban.columns.find(each => each.id === id))
  if (!column) return null
  const { Card, Column } = board
  // The number in the head and the cards below it come from this one list, so a collapsed column
  // is given the count 0.
  const items = board.getColumnItems(id)
  return (
    <AtPointer grabbedAt={grabOffset}>
      <div style={{ width, minHeight: height }} className="flex flex-col">
        <Column column={column} cardCount={items.length}>
          <div className="flex flex-col gap-2">
            {items.map(item => (
              <Card
                key={item.id}
                item={item}
                projectColor={board.getProjectColor(item.project_id)}
                done={board.isLastColumn(id)}
              />
            ))}
          </div>
        </Column>
      </div>
    </AtPointer>
  )
}

// Several cards lie under each other, with their number.
export function CardDragPreview({
  board,
  count,
  source,
  size: { width },
  grabOffset,
}: DragGhostProps & { board: KanbanCardPreviewContext; count: number }) {
  const t = useT()
  const locale = useLocaleTag()
  const item = board.getItem(source.id)
  // The card may go while it is dragged, for instance when it is deleted.
  if (!item) return null
  const card = (
    <board.Card
      item={item}
      projectColor={board.getProjectColor(item.project_id)}
      done={board.isLastColumn(source.zoneId)}
    />
  )
  // A row of the list is as wide as the window.
  const cardWidth = Math.min(width, MAX_CARD_WIDTH_PX)
  // Once the width is cut, the place of the grab may lie beyond the right edge, so it is kept at
  // least 20 px within it. A row 1000 px wide that is grabbed at 700 becomes 320 wide and is held
  // at 300; grabbed at 100, it stays at 100. The height isn't cut, so `y` needs no such care.
  const grabbedAt = { x: Math.min(grabOffset.x, cardWidth - 20), y: grabOffset.y }
  return (
    <AtPointer grabbedAt={grabbedAt}>
      <div style={{ width: cardWidth }} className="relative">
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
            className="absolute -top-2 -right-2 grid h-[22px] min-w-[22px] place-items-center rounded-full bg-accent-solid px-1.5 text-chrome-xs text-on-solid tabular-nums"
          >
            {count}
          </span>
        )}
      </div>
    </AtPointer>
  )
}

/**
 * The cards of the board may be narrower than this and then keep their own width.
 */
const MAX_CARD_WIDTH_PX = 320

/**
 * The forms of the noun for `countNoun`, parted by a bar: three in Russian, two in English. A new
 * locale needs its own entry here.
 */
const TASKS = { ru: 'задача|задачи|задач', en: 'task|tasks' }
