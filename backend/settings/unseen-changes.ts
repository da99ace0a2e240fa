import { normalizePrioritySettings } from '../../shared/board/priorities'
import type { SettingsPatch } from '../../shared/channels/settings'
import { isSameValue } from '../../shared/lists/same-value'
import { mergeChanges } from '../../shared/merging/merge-changes'
import { type AppSettings, PageSettingsSchema } from '../../shared/settings/record'

// A page sends whole blocks of settings. `began`: what it changed them from. What others have
// written into them since then stays.
export function withUnseenSettings(
  stored: AppSettings,
  patch: SettingsPatch,
  began: SettingsPatch,
): SettingsPatch {
  const known = { ...stored, priorities: normalizePrioritySettings(stored.priorities) }
  const merged: Record<string, unknown> = { ...patch }
  for (const [key, before] of Object.entries(began)) {
    const field = key as keyof SettingsPatch
    const mine = patch[field]
    if (mine === undefined) continue
    merged[field] = isPartial(field)
      ? changedFields(before as object, mine as object)
      : mergeSetting(field, { began: before, mine, stored: known[field] })
  }
  // Each field is as its schema wants it.
  return merged as SettingsPatch
}

const partial = ['llm', 'backup', 'capture'] as const

// Blocks of which pages know a part: the rest is added when they are saved.
function isPartial(field: keyof SettingsPatch): boolean {
  return partial.some(each => each === field)
}

function changedFields(before: object, mine: object): object {
  const former = new Map(Object.entries(before))
  return Object.fromEntries(
    Object.entries(mine).filter(([name, value]) => !isSameValue(value, former.get(name))),
  )
}

function mergeSetting(
  field: keyof SettingsPatch,
  sides: { began: unknown; mine: unknown; stored: unknown },
): unknown {
  const merged = mergeChanges(sides)
  // One has moved the end of the working hours before the beginning that the other one chose.
  return PageSettingsSchema.shape[field].safeParse(merged).success ? merged : sides.mine
}
