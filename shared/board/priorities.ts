/*
 * Turns whatever is stored as priority settings into a usable list of levels. The readers here
 * take unknown input and pass it through `normalizePrioritySettings` first, so they work on a list
 * with unique ids and at least one level. Saving goes one step further and fills in empty labels.
 */
import { z } from 'zod'
import { normalizeProjectColor } from '../projects/colors'
import { normalizeIconName } from '../projects/icon-catalog'
import { newTimedId } from '../settings/timed-id'
import { BOARD_LIST_MAX, listOf, textOf } from './columns'

const PriorityLevelSchema = z.object({
  id: z.string().min(1),
  label: z.string().min(1).max(40),
  color: z.string(),
  icon: z.string().optional(),
  // Highlighted on cards.
  emphasis: z.boolean().optional(),
})
export type PriorityLevel = z.infer<typeof PriorityLevelSchema>

// In the user's order, lowest first.
export const PrioritySettingsSchema = z.object({
  levels: z.array(PriorityLevelSchema).min(1).max(BOARD_LIST_MAX),
})
export type PrioritySettings = z.infer<typeof PrioritySettingsSchema>

/**
 * `localizedPriorityLevelLabel` compares stored labels with these. If one changes here, levels
 * saved with the old text count as renamed and are no longer translated.
 */
export const DEFAULT_PRIORITY_LEVELS: PriorityLevel[] = [
  { id: 'low', label: 'Низкий', color: '#64748b', icon: 'SignalLow' },
  { id: 'medium', label: 'Средний', color: '#3b82f6', icon: 'SignalMedium' },
  { id: 'high', label: 'Высокий', color: '#f59e0b', icon: 'Flag', emphasis: true },
]
export const DEFAULT_PRIORITY_SETTINGS: PrioritySettings = { levels: DEFAULT_PRIORITY_LEVELS }
const DEFAULT_PRIORITY_ID = 'medium'

/**
 * An empty label passes through, though the schema wants one character;
 * `sanitizePrioritySettingsForSave` fills it.
 */
export function normalizePrioritySettings(raw: unknown): PrioritySettings {
  const levels: PriorityLevel[] = []
  const ids = new Set<string>()
  for (const level of listOf(raw, 'levels')) {
    const id = textOf(level.id)
    // The first level with an id wins, and later ones are dropped whole.
    if (id === '' || ids.has(id)) continue
    ids.add(id)
    const icon = normalizeIconName(level.icon)
    levels.push({
      id,
      label: textOf(level.label),
      color: normalizeProjectColor(level.color),
      ...(icon && { icon }),
      emphasis: Boolean(level.emphasis),
    })
  }
  // This is the shared default object and no copy, so callers must not change it.
  return levels.length > 0 ? { levels } : DEFAULT_PRIORITY_SETTINGS
}

export function sanitizePrioritySettingsForSave(raw: unknown): PrioritySettings {
  // The number is the place after cleaning: an unnamed second level becomes "Приоритет 2", and
  // dropped duplicates don't count.
  return {
    levels: normalizePrioritySettings(raw).levels.map((level, index) =>
      level.label === '' ? { ...level, label: `Приоритет ${index + 1}` } : level,
    ),
  }
}

export function hasEmptyPriorityLabels(priorities: PrioritySettings | null | undefined): boolean {
  return priorities?.levels.some(level => level.label.trim() === '') ?? false
}

export function getPriorityLevel(settings: unknown, priorityId: string): PriorityLevel | undefined {
  return normalizePrioritySettings(settings).levels.find(level => level.id === priorityId)
}

// The middle of the list where the user has no "medium".
export function getDefaultPriorityId(settings: unknown): string {
  // Never empty after cleaning, so the middle index exists: 1 of 2 levels, 1 of 3, 2 of 4.
  const { levels } = normalizePrioritySettings(settings)
  const level =
    levels.find(each => each.id === DEFAULT_PRIORITY_ID) ??
    levels[Math.floor(levels.length / 2)] ??
    levels[0]
  return level?.id ?? DEFAULT_PRIORITY_ID
}

export function createPriorityLevelId(): string {
  return newTimedId('pri_')
}
