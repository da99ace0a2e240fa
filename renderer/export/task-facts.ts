/*
 * Turns the board status, dates and repetition of a task into short texts for the export. The
 * labels are meant for people, while `taskFields` gathers values for the head of a Markdown file.
 * Both take their dates from `datesOf`, whose sortable form is "2026-03-05" or "2026-03-05 14:00";
 * `shown` turns that into the form people read.
 */
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import { ARCHIVED_STATUS, type KanbanColumn } from '../../shared/board/columns'
import { effectiveKanbanForProject } from '../../shared/projects/spaces'
import type { ItemSummary, Project, ProjectFolder } from '../../shared/records'
import { isPage } from '../../shared/records'
import { localDateString, localTimeString, safeParseISO } from '../../shared/schedule/days'
import { isTimed } from '../../shared/schedule/due-state'
import { recurrenceOf } from '../../shared/schedule/occurrence-schedule'
import { formatRecurrenceLabel } from '../../shared/schedule/recurrence-labels'
import { type AppSettings, DEFAULT_LOCALE } from '../../shared/settings/record'
import { localizedPriorityLabel } from '../item-panel'
import { readCachedLocale, translateCached as t } from '../ui'

// What the board and the calendar say of a task, for whoever reads it elsewhere.

export interface Boards {
  boards: Pick<AppSettings, 'kanbanBySpace' | 'priorities'>
  spaces: readonly ProjectFolder[]
}

export function isCard(item: ItemSummary): boolean {
  return item.on_board && isPage(item)
}

export function columnsOf(project: Project, { boards, spaces }: Boards): readonly KanbanColumn[] {
  return effectiveKanbanForProject(boards, project, spaces).columns
}

export function columnLabel(
  status: string | null | undefined,
  columns: readonly KanbanColumn[],
): string {
  // Asked before the columns are searched, so an archived task gets its own word.
  if (status === ARCHIVED_STATUS) return t('siteExport.boardArchive')
  const column = columns.find(({ id }) => id === status)
  // A status without a column, or with a blank label, is shown as it is stored; none at all gives
  // an empty text.
  return (column && kanbanColumnLabel(column, t).trim()) || (status ?? '')
}

// "05.03.2026, 14:00–15:00". Empty: it has no date.
export function dateLabel(item: ItemSummary): string {
  const [start, end] = datesOf(item)
  if (!start) return ''
  if (!end) return shown(start)
  // "2026-03-05 15:00" splits into day and time. If the start has the same day, only "15:00" is
  // added; otherwise both dates are written out. Dates without a time never share a day here,
  // since `datesOf` drops such an end.
  const [day, endTime] = end.split(' ')
  return day && start.startsWith(day)
    ? `${shown(start)}–${endTime}`
    : `${shown(start)} – ${shown(end)}`
}

// "Еженедельно: пн, чт". Empty: it takes place once.
export function repeatLabel(item: ItemSummary): string {
  const rule = recurrenceOf(item)
  return rule ? formatRecurrenceLabel(rule, readCachedLocale() ?? DEFAULT_LOCALE) : ''
}

// For the head of a Markdown file, where other programs read it.
export interface TaskFields {
  status?: string
  priority?: string
  due?: string
  due_end?: string
  repeat?: string
}

export function taskFields(item: ItemSummary, project: Project, place: Boards): TaskFields {
  const [due, due_end] = datesOf(item)
  // A repetition is given only along with a date.
  const repeat = due && repeatLabel(item)
  // What does not apply is left out rather than set to an empty value. Status and priority come
  // only for cards, but dates also for items off the board.
  return {
    ...(isCard(item) && {
      status: columnLabel(item.status, columnsOf(project, place)),
      priority: localizedPriorityLabel(place.boards.priorities, item.priority, t),
    }),
    ...(due && { due }),
    ...(due_end && { due_end }),
    ...(repeat && { repeat }),
  }
}

// "2026-03-05", or "2026-03-05 14:00" where the user is.
function datesOf(item: ItemSummary): string[] {
  if (!isTimed(item)) {
    const { due_date, due_end_date } = item
    if (!due_date) return []
    // Dates in this form sort as text, so `>` is enough. An end on the same day or before the
    // start is dropped.
    return due_end_date && due_end_date > due_date ? [due_date, due_end_date] : [due_date]
  }
  return [item.scheduled_at, item.scheduled_end_at].flatMap(text => {
    const moment = safeParseISO(text)
    return moment ? [`${localDateString(moment)} ${localTimeString(moment)}`] : []
  })
}

function shown(date: string): string {
  // "2026-03-05 14:00" becomes day and time, the day is turned round to "05.03.2026", and the
  // result is "05.03.2026, 14:00".
  const [day = '', time] = date.split(' ')
  const reversed = day.slice(0, 10).split('-').reverse().join('.')
  return time ? `${reversed}, ${time}` : reversed
}
