import { type MouseEvent, memo, type PointerEvent, useRef, useState } from 'react'
import type { Item } from '../../../shared/records'
import { KANBAN_CARD_KIND, useDraggable } from '../../dnd'
import { editItem, toggleChecklistItem, useEditedItem } from '../../item-panel'
import { useAppStore } from '../../shell'
import { isCutOff, PART_START_ATTR, setDomTip } from '../../ui'
import { boardCommands, useBoardStore } from '../board-store'
import { openCard } from '../open-card'
import { CardChecklistInline } from './card-parts'
import { KanbanCardQuickActions } from './card-quick-actions'
import { KanbanCardBody } from './kanban-card-body'

interface CardProps {
  item: Item
  zoneId: string
  isDone: boolean
  projectColor: string | undefined
  projectName: string | undefined
  // Of the whole column, for ranges.
  columnItemIds(): readonly string[]
}

// Drawn anew only when something of its own changed: a board holds hundreds.
export const Card = memo(function Card(props: CardProps) {
  const { zoneId, isDone, projectColor, projectName, columnItemIds } = props
  const item = useEditedItem(props.item)
  const isSelected = useBoardStore(state => state.selection.ids.has(item.id))
  const hideCompleted = useAppStore(state => state.hideCompletedChecklist)
  const presses = useCardPresses(item, columnItemIds)
  const { draggableProps, dragHandleProps } = useDraggable({
    kind: KANBAN_CARD_KIND,
    id: item.id,
    zoneId,
    // Cards that make way change their places, and need not be drawn for that.
    get index() {
      return columnItemIds().indexOf(item.id)
    },
    label: item.title,
  })
  const [isNear, nearProps] = useIsNear()
  return (
    <KanbanCardBody
      item={item}
      projectColor={projectColor}
      projectName={projectName}
      isDone={isDone}
      isSelected={isSelected}
      {...draggableProps}
      {...presses}
      {...nearProps}
      onPointerDown={event => presses.onPointerDown(event, dragHandleProps.onPointerDown)}
      opener={
        <button
          type="button"
          {...{ [PART_START_ATTR]: '' }}
          className="card-open"
          aria-label={item.title}
          onPointerEnter={({ currentTarget: button }) => {
            // Lies over the title.
            const title = button.parentElement?.querySelector('.card-title')
            setDomTip(button, title && isCutOff(title) ? item.title : null)
          }}
        />
      }
      checklistInline={
        <CardChecklistInline
          checklist={item.checklist}
          hideCompleted={hideCompleted}
          onToggle={id => editItem(item.id, { checklist: toggleChecklistItem(item.checklist, id) })}
        />
      }
      quickActions={isNear && <KanbanCardQuickActions item={item} isDone={isDone} />}
    />
  )
})

// What only shows under the pointer or with the focus is drawn when one of them first comes: a
// board has hundreds of cards.
export function useIsNear() {
  const [isNear, setNear] = useState(false)
  const come = () => setNear(true)
  // React tells of no entering where the pointer was on a card that has gone: the next one has moved up.
  return [isNear, { onPointerOver: come, onFocus: come }] as const
}

// A press selects with a key held, else it may become a drag; a click opens.
export function useCardPresses(item: Item, columnItemIds: () => readonly string[]) {
  const skipsOpen = useRef(false)
  return {
    onPointerDown(event: PointerEvent, beginDrag: (event: PointerEvent) => void) {
      if (event.button !== 0) return
      if (!isSelecting(event)) {
        boardCommands.handlePrepareDrag(item.id)
        beginDrag(event)
        return
      }
      event.preventDefault()
      event.stopPropagation()
      skipsOpen.current = true
      const { shiftKey, ctrlKey, metaKey } = event
      boardCommands.handleCardSelect({
        id: item.id,
        columnItemIds: columnItemIds(),
        shiftKey,
        ctrlKey,
        metaKey,
      })
    },
    onClick(event: MouseEvent) {
      const isSkipped = skipsOpen.current || isSelecting(event)
      skipsOpen.current = false
      if (isSkipped) event.preventDefault()
      else openCard(item)
    },
    onDoubleClick(event: MouseEvent) {
      event.stopPropagation()
      if (!isSelecting(event)) openCard(item, { fullscreen: true })
    },
  }
}

function isSelecting({ shiftKey, ctrlKey, metaKey }: MouseEvent): boolean {
  return shiftKey || ctrlKey || metaKey
}
