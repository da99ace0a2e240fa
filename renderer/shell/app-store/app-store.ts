/*
 * Joins the slices into the one store of the main window and keeps its layout over restarts. Each
 * slice gets the same set and get, so an action can read and change fields of another area. After
 * a change, persist writes the part that persistedLayout picks out; the other fields begin with
 * their slice's first values at each start.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { onPlacesRead } from '../places'
import { persistedLayout } from './layout'
import { type AssistantSlice, assistantSlice } from './slices/assistant'
import { type BoardSlice, boardSlice } from './slices/board'
import { type CalendarSlice, calendarSlice } from './slices/calendar'
import { type ConnectionsSlice, connectionsSlice } from './slices/connections'
import { type EditorSlice, editorSlice } from './slices/editor'
import { type ItemPanelSlice, itemPanelSlice } from './slices/item-panel'
import { type ProjectsSlice, projectsSlice } from './slices/projects'
import { type SearchSlice, searchSlice } from './slices/search'
import { type SettingsSlice, settingsSlice } from './slices/settings'
import { type SidebarSlice, sidebarSlice } from './slices/sidebar'
import { type SyncSlice, syncSlice } from './slices/sync'
import { type TransferSlice, transferSlice } from './slices/transfer'
import { type WindowSlice, windowSlice } from './slices/window'

// What the main window shows: which project, view, panels and dialogs, and copies of the
// settings that many screens read. Each area has a slice of its own.
export interface AppState
  extends AssistantSlice,
    BoardSlice,
    CalendarSlice,
    ConnectionsSlice,
    EditorSlice,
    ItemPanelSlice,
    ProjectsSlice,
    SearchSlice,
    SettingsSlice,
    SidebarSlice,
    SyncSlice,
    TransferSlice,
    WindowSlice {}

/**
 * The slices are spread into one flat object, so their field names must differ: of two equal names
 * the later would win.
 */
export const useAppStore = create<AppState>()(
  persist(
    (set, get) => ({
      ...assistantSlice(set, get),
      ...boardSlice(set, get),
      ...calendarSlice(set, get),
      ...connectionsSlice(set, get),
      ...editorSlice(set, get),
      ...itemPanelSlice(set, get),
      ...projectsSlice(set, get),
      ...searchSlice(set, get),
      ...settingsSlice(set, get),
      ...sidebarSlice(set, get),
      ...syncSlice(set, get),
      ...transferSlice(set, get),
      ...windowSlice(set, get),
    }),
    persistedLayout,
  ),
)
// Persist reads its storage once at creation. This reads it again when the places have been read,
// and the merge lays the stored layout over the current state.
onPlacesRead(() => void useAppStore.persist.rehydrate())
