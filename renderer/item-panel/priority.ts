import { getPriorityLevel } from '../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../shared/board/priority-labels'
import type { Translate } from '../../shared/translate'

// Of a level that is gone nothing is left to be shown: its id says nothing to the user.
export function localizedPriorityLabel(settings: unknown, id: string, t: Translate): string {
  const level = getPriorityLevel(settings, id)
  return level ? localizedPriorityLevelLabel(level, t) : t('priorityControl.label')
}
