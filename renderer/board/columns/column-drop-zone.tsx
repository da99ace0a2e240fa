/*
 * Draws the cards of one column and, during a drag that concerns it, opens a gap where the dragged
 * cards would land. The drag state comes in through a hook that reduces it to a short key, so most
 * pointer moves draw nothing anew. From the insert index follow the shift of each card, the place
 * of the gap and which cards get the class for making way.
 */
import { type ReactNode, useCallback, useRef } from 'react'
import { ATTR_DROP_ZONE, useDragContext } from '../../dnd'
import { cn, ShowMoreRow, useT } from '../../ui'
import { useBoardStore } from '../board-store'
import { Card } from '../cards/card'
import { useBoard } from '../use-board-view-model'
import { useCappedCards } from '../use-capped-cards'
import { cardShiftPx, columnDrag, draggedHeight, keepsPlace, strideOfDragged } from './card-shifts'
import { useHoverClass } from './hover-class'

// The cards of a column, and where a dragged one would land among them.
export function ColumnDropZone({ columnId, addCard }: { columnId: string; addCard: ReactNode }) {
  const t = useT()
  const board = useBoard()
  const items = board.getColumnTasks(columnId)
  const selectedIds = useBoardStore(state => state.selection.ids)
  // Only what concerns this column: the pointer moves much more often.
  const drag = useColumnDrag(columnId, selectedIds)
  // The dragged cards leave the list before it is capped, so they use up none of its visible
  // places, and the indexes below count without them.
  const drawn = drag && !drag.keeps ? items.filter(item => !drag.draggedIds.has(item.id)) : items
  const capped = useCappedCards(drawn, columnId)

  // Where the cards last made way. Those out of sight do it at once: moving a hundred of them holds up
  // the drag.
  const wayAt = useRef(0)
  // Kept in a ref after the pointer has left, so that the cards around the old place still carry
  // the class while they move back. With 40 here, the cards 16 to 64 have it.
  if (drag?.isTarget || drag?.isOwnMove) wayAt.current = drag.insertIndex

  // The callback keeps its identity over all renders, yet gives the ids of the latest one. They
  // cover the whole column, also the cards that are capped or dragged.
  const current = useRef(items)
  current.current = items
  const columnItemIds = useCallback(() => current.current.map(item => item.id), [])

  return (
    <div
      {...{ [ATTR_DROP_ZONE]: columnId }}
      className={cn('kanban-droppable', useHoverClass(columnId))}
    >
      <div
        className="kanban-card-list"
        // Room for those that make way.
        style={{ paddingBottom: drag?.isTarget && drawn.length > 0 ? strideOfDragged() : 0 }}
      >
        {drawn.length === 0 &&
          (drag?.isTarget ? (
            <div className="kanban-gap" style={{ height: draggedHeight() }} />
          ) : (
            <p className="py-2 text-center text-chrome-xs text-subtle">
              {t(drag ? 'dnd.dropHere' : 'list.noTasks')}
            </p>
          ))}
        {capped.visible.map((item, index) => {
          // The gap sits inside the shifted slot, so it takes the shift back: a card moved down by
          // 60 px has its gap at -60, where the card stood before.
          const shift = drag ? cardShiftPx(index, drag, columnId) : 0
          const project = board.projectById.get(item.project_id)
          return (
            <div
              key={item.id}
              className={cn(
                'kanban-card-slot relative',
                drag?.draggedIds.has(item.id) && 'is-dragged',
                drag && Math.abs(index - wayAt.current) < SEEN_CARDS && 'makes-way',
              )}
              style={shift ? { transform: `translateY(${shift}px)` } : undefined}
            >
              {drag?.isTarget && index === drag.insertIndex && <Gap top={-shift} />}
              <Card
                item={item}
                zoneId={columnId}
                isDone={board.isDoneItem(item)}
                projectColor={project?.color}
                projectName={board.showProjectNames ? project?.name : undefined}
                columnItemIds={columnItemIds}
              />
              {drag?.isTarget &&
                index === capped.visible.length - 1 &&
                index < drag.insertIndex && <Gap top="calc(100% + 8px)" />}
            </div>
          )
        })}
      </div>
      {capped.hiddenCount > 0 && (
        <ShowMoreRow className="mt-1 pl-4" count={capped.nextChunk} onClick={capped.showMore} />
      )}
      {addCard}
    </div>
  )
}

// More than a high window has above or below the pointer.
const SEEN_CARDS = 25

// In the room that the cards made.
function Gap({ top }: { top: number | string }) {
  return <div className="kanban-gap absolute inset-x-0" style={{ top, height: draggedHeight() }} />
}

function useColumnDrag(columnId: string, selectedIds: ReadonlySet<string>) {
  // Strings compare by value, whereas a new drag object would count as a change at every move of
  // the pointer. Empty means that no drag concerns this column.
  const key = useDragContext(({ state }) => {
    const drag = columnDrag(state, columnId, selectedIds)
    if (!drag) return ''
    const isOver = drag.isOwnMove || drag.isTarget
    // Away from this column the index is left out, so a drag that moves elsewhere keeps the same
    // key.
    return `${keepsPlace(state, columnId, drag)} ${isOver && drag.insertIndex}`
  })
  if (key === '') return null
  const { state } = useDragContext.getState()
  const drag = columnDrag(state, columnId, selectedIds)
  return drag && { ...drag, keeps: keepsPlace(state, columnId, drag) }
}
