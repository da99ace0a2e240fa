import { createJSONStorage } from 'zustand/middleware'
import { isOwnWindow, PANEL_WIDTH } from '../../ui'
import { places } from '../places'
import type { AppState } from './app-store'
import { persistedSidebarOpen } from './slices/sidebar'

// The part of the app store that is kept over restarts.
type PersistedLayout = Pick<
  AppState,
  'sidebarOpen' | 'sidebarWidth' | 'chatWidth' | 'itemPanelWidth' | 'taskPropertiesRailOpen'
>

export const persistedLayout = {
  // A tab of another browser has another size, and so have the panels in it.
  name: isOwnWindow() ? 'zelkora-layout' : 'zelkora-layout:browser',
  version: 1,
  storage: createJSONStorage<PersistedLayout>(() => places),
  partialize: (state: AppState): PersistedLayout => ({
    sidebarOpen: persistedSidebarOpen(state),
    sidebarWidth: state.sidebarWidth,
    chatWidth: state.chatWidth,
    itemPanelWidth: state.itemPanelWidth,
    taskPropertiesRailOpen: state.taskPropertiesRailOpen,
  }),
  // What the stored layout lacks keeps its initial value.
  migrate: (stored: unknown, version: number) => migrateLayout(stored, version) as PersistedLayout,
  merge(stored: unknown, state: AppState): AppState {
    const layout = stored as PersistedLayout | undefined
    const merged = { ...state, ...layout }
    if (!state.sidebarAutoCollapsed) return merged
    // The window was narrow before its store was open: the sidebar waits for a wider one.
    return { ...merged, sidebarOpen: false, sidebarAutoCollapsed: layout?.sidebarOpen ?? true }
  },
}

export function migrateLayout(stored: unknown, version: number): Partial<PersistedLayout> {
  const layout: Partial<PersistedLayout> =
    typeof stored === 'object' && stored !== null ? { ...stored } : {}
  // 360 was the default once; any other width was chosen.
  if (version < 1 && layout.itemPanelWidth === 360) {
    layout.itemPanelWidth = PANEL_WIDTH.item.default
  }
  return layout
}
