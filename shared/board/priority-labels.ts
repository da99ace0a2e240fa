import type { Translate } from '../translate'
import { DEFAULT_PRIORITY_LEVELS, type PriorityLevel } from './priorities'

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
