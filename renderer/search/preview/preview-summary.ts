/*
 * Puts together the short line of facts under a previewed title: project, status, schedule,
 * priority and checklist, in that order. Each part answers null when it has nothing worth saying,
 * and a single filter at the end drops those and blank texts, so the caller can join what is left
 * without gaps.
 */
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import { ARCHIVED_STATUS, type KanbanColumn } from '../../../shared/board/columns'
import {
  getDefaultPriorityId,
  getPriorityLevel,
  type PrioritySettings,
} from '../../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../../shared/board/priority-labels'
import type { Item } from '../../../shared/records'
import { resolveOccurrenceSchedule } from '../../../shared/schedule/occurrence-schedule'
import { formatScheduleRangeLabel } from '../../../shared/schedule/schedule-labels'
import type { Locale } from '../../../shared/settings/record'
import type { Translate } from '../../../shared/translate'
import { getChecklistProgress } from '../../item-panel'

export interface SummaryInput {
  item: Item
  // Null: it goes without saying, or isn't known.
  projectName: string | null
  // Null: those of another space.
  columns: readonly KanbanColumn[] | null
  priorities: PrioritySettings
  locale: Locale
  t: Translate
}

// How a task stands, in a few words each. Other items have none.
export function buildSearchPreviewSummary(input: SummaryInput): string[] {
  const { item, projectName, locale, t } = input
  // A task that is not on the board still gets a summary, only without a status.
  if (item.type !== 'task' && !item.on_board) return []
  return [
    projectName,
    statusLabel(input),
    formatScheduleRangeLabel(resolveOccurrenceSchedule(item).schedule, locale),
    priorityLabel(input),
    checklistLabel(item, t),
  ].filter(text => text !== null && text.trim() !== '') as string[]
}

function statusLabel({ item, columns, t }: SummaryInput): string | null {
  if (!item.on_board || !columns) return null
  // Tested before the columns are searched, as the archive has a label of its own.
  if (item.status === ARCHIVED_STATUS) return t('kanban.archived')
  // A status that matches none of the columns is left out, not shown as a raw id.
  const column = columns.find(({ id }) => id === item.status)
  return column ? kanbanColumnLabel(column, t) : null
}

function priorityLabel({ item, priorities, t }: SummaryInput): string | null {
  const level = getPriorityLevel(priorities, item.priority)
  if (!level || level.id === getDefaultPriorityId(priorities)) return null
  const label = localizedPriorityLevelLabel(level, t)
  // A blank label has to be caught here: once set into the phrase it would no longer be blank, and
  // the filter above would let it through.
  return label.trim() === '' ? null : t('search.previewPriority', { label })
}

function checklistLabel({ locked, checklist }: Item, t: Translate): string | null {
  const { done, total } = getChecklistProgress(checklist)
  // Without entries nothing is said, which avoids a "0 of 0".
  return locked || total === 0 ? null : t('search.previewChecklist', { done, total })
}
