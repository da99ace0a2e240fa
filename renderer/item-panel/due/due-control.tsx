/*
 * Shows an item's schedule on a chip or an icon and edits it in a popover, by quick slots, range
 * fields, recurrence and clearing. For a repeating item the current occurrence is what is shown
 * and what a slot starts from, while the whole item is needed to turn the change into a patch.
 * Changes leave through onChange; nothing here stores them. The recurrence part keeps earlier
 * copies of the item, to judge what ending the series means and to report on it afterwards.
 */
import { CalendarDays, CalendarX2, Repeat } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { Item, ItemChange } from '../../../shared/records'
import { isResolvedScheduleOverdue } from '../../../shared/schedule/due-state'
import { scheduleAfterChange } from '../../../shared/schedule/event-move'
import {
  recurrenceOf,
  resolveOccurrenceSchedule,
  scheduleWithoutSeries,
} from '../../../shared/schedule/occurrence-schedule'
import {
  buildQuickSchedulePatch,
  type QuickScheduleSlot,
} from '../../../shared/schedule/quick-schedule'
import { formatRecurrenceLabel } from '../../../shared/schedule/recurrence-labels'
import {
  buildClearSchedulePatch,
  hasSchedule,
  type SchedulePatch,
  schedulePatchIsNoop,
  scheduleSnapshotOf,
} from '../../../shared/schedule/schedule'
import { formatScheduleRangeLabel } from '../../../shared/schedule/schedule-labels'
import { tellOfSeries } from '../../items'
import { useAtRefresh } from '../../projects'
import {
  Button,
  ConfirmDialog,
  cn,
  ICON_MD,
  ICON_SM,
  Popover,
  Tip,
  useLocaleTag,
  useT,
} from '../../ui'
import { PropertyChip, PropertyChipTrigger, PropertyIconTrigger } from '../controls/property-chip'
import { flushItemEdits } from '../item-edits'
import { RecurrenceFields } from './recurrence-fields'
import { ScheduleRangeFields } from './schedule-range-fields'

interface DueControlProps {
  item: Item
  onChange(patch: ItemChange): void
  trigger?: 'chip' | 'icon'
}

export function DueControl({ item, onChange, trigger = 'chip' }: DueControlProps) {
  const t = useT()
  const locale = useLocaleTag()
  const [expanded, setExpanded] = useState(false)
  const [isClearing, setClearing] = useState(false)
  const rule = recurrenceOf(item)
  const isScheduled = hasSchedule(item)
  // A change is one of the event that is shown, also where that ends meanwhile.
  const now = new Date()
  const { schedule: shown } = resolveOccurrenceSchedule(item, now)
  const isOverdue = useAtRefresh(
    () => isScheduled && isResolvedScheduleOverdue(resolveOccurrenceSchedule(item), false),
  )
  // What repeats shows its current occurrence, as on the board.
  const due = useAtRefresh(() =>
    formatScheduleRangeLabel(resolveOccurrenceSchedule(item).schedule, locale),
  )
  const label = due || t('dueControl.due')
  const repeats = rule && formatRecurrenceLabel(rule, locale)

  // Dates and recurrence go in one change, so no rule is left on an item without a date. A
  // repeating item comes here through the dialog, a single one at once.
  function clear() {
    setClearing(false)
    onChange({ ...buildClearSchedulePatch(), recurrence: null })
  }

  function moveTo(slot: QuickScheduleSlot) {
    // Compared with the occurrence shown, not with the item's own dates: a slot that changes
    // nothing the user sees sends no change.
    const patch = buildQuickSchedulePatch(shown, slot)
    if (!schedulePatchIsNoop(patch, shown)) changeSchedule(patch)
  }

  // Slots and range fields both pass through here, with the same now that resolved the shown
  // occurrence, so that both speak of the same one.
  const changeSchedule = (patch: SchedulePatch) => onChange(scheduleAfterChange(item, patch, now))

  return (
    <>
      <Popover
        label={t('dueControl.due')}
        contentClassName="p-2"
        onOpenChange={isOpen => isOpen && setExpanded(false)}
        trigger={
          trigger === 'icon' ? (
            <PropertyIconTrigger
              title={repeats ?? label}
              className={cn(isOverdue && 'text-danger hover:text-danger')}
            >
              <CalendarDays aria-hidden size={ICON_MD} />
            </PropertyIconTrigger>
          ) : (
            <PropertyChipTrigger title={repeats ?? undefined}>
              <PropertyChip empty={!isScheduled} className={cn(isOverdue && 'text-danger')}>
                {rule && <Repeat aria-hidden size={ICON_SM} className="shrink-0" />}
                <span className="truncate">{isOverdue ? `⚠ ${label}` : label}</span>
              </PropertyChip>
            </PropertyChipTrigger>
          )
        }
      >
        <div className="flex w-[304px] flex-col gap-2">
          <div className="flex items-center gap-1">
            {QUICK_SLOTS.map(([slot, key]) => (
              <Button
                key={slot}
                size="xs"
                variant="outline"
                className="px-1.5"
                onClick={() => moveTo(slot)}
              >
                {t(key)}
              </Button>
            ))}
            {isScheduled && (
              <Tip content={t('dueControl.clear')}>
                <Button
                  size="xs"
                  className="ml-auto"
                  aria-label={t('dueControl.clear')}
                  onClick={() => (rule ? setClearing(true) : clear())}
                >
                  <CalendarX2 aria-hidden size={ICON_SM} />
                </Button>
              </Tip>
            )}
          </div>
          <ScheduleRangeFields
            item={shown}
            hideEndDate={rule !== null}
            expanded={expanded}
            onExpand={() => setExpanded(true)}
            onChange={changeSchedule}
          />
          <Series item={item} now={now} onChange={onChange} />
        </div>
      </Popover>
      <ConfirmDialog
        open={isClearing}
        destructive
        title={t('dueControl.clearConfirmTitle')}
        message={t('dueControl.clearConfirmMessage')}
        confirmLabel={t('dueControl.clear')}
        onConfirm={clear}
        onCancel={() => setClearing(false)}
      />
    </>
  )
}

function Series({ item, now, onChange }: DueControlProps & { now: Date }) {
  // Never set again: the item as it was at mount, whatever is edited since.
  const [before] = useState(item)
  // A message would lie behind the panel: what was done there is told when that has closed.
  useEffect(() => {
    // Waits for the flush of edits, so that the report comes after it. An item that didn't repeat
    // at mount gets no report.
    if (before.recurrence) return () => void flushItemEdits().then(() => tellOfSeries([before]))
  }, [before])
  // As it was when it was made to repeat.
  const [single, setSingle] = useState(item)
  // What comes no more stays where it is shown, and not where it began. What was made to repeat only
  // by mistake has its own days still, unless it was given others meanwhile.
  function change(recurrence: string | null) {
    // Taken on the step from single to repeating; a swap of one rule for another keeps the older
    // copy.
    if (recurrence && !item.recurrence) setSingle(item)
    // Say a single item on 3 March is made weekly and then single again: its days are still those
    // of the copy, so the recurrence alone is sent. If it repeated from the start, or its days
    // were changed meanwhile, the dates from scheduleWithoutSeries go along.
    const hasOwnDays = !single.recurrence && schedulePatchIsNoop(scheduleSnapshotOf(item), single)
    const isLeft = !recurrence && !hasOwnDays
    // A false value spreads to nothing, and the recurrence stands last so that it wins over one
    // from the spread.
    onChange({ ...(isLeft && scheduleWithoutSeries(item, now)), recurrence })
  }
  // Without a schedule there is nothing to repeat. The component itself stays mounted, so both
  // copies of the item outlive a cleared date.
  return hasSchedule(item) && <RecurrenceFields item={item} onChange={change} />
}

/**
 * The slot as the patch builder takes it, beside the key of its text; as const keeps both as
 * literal types.
 */
const QUICK_SLOTS = [
  ['today', 'scheduleSlot.today'],
  ['tomorrow', 'scheduleSlot.tomorrow'],
  ['next-week', 'scheduleSlot.nextWeek'],
] as const
