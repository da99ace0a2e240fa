import {
  DEFAULT_PRIORITY_LEVELS,
  getPriorityLevel,
  type PriorityLevel,
} from '../../shared/board/priorities'
import type { Translate } from '../../shared/translate'

const DEFAULT_NAMES = {
  low: 'priority.low',
  medium: 'priority.medium',
  high: 'priority.high',
} as const

// A level that the user didn't rename is called as the interface speaks.
export function localizedPriorityLevelLabel({ id, label }: PriorityLevel, t: Translate): string {
  const usual = DEFAULT_PRIORITY_LEVELS.find(level => level.id === id)
  const key = DEFAULT_NAMES[id as keyof typeof DEFAULT_NAMES]
  return usual && key && label.trim() === usual.label ? t(key) : label
}

// Of a level that is gone nothing is left to be shown: its id says nothing to the user.
export function localizedPriorityLabel(settings: unknown, id: string, t: Translate): string {
  const level = getPriorityLevel(settings, id)
  return level ? localizedPriorityLevelLabel(level, t) : t('priorityControl.label')
}
