/*
 * Decides which settings tab opens and remembers the last one. The stored name is returned
 * unchecked and may be outdated, so it has to go through the resolver, which accepts only tabs
 * that have a view.
 */
import { places } from '../shell'
import { SETTINGS_TABS, type SettingsTab, type SettingsTabDef } from './tab-table'
import { TAB_VIEWS } from './tabs'

// Tabs that have moved into others. Links and the remembered tab may still name them.
const MOVED_TABS = new Map<string, SettingsTab>([
  ['modules', 'appearance'],
  ['sidebar', 'appearance'],
  ['priorities', 'kanban'],
  ['labels', 'kanban'],
  ['conflicts', 'sync'],
  ['import', 'data'],
])

export function shownTabs(): SettingsTabDef[] {
  return SETTINGS_TABS.filter(tab => TAB_VIEWS[tab.id])
}

/**
 * 'labels' becomes 'kanban'. Null, an unknown name or a tab without a view ends at 'appearance'.
 */
export function resolveSettingsTab(requested: string | null): SettingsTab {
  const id = MOVED_TABS.get(requested ?? '') ?? requested
  return shownTabs().find(tab => tab.id === id)?.id ?? 'appearance'
}

const LAST_TAB_KEY = 'zelkora.settings.lastTab'

export function readLastSettingsTab(): string | null {
  return places.getItem(LAST_TAB_KEY)
}

export function writeLastSettingsTab(tab: SettingsTab): void {
  places.setItem(LAST_TAB_KEY, tab)
}
