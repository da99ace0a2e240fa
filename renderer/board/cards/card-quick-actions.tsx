/*
 * Draws the row of icon buttons that change an item straight from its card: finishing it, its due
 * date, labels, priority and checklist. Each control hands its new value to editItem as a patch
 * with just the field it changed, while removing a checklist entry goes through removeEntry. The
 * row is wrapped in an OwnerOfPopovers that is given a way to hold the card, and ownPresses keep
 * presses in the row from opening, selecting or dragging it.
 */
import { CircleCheck } from 'lucide-react'
import { useCallback } from 'react'
import type { Item } from '../../../shared/records'
import {
  bulkActions,
  ChecklistControl,
  DueControl,
  editItem,
  LabelsControl,
  PriorityControl,
  PropertyIconTrigger,
  removeEntry,
} from '../../item-panel'
import { itemClusterActions } from '../../items'
import { useAppStore } from '../../shell'
import { cn, ICON_MD, OwnerOfPopovers, useT } from '../../ui'
import { boardCommands } from '../board-store'
import { labelPaletteOf } from '../label-palette'
import { ownPresses } from './card-parts'

interface KanbanCardQuickActionsProps {
  item: Item
  isDone: boolean
  className?: string
}

// What can be changed without opening the item.
export function KanbanCardQuickActions({ item, isDone, className }: KanbanCardQuickActionsProps) {
  const t = useT()
  const priorities = useAppStore(state => state.priorities)
  // Stays the same function while the item's id does, so a new draw of the card gives
  // OwnerOfPopovers no changed value.
  const hold = useCallback(() => boardCommands.holdCard(item.id), [item.id])
  // Describes the item to itemClusterActions, with what the card doesn't offer set to false. Every
  // action that comes back is drawn with the same icon and finishes the item, whatever its id, so
  // turning on a fact that brings another action needs a handler for it too.
  const facts = {
    selectionCount: 1,
    onBoard: item.on_board,
    done: isDone,
    recurring: Boolean(item.recurrence),
    canOpenFullscreen: false,
    canMoveToTree: false,
    canMoveToBoard: false,
    canArchive: false,
    hasSchedule: false,
    canDuplicate: false,
    moveToBoardClearsDate: false,
  }
  return (
    <OwnerOfPopovers value={hold}>
      <div className={cn('card-actions', className)} {...ownPresses}>
        {itemClusterActions(facts).map(action => (
          <PropertyIconTrigger
            key={action.id}
            title={t(action.label(facts))}
            onClick={() => void bulkActions.finish(item)}
          >
            <CircleCheck aria-hidden size={ICON_MD} />
          </PropertyIconTrigger>
        ))}
        <DueControl trigger="icon" item={item} onChange={patch => editItem(item.id, patch)} />
        <LabelsControl
          trigger="icon"
          value={item.labels}
          palette={labelPaletteOf(item.project_id)}
          onChange={labels => editItem(item.id, { labels })}
        />
        <PriorityControl
          trigger="icon"
          value={item.priority}
          priorities={priorities}
          onChange={priority => editItem(item.id, { priority })}
        />
        <ChecklistControl
          value={item.checklist}
          onChange={checklist => editItem(item.id, { checklist })}
          onRemove={id => removeEntry(item.id, id)}
        />
      </div>
    </OwnerOfPopovers>
  )
}
