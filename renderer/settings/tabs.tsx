import { type ComponentType, lazy } from 'react'
import type { AppSettings } from '../../shared/settings/record'
import type { SettingsChange } from './draft'
import type { SettingsTab } from './tab-table'

// What every tab is given. One that writes through channels of its own takes none of it.
export interface TabProps {
  // The settings as the user sees them, with all that he changed since the dialog opened.
  settings: AppSettings
  // Puts top-level fields in place of the old ones; they are stored by themselves soon after.
  // A change that starts from the old value goes by the function: it gets the newest.
  change(change: SettingsChange): void
  // Stores and closes the dialog, for what opens something else. False: it had to stay.
  leave(): Promise<boolean>
}

// A tab joins by its line here. The dialog shows those that have one.
export const TAB_VIEWS: Partial<Record<SettingsTab, ComponentType<TabProps>>> = {
  appearance: lazy(async () => ({
    default: (await import('./appearance/appearance-tab')).AppearanceTab,
  })),
  editor: lazy(async () => ({ default: (await import('./editor/editor-tab')).EditorTab })),
  spaces: lazy(async () => ({ default: (await import('./spaces/spaces-tab')).SpacesTab })),
  calendar: lazy(async () => ({ default: (await import('./calendar/calendar-tab')).CalendarTab })),
  kanban: lazy(async () => ({ default: (await import('./kanban/kanban-tab')).KanbanTab })),
  connection: lazy(async () => ({
    default: (await import('./connection/connection-tab')).ConnectionTab,
  })),
  prompt: lazy(async () => ({ default: (await import('./prompt/prompt-tab')).PromptTab })),
  capture: lazy(async () => ({
    default: (await import('./startup/startup-tab')).StartupTab,
  })),
  protection: lazy(async () => ({
    default: (await import('./protection/protection-tab')).ProtectionTab,
  })),
  sync: lazy(async () => ({ default: (await import('./sync/sync-tab')).SyncSettings })),
  mcp: lazy(async () => ({
    default: (await import('./access/external-access-tab')).ExternalAccessSettings,
  })),
  help: lazy(async () => ({ default: (await import('./help/help-tab')).HelpTab })),
  data: lazy(async () => ({ default: (await import('./data/data-tab')).DataTab })),
  trash: lazy(async () => ({ default: (await import('./trash/trash-tab')).TrashTab })),
}
