import { PANEL_WIDTH } from '../../ui'

// What the main window shows, as rules without a store: its panels and their widths.

// Below it the sidebar folds by itself.
export const SIDEBAR_AUTO_RAIL_BELOW_PX = 1100

export type WindowWidthClass = 'unknown' | 'narrow' | 'wide'

export function windowWidthClass(px: number): WindowWidthClass {
  if (px <= 0) return 'unknown'
  return px < SIDEBAR_AUTO_RAIL_BELOW_PX ? 'narrow' : 'wide'
}

export interface SidebarState {
  sidebarOpen: boolean
  // Closed because the window became narrow, not by the user.
  sidebarAutoCollapsed: boolean
  sidebarAutoWidthClass: WindowWidthClass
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

// What the user wants, to be found again on a wider screen.
export function persistedSidebarOpen(
  state: Pick<SidebarState, 'sidebarOpen' | 'sidebarAutoCollapsed'>,
): boolean {
  return state.sidebarAutoCollapsed || state.sidebarOpen
}

export interface PersistedLayout {
  sidebarOpen: boolean
  sidebarWidth: number
  chatWidth: number
  itemPanelWidth: number
  taskPropertiesRailOpen: boolean
}

export const LAYOUT_VERSION = 1

export function migrateLayout(stored: unknown, version: number): Partial<PersistedLayout> {
  const layout: Partial<PersistedLayout> =
    typeof stored === 'object' && stored !== null ? { ...stored } : {}
  // 360 was the default once; any other width was chosen.
  if (version < 1 && layout.itemPanelWidth === 360) {
    layout.itemPanelWidth = PANEL_WIDTH.item.default
  }
  return layout
}

// The way through the connections view after `id` was focused: back to it where the way
// led over it already.
export function pushConnectionsFocus(path: readonly string[], id: string): string[] {
  const place = path.indexOf(id)
  return place < 0 ? [...path, id] : path.slice(0, place + 1)
}

// Pages by their id, where the item isn't loaded. "m_" are old meeting notes.
export function isPageIdPrefix(id: string): boolean {
  return /^[ntm]_/.test(id)
}
