import type { Translate } from '../../shared/translate'
import { SETTINGS_CONTROLS, type SettingsControlDef } from './control-table'
import type { SettingsTabDef } from './tab-table'

// A tab that was found, or a control inside one.
export interface SettingsMatch {
  key: string
  tab: SettingsTabDef
  control?: SettingsControlDef
}

// Tabs in their order, each followed by its controls. Keywords count in both languages, labels
// in the one that is shown.
export function findSettingsMatches(
  query: string,
  t: Translate,
  tabs: readonly SettingsTabDef[],
): SettingsMatch[] {
  const wanted = query.trim().toLowerCase()
  if (wanted === '') return []
  const names = (label: string, keywords: readonly string[]) =>
    [label.toLowerCase(), ...keywords].some(name => name.includes(wanted))
  return tabs.flatMap(tab => {
    const controls = SETTINGS_CONTROLS.filter(
      control => control.tab === tab.id && names(t(control.labelKey), control.keywords),
    ).map(control => ({ key: control.id, tab, control }))
    return names(t(`settingsTab.${tab.id}`), tab.keywords)
      ? [{ key: tab.id, tab }, ...controls]
      : controls
  })
}

export function settingsMatchLabel({ tab, control }: SettingsMatch, t: Translate): string {
  const tabLabel = t(`settingsTab.${tab.id}`)
  return control ? `${tabLabel} → ${t(control.labelKey)}` : tabLabel
}
