import type { Item } from '../../../shared/records'
import { scheduleAtNewPlace } from '../../../shared/schedule/calendar-slots'
import type { ScheduleChange } from '../../../shared/schedule/event-move'
import {
  type SchedulePatch,
  schedulePatchIsNoop,
  scheduleSnapshotOf,
} from '../../../shared/schedule/schedule'
import { enqueueScheduleWrite } from '../../board'
import { itemById, itemOperations, useItemsStore } from '../../items'
import { flushBeforeItemChange } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { whileEventsMove } from '../calendar-events'
import { flashEvents } from '../grid/flash'
import { rescheduleUndo } from './reschedule-undo'

// All changes of dates that the calendar makes, and how they are taken back.

export interface Reschedule {
  itemId: string
  // Asked when all earlier writes are done: the item is as they left it.
  change(item: Item): ScheduleChange
  // What the undo names.
  from: string
  to: string
  // Where the undo leads, when not to the schedule before this change.
  before?: SchedulePatch
  onUndo?(): void
}

let newest = 0

// Null: nothing was changed, and the user knows why.
export async function rescheduleWithUndo(wanted: Reschedule): Promise<Item | null> {
  const { itemId, from, to, onUndo } = wanted
  newest += 1
  const own = newest
  rescheduleUndo.disarm()
  try {
    const { item, before } = await applyReschedule(itemId, wanted.change)
    const undo = () => {
      onUndo?.()
      return writeBack(item, wanted.before ?? before)
    }
    const text = [`${from} → ${to}`, item.recurrence && t('item.wholeSeries')]
    const record = { itemId, text: text.filter(Boolean).join(' · '), undo }
    if (own === newest) rescheduleUndo.arm(record)
    else rescheduleUndo.record(record)
    return item
  } catch (error) {
    if (own === newest) rescheduleUndo.restore()
    tellFailure(error)
    return null
  }
}

// Rejects when it couldn't be written.
async function applyReschedule(
  itemId: string,
  change: (item: Item) => ScheduleChange,
): Promise<{ item: Item; before: SchedulePatch & Partial<Pick<Item, 'recurrence' | 'status'>> }> {
  const answer = await whileEventsMove(() =>
    enqueueScheduleWrite(async () => {
      const known = itemById(useItemsStore.getState().items, itemId)
      const before = known ?? (await invoke('items:get', { id: itemId }))
      // The page's own words are the best for it.
      if (!before) throw new Error()
      const { payload, recurrence } = change(before)
      const snapshot = scheduleSnapshotOf(before)
      if (recurrence !== undefined) {
        const item = await itemOperations.updateItem(itemId, {
          ...scheduleAtNewPlace(before, payload),
          recurrence,
        })
        return { item, before: { ...snapshot, recurrence: before.recurrence ?? null } }
      }
      await flushBeforeItemChange()
      const item = await invoke('calendar:reschedule', payload)
      useItemsStore.getState().updateLocal(item)
      // What was done in the tree is planned anew.
      return { item, before: { ...snapshot, status: before.status } }
    }),
  )
  flashEvents(itemId)
  return answer
}

function tellFailure(error: unknown): void {
  const message = localizeIpcError(error, t('calendar.rescheduleFailed'))
  useToastStore.getState().push(message, 'error')
}

// All fields: whatever the schedule was, it is the same again.
async function writeBack(moved: Item, before: SchedulePatch): Promise<boolean> {
  try {
    const item = await whileEventsMove(() =>
      enqueueScheduleWrite(() => itemOperations.takeBack(before, moved)),
    )
    // Another window has given it another date since: that one stays.
    if (!schedulePatchIsNoop(before, item)) {
      useToastStore.getState().push(t('calendar.toBoardStale'), 'info')
      return false
    }
    flashEvents(moved.id)
    return true
  } catch (error) {
    tellFailure(error)
    return false
  }
}
