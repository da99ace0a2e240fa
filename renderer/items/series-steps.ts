/*
 * Compares repeating items as they were with what the items store holds now, and shows one toast
 * with an undo for what happened to the series. It has to be called after the store took over the
 * change, or no difference is found. Each pair of rows becomes a message and the patch that leads
 * back.
 */
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import type { Item, ItemChange } from '../../shared/records'
import { recurrenceOf, resolveOccurrenceSchedule } from '../../shared/schedule/occurrence-schedule'
import { formatRecurrenceLabel } from '../../shared/schedule/recurrence-labels'
import { schedulePatchIsNoop, scheduleSnapshotOf } from '../../shared/schedule/schedule'
import { formatScheduleRangeLabel } from '../../shared/schedule/schedule-labels'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { projectDoneColumns } from '../projects'
import { useAppStore } from '../shell'
import {
  localizeIpcError,
  readCachedLocale,
  translateCached as t,
  undoBy,
  useToastStore,
} from '../ui'
import { itemById } from './store/item-list'
import { useItemsStore } from './store/items-store'
import { itemOperations } from './use-items'

// A series is one item: what is done with the date that one sees is done with all of them. After a step
// that was stored this says so, and offers the way back. `before`: the items as they were.
// Answers whether there was a series among them.
export function tellOfSeries(before: readonly Item[]): boolean {
  const { items } = useItemsStore.getState()
  // Left out are items that are gone from the list, those that didn't repeat before, and those
  // whose change isn't worth telling. An item that only now began to repeat is among them.
  const steps = before.flatMap(former => {
    const item = itemById(items, former.id)
    const step = item && former.recurrence ? stepTo(item, former) : null
    return item && step ? [{ item, ...step }] : []
  })
  const [first] = steps
  if (!first) return false
  // Each with its own message, most of them would have no room.
  const titles = steps.map(({ item }) => item.title.trim()).filter(Boolean)
  // An item with a blank title is missing from the names but still counts as a step, and the undo
  // takes it back too.
  const message =
    steps.length === 1 ? first.message : t('item.severalSeries', { titles: titles.join(', ') })
  useToastStore.getState().push(message, 'info', {
    group: `series:${steps.map(({ item }) => item.id)}`,
    actions: [undoBy(() => steps.forEach(takeBack))],
  })
  return true
}

/**
 * The status is looked at first, and a change of it decides alone: a move between columns other
 * than done and archive gives null, even if the date changed as well.
 */
function stepTo(item: Item, former: Item) {
  const { status, board_rank } = former
  const doneColumnOf = projectDoneColumns(useAppStore.getState())
  if (item.status !== status) {
    const isArchived = item.status === ARCHIVED_STATUS
    if (!isArchived && item.status !== doneColumnOf(item.project_id)) return null
    const step = t(isArchived ? 'item.seriesArchived' : 'item.seriesCompleted')
    const message = [step, item.title.trim()].filter(Boolean).join(' · ')
    return { message, back: { status, ...(board_rank != null && { board_rank }) } }
  }
  // Holds date and rule together, so one undo restores both, though the message tells only of the
  // date when both changed.
  const back = { ...scheduleSnapshotOf(former), recurrence: former.recurrence ?? null }
  const isMoved = !schedulePatchIsNoop(back, item)
  if (!isMoved && item.recurrence === former.recurrence) return null
  // Asked before the date is told: a series that lost its rule is reported as ended, even if it
  // was moved in the same step.
  const rule = recurrenceOf(item)
  if (!rule) {
    return { message: [t('item.seriesEnded'), item.title.trim()].filter(Boolean).join(' · '), back }
  }
  const locale = readCachedLocale() ?? DEFAULT_LOCALE
  const change = isMoved
    ? t('scheduleSlot.moved', {
        date: formatScheduleRangeLabel(resolveOccurrenceSchedule(item).schedule, locale),
      })
    : formatRecurrenceLabel(rule, locale)
  return { message: `${change} · ${t('item.wholeSeries')}`, back }
}

/**
 * Catches for itself, since `forEach` awaits nothing: one item that can't be taken back gets its
 * own warning and doesn't stop the others.
 */
async function takeBack({ back, item }: { back: ItemChange; item: Item }): Promise<void> {
  try {
    await itemOperations.takeBack(back, item)
  } catch (error) {
    useToastStore.getState().push(localizeIpcError(error, t('item.undoMoveFailed')), 'warn')
  }
}
