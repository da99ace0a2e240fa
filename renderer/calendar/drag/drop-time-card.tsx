/*
 * Shows a small form at a day of the month grid that asks for the time of a page just dropped
 * there. The chosen time goes through dropTimeCard.submit, which closes the card after a
 * successful write, or when the item no longer fits. Escape, or focus that leaves the card,
 * dismisses it.
 */
import { Clock } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useRef, useState } from 'react'
import {
  Button,
  CutText,
  cn,
  FLOATING_CLASS,
  ICON_SM,
  Input,
  isFocusLeaving,
  useFieldFocus,
  useT,
} from '../../ui'
import { useCardPlace } from '../card-place'
import { type DropTimeCard, dropTimeCard } from './drop-schedule'

/**
 * Only the width is set on the element; the height serves the placing alone.
 */
const SIZE = { width: 232, height: 88 }
// The toast that tells of the drop comes at the same time, and would lie on the card.
const TOAST_ROOM = 104

interface CalendarDropTimeCardProps {
  card: DropTimeCard
  container: RefObject<HTMLElement | null>
}

export function CalendarDropTimeCard({ card, container }: CalendarDropTimeCardProps) {
  const t = useT()
  const field = useRef<HTMLInputElement>(null)
  // Taken from the card at mount only. It is empty when the page had no time before, and nothing
  // can be submitted then until one is entered.
  const [time, setTime] = useState(card.prefillTime)
  const [isBusy, setBusy] = useState(false)
  const findDay = () => {
    const day = container.current?.querySelector(`.fc-daygrid-day[data-date="${card.dateKey}"]`)
    return day?.getBoundingClientRect() ?? null
  }
  const place = useCardPlace(container, SIZE, findDay, TOAST_ROOM)
  useFieldFocus(field)

  async function submit() {
    // The field is merely read-only during the write and still hears Enter, so a second submit has
    // to be stopped here.
    if (!time || isBusy) return
    setBusy(true)
    await dropTimeCard.submit(card, time)
    // After a failed write the card stays open, and has to be usable again.
    setBusy(false)
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key } = event
    // Enter counts in the field only. On the button it is left to the browser, which makes a click
    // of it.
    const run =
      (key === 'Escape' && dropTimeCard.close) ||
      (key === 'Enter' && event.target === field.current && submit)
    if (!run) return
    event.preventDefault()
    event.stopPropagation()
    void run()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the field inside
    <div
      className={cn(FLOATING_CLASS, 'zelkora-menu-in absolute z-30 flex flex-col gap-2 p-2')}
      style={{ width: SIZE.width, ...place }}
      onKeyDown={onKeyDown}
      onBlur={event => {
        // A field that is disabled while the time is written loses the focus too.
        if (!isBusy && isFocusLeaving(event)) dropTimeCard.close()
      }}
      onMouseDown={event => {
        // A press on the rest of the card would take the focus from the field. The button's click
        // still comes through.
        if (event.target !== field.current) event.preventDefault()
      }}
    >
      <p className="flex items-center gap-1.5 text-chrome-xs text-muted">
        <Clock aria-hidden size={ICON_SM} />
        <CutText className="min-w-0 truncate">{card.dateLabel}</CutText>
      </p>
      <div className="flex items-center gap-2">
        <Input
          ref={field}
          type="time"
          step={900}
          variant="subtle"
          inputSize="sm"
          className="min-w-0 flex-1"
          aria-label={t('calendarDropTime.ariaLabel')}
          value={time}
          readOnly={isBusy}
          onChange={event => setTime(event.target.value)}
        />
        <Button
          variant="primary"
          size="sm"
          className="px-2.5"
          disabled={!time || isBusy}
          onClick={submit}
        >
          {t('calendarDropTime.apply')}
        </Button>
      </div>
    </div>
  )
}
