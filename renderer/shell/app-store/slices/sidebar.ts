import { DEFAULT_RECENT_SETTINGS, type RecentSettings } from '../../../../shared/settings/record'
import { PANEL_WIDTH } from '../../../ui'
import { workspacePorts } from '../../workspace-ports'
import type { SettingsMirror, Slice } from '../slice'

// Below it the sidebar folds by itself.
const SIDEBAR_AUTO_RAIL_BELOW_PX = 1100

export type WindowWidthClass = 'unknown' | 'narrow' | 'wide'

export interface SidebarState {
  sidebarOpen: boolean
  // The sidebar was closed because the window became narrow, not by the user.
  sidebarAutoCollapsed: boolean
  sidebarAutoWidthClass: WindowWidthClass
}

export interface SidebarSlice extends SidebarState {
  sidebarWidth: number
  recentSettings: RecentSettings
  showArchivedProjects: boolean

  toggleSidebar(): void
  syncSidebarToWindowWidth(px: number): void
  setSidebarWidth(px: number): void
}

export const sidebarSlice: Slice<SidebarSlice> = (set, get) => ({
  sidebarOpen: true,
  sidebarAutoCollapsed: false,
  sidebarAutoWidthClass: 'unknown',
  sidebarWidth: PANEL_WIDTH.sidebar.default,
  recentSettings: DEFAULT_RECENT_SETTINGS,
  showArchivedProjects: true,

  // From here on the sidebar stands as the user left it, whatever the width.
  toggleSidebar: () =>
    set({ sidebarOpen: toggledPanel(get().sidebarOpen), sidebarAutoCollapsed: false }),
  syncSidebarToWindowWidth(px) {
    const patch = decideSidebarForWidth(get(), px)
    if (patch) set(patch)
  },
  setSidebarWidth: sidebarWidth => set({ sidebarWidth }),
})

export const sidebarMirror: SettingsMirror = {
  recent: recentSettings => ({ recentSettings }),
  sidebar: ({ showArchivedProjects }) => ({ showArchivedProjects }),
}

// While the editor is expanded it hides the side panels: the expansion ends, and exactly the
// panel that was asked for shows.
export function toggledPanel(isOpen: boolean): boolean {
  if (!workspacePorts.isExpanded()) return !isOpen
  workspacePorts.endExpansion()
  return true
}

// Acts only when the window crosses the line, never at each resize: what the user does
// to the sidebar in between stands.
export function decideSidebarForWidth(
  state: SidebarState,
  widthPx: number,
): Partial<SidebarState> | null {
  const widthClass = windowWidthClass(widthPx)
  if (widthClass === 'unknown' || widthClass === state.sidebarAutoWidthClass) return null
  const patch = { sidebarAutoWidthClass: widthClass }
  if (widthClass === 'narrow' && state.sidebarOpen) {
    return { ...patch, sidebarOpen: false, sidebarAutoCollapsed: true }
  }
  if (widthClass === 'wide' && state.sidebarAutoCollapsed) {
    return { ...patch, sidebarOpen: true, sidebarAutoCollapsed: false }
  }
  return patch
}

function windowWidthClass(px: number): WindowWidthClass {
  if (px <= 0) return 'unknown'
  return px < SIDEBAR_AUTO_RAIL_BELOW_PX ? 'narrow' : 'wide'
}

// What the user wants, to be found again on a wider screen.
export function persistedSidebarOpen(
  state: Pick<SidebarState, 'sidebarOpen' | 'sidebarAutoCollapsed'>,
): boolean {
  return state.sidebarAutoCollapsed || state.sidebarOpen
}
