import type { EventContentArg } from '@fullcalendar/core'
import { getPriorityLevel, type PrioritySettings } from '../../../shared/board/priorities'
import type { CalendarEvent } from '../../../shared/items/lists'
import { localTimeString } from '../../../shared/schedule/days'
import { DOM_TIP_ATTR, DOM_TIP_DELAY_ATTR } from '../../ui'
import { isCompact } from '../model/event-overlap'
import { sourceOf } from '../model/grid-event'
import { priorityIconId, REPEAT_ICON_ID } from './event-icons'

// What an event shows. The grid draws it with its own library: as components of React, a month of
// a thousand events takes several times as long.

export const CALENDAR_EVENT_ID_ATTR = 'data-zelkora-event-id'
// The name of an event that has no room for it shows late: the pointer passes many of them.
const HOVER_DELAY_MS = 800

type Draw = (tag: string, attributes: object | null, ...children: unknown[]) => unknown

export function drawEventWith(
  priorities: PrioritySettings,
  isDone: (event: CalendarEvent) => boolean,
) {
  const iconIds = new Map(
    priorities.levels.flatMap(({ id, emphasis, icon }) =>
      emphasis && icon ? [[id, priorityIconId(id)]] : [],
    ),
  )
  return (shown: ShownPart, draw: Draw) => {
    const { event } = shown
    const { id, title, allDay, start, end } = event
    const source = sourceOf(event)
    const { priority, recurrence, project_color } = source
    const compact = !allDay && isCompact(start, end, shown)
    const size = compact ? 9 : 10
    const icon = (iconId: string, className: string) =>
      draw(
        'svg',
        { class: className, width: size, height: size, 'aria-hidden': true },
        draw('use', { href: `#${iconId}`, width: size, height: size }),
      )
    const iconId = iconIds.get(priority)
    const color = iconId && getPriorityLevel(priorities, priority)?.color
    const badge =
      iconId &&
      draw(
        'span',
        { class: 'cal-event-badge', style: { '--own': color } },
        icon(iconId, 'cal-event-icon'),
      )
    const time = !allDay && draw('b', null, timeOf(shown))
    const repeat = recurrence && icon(REPEAT_ICON_ID, 'cal-event-icon cal-event-repeats')
    const name = (...content: unknown[]) =>
      draw('span', { class: 'zelkora-cal-event-title' }, ...content)
    return draw(
      'div',
      {
        class: isDone(source) ? 'cal-event cal-event-done' : 'cal-event',
        style: project_color ? { '--own': project_color } : null,
        [CALENDAR_EVENT_ID_ATTR]: id,
        ...(compact && { [DOM_TIP_ATTR]: title, [DOM_TIP_DELAY_ATTR]: HOVER_DELAY_MS }),
      },
      draw(
        'div',
        { class: `fc-event-main-frame zelkora-cal-event-frame ${compact ? COMPACT : COMFORTABLE}` },
        ...(compact
          ? [badge, repeat, name(time, ' ', title)]
          : [badge, draw('span', { class: 'cal-event-text' }, time, repeat, name(title))]),
      ),
    )
  }
}

type ShownPart = Pick<EventContentArg, 'event' | 'isStart' | 'isEnd'>

// On the next day or in the next row one reads when it ends. By its start it would seem to begin there.
function timeOf({ event: { start, end }, isStart, isEnd }: ShownPart): string | null {
  if (isStart) return start && localTimeString(start)
  return isEnd && end ? `–${localTimeString(end)}` : null
}

const COMPACT = 'zelkora-cal-event-frame--compact'
const COMFORTABLE = 'zelkora-cal-event-frame--comfortable'

// The whole box of an event stands for it, not only its text.
export function resolveCalendarEventIdAtTarget(target: EventTarget | null): string | null {
  if (!(target instanceof Element)) return null
  const marked =
    target.closest(`[${CALENDAR_EVENT_ID_ATTR}]`) ??
    target.closest('.fc-event')?.querySelector(`[${CALENDAR_EVENT_ID_ATTR}]`)
  return marked?.getAttribute(CALENDAR_EVENT_ID_ATTR) || null
}
