/*
 * Builds the title and message of the question asked before items are deleted, for one item, a
 * repeating event or several cards. The text for one item is the base, to which the calendar and
 * the board turn when their special case doesn't apply. Translation is passed in, so the same code
 * serves any language that has the messages.
 */
import type { TodayData } from '../../shared/items/lists'
import { TRASH_TTL_DAYS } from '../../shared/limits'
import type { Locale } from '../../shared/settings/record'
import { countNoun, type Translate } from '../../shared/translate'
import { findTreeRow } from '../projects'
import { clampTitle, type DeleteConfirmTarget, deleteTargetKind } from './trash'

export interface DeleteText {
  title: string
  message: string
}

export function deleteConfirmText(
  target: DeleteConfirmTarget | null | undefined,
  t: Translate,
): DeleteText {
  // The kind becomes a part of the message keys, so a new kind needs all three: title, fallback
  // title and message.
  const kind = deleteTargetKind(target)
  // A missing target and a title of spaces both end as an empty string, which selects the title
  // without a name.
  const title = clampTitle(target?.title.trim() ?? '')
  return {
    title: title
      ? t(`workspace.delete${kind}Title`, { title })
      : t(`workspace.delete${kind}TitleFallback`),
    message: t(`workspace.delete${kind}Message`, { days: TRASH_TTL_DAYS }),
  }
}

// A repeating event goes with all its days.
export function calendarDeleteConfirmText(
  target: DeleteConfirmTarget | null | undefined,
  { recurring }: { recurring: boolean },
  t: Translate,
): DeleteText {
  if (!recurring) return deleteConfirmText(target, t)
  const title = clampTitle(target?.title.trim() ?? '')
  return {
    title: title
      ? t('calendarDelete.seriesTitle', { title })
      : t('calendarDelete.seriesTitleFallback'),
    message: t('calendarDelete.seriesMessage', { days: TRASH_TTL_DAYS }),
  }
}

export function boardDeleteConfirmText(
  targets: readonly DeleteConfirmTarget[],
  locale: Locale,
  t: Translate,
): DeleteText {
  // A single card is asked about by its name; any other number is only counted.
  if (targets.length === 1) return deleteConfirmText(targets[0], t)
  // Russian needs three forms where English has two: 3 takes «задачи», 5 takes «задач».
  const forms = locale === 'en' ? 'task|tasks' : 'задачу|задачи|задач'
  const tasks = countNoun(locale, targets.length, forms)
  return {
    title: t('board.deleteTitle'),
    message: t('board.deleteMessage', { tasks, days: TRASH_TTL_DAYS }),
  }
}

// For items that only the sidebar knows. Nothing there stands on the board.
export function deleteConfirmTargetFromTree(
  todayData: Pick<TodayData, 'notesByProject' | 'diagramsByProject'> | null,
  id: string,
): DeleteConfirmTarget | null {
  // Without a row the result is null, which deleteConfirmText accepts.
  const row = findTreeRow(todayData, id)?.row
  return row ? { type: row.type, title: row.title, on_board: false } : null
}
