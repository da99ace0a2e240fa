/*
 * Moves or clears the date of one item and offers a toast that takes the change back. The item is
 * read afresh, a patch is built and written through the shared queue, and the state from before
 * the write is kept for the undo. The undo passes the same two gates: `busy` turns away a second
 * run for the same item, while the queue makes writes of different items wait their turn. A
 * separate map remembers which toast currently stands for which item.
 */
import type { Item } from '../../shared/records'
import {
  buildQuickSchedulePatch,
  type QuickScheduleSlot,
} from '../../shared/schedule/quick-schedule'
import {
  buildClearSchedulePatch,
  type SchedulePatch,
  schedulePatchIsNoop,
  scheduleSnapshotOf,
} from '../../shared/schedule/schedule'
import { formatScheduleRangeLabel } from '../../shared/schedule/schedule-labels'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { Turns } from '../../shared/turns'
import { itemOperations } from '../items'
import {
  invoke,
  localizeIpcError,
  readCachedLocale,
  translateCached as t,
  undoBy,
  useToastStore,
} from '../ui'

// One click moves a date, and takes it back. All writes of dates in the window run one after
// another, so that none overtakes the one before it.

const SLOT_BY_ACTION = {
  'due-today': 'today',
  'due-tomorrow': 'tomorrow',
  'due-next-week': 'next-week',
  'due-clear': null,
} as const satisfies Record<string, QuickScheduleSlot | null>

export type QuickScheduleAction = keyof typeof SLOT_BY_ACTION

const { push, dismiss } = useToastStore.getState()
const busy = new Set<string>()

const writes = new Turns()

/**
 * The order holds only among writes that pass through here, so other code that writes dates has to
 * use it too.
 */
export function enqueueScheduleWrite<Answer>(run: () => Promise<Answer>): Promise<Answer> {
  return writes.take(run)
}

// `afterWrite` also follows an undo.
export async function quickSchedule(
  itemId: string,
  action: QuickScheduleAction,
  afterWrite?: () => void,
): Promise<void> {
  // The answer of `once` is dropped on purpose of no message: a second click during a running move
  // does nothing.
  await once(itemId, async () => {
    try {
      const item = await invoke('items:get', { id: itemId })
      // Caught below, so an item that is gone ends in an error toast like a failed write.
      if (!item) throw new Error()
      if (item.recurrence) return void push(t('scheduleSlot.recurringNow'), 'warn')
      const slot = SLOT_BY_ACTION[action]
      const patch = slot ? buildQuickSchedulePatch(item, slot) : buildClearSchedulePatch()
      // Nothing is written and no undo is offered, so an earlier undo toast for this item stays
      // valid.
      if (schedulePatchIsNoop(patch, item)) return
      const updated = await write(itemId, patch, afterWrite)
      // The snapshot comes from `item`, read before the write; `updated` already has the new date.
      offerUndo(updated, scheduleSnapshotOf(item), slot !== null, afterWrite)
    } catch (error) {
      push(localizeIpcError(error, t('scheduleSlot.failed')), 'error')
    }
  })
}

function offerUndo(
  item: Item,
  prior: SchedulePatch,
  isMoved: boolean,
  afterWrite: (() => void) | undefined,
): void {
  const { id } = item
  const date = formatScheduleRangeLabel(item, readCachedLocale() ?? DEFAULT_LOCALE)
  const toastId = push(
    isMoved ? t('scheduleSlot.moved', { date }) : t('scheduleSlot.cleared'),
    'info',
    {
      group: `schedule-quick:${id}`,
      actions: [undoBy(() => void undo(item, prior, afterWrite))],
      // `toastId` has its value only once `push` has returned, so this must stay a callback that
      // runs later.
      onDismiss: () => releaseScheduleUndoToast(id, toastId),
    },
  )
  claimScheduleUndoToast(id, toastId)
}

async function undo(moved: Item, prior: SchedulePatch, afterWrite?: () => void): Promise<void> {
  const { id } = moved
  // Forgotten before anything is awaited, so the next move does not try to dismiss a toast that
  // has been used.
  forgetScheduleUndoToast(id)
  const failed = () => void push(t('scheduleSlot.undoFailed'), 'warn')
  const isRun = await once(id, async () => {
    try {
      const item = await invoke('items:get', { id })
      if (item?.recurrence) push(t('scheduleSlot.recurringNow'), 'warn')
      else {
        // `back` is the item as it stands afterwards. If `prior` would still change it, the old
        // date was not restored, and the user is told.
        const back = await enqueueScheduleWrite(() => itemOperations.takeBack(prior, moved))
        // A date that was given elsewhere since stays.
        if (!schedulePatchIsNoop(prior, back)) failed()
        afterWrite?.()
      }
    } catch {
      failed()
    }
  })
  // Unlike a second click, a turned away undo is reported, since its toast has been used up.
  if (!isRun) failed()
}

async function write(id: string, patch: SchedulePatch, afterWrite?: () => void): Promise<Item> {
  const item = await enqueueScheduleWrite(() => itemOperations.updateItem(id, patch))
  afterWrite?.()
  return item
}

// False: the item is being moved already.
async function once(itemId: string, run: () => Promise<void>): Promise<boolean> {
  // Nothing is awaited between the check and the add, so two calls cannot both get through.
  if (busy.has(itemId)) return false
  busy.add(itemId)
  try {
    await run()
  } finally {
    // Also runs when `run` throws; otherwise the item would stay locked until the window is
    // reloaded.
    busy.delete(itemId)
  }
  return true
}

// An undo takes an item back to where it was before its last move. One that stands for an
// earlier move, whoever made it, goes.
const undoToastByItem = new Map<string, string>()

export function claimScheduleUndoToast(itemId: string, toastId: string): void {
  // A toast stands for one item. If toast 7 was held for item a and is now claimed for b, the
  // entry of a goes.
  for (const [other, id] of undoToastByItem) {
    if (id === toastId && other !== itemId) undoToastByItem.delete(other)
  }
  const earlier = undoToastByItem.get(itemId)
  if (earlier !== undefined && earlier !== toastId) dismiss(earlier)
  undoToastByItem.set(itemId, toastId)
}

export function releaseScheduleUndoToast(itemId: string, toastId: string): void {
  // The late dismissal of toast 1 must not remove the entry when the item has meanwhile claimed
  // toast 2.
  if (undoToastByItem.get(itemId) === toastId) undoToastByItem.delete(itemId)
}

function forgetScheduleUndoToast(itemId: string): void {
  undoToastByItem.delete(itemId)
}
