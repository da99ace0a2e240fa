import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import type { ExportOutcome } from '../../shared/channels/export'
import type { MessageKey } from '../../shared/messages'
import type { Hotkey } from './hotkeys/hotkey'
import type { HotkeyGroup } from './hotkeys/hotkey-groups'
import { hotkeysOf, type PaletteEntry } from './palette-entry'

// The window is put together from areas, a folder each. An area joins by its `area.ts`, which
// registers here once, before the first frame, and by a line in `app/areas.ts`. What isn't
// registered has no button, no keys and no row in a menu.
export interface Area {
  id: AreaId
  // Fills the work area ("board", "calendar", "workspace"), or the place that the window keeps for
  // this area beside or over it. Heavy ones by `lazy`.
  view?: ComponentType
  // The row above the work area.
  strip?: ComponentType
  // Leads to the area from the window's left edge.
  rail?: RailEntry
  // The area's button in the top bar.
  topbarButton?: ComponentType
  // The area's button beside the menu of an open page.
  pageButton?: ComponentType<{ itemId: string }>
  // The area's row in that menu, where there is no room for the button.
  pageMenuRow?: { title: MessageKey; run(itemId: string): void }
  // What it has to say about an open page, above the editor.
  pageBanner?: ComponentType<{ itemId: string }>
  // Dialogs and other parts without a place in the layout, always mounted. They load early: what
  // is heavy in them comes by `lazy`.
  overlays?: readonly ComponentType[]
  // Ends whatever they show: one that failed has no button left that would.
  closeOverlays?(): void
  // The area's own group in the list of keys: those that it binds itself, inside its view.
  keyGroup?: HotkeyGroup['id']
  // The keys of the whole window. The first that matches acts, in the order of registration.
  hotkeys?: readonly Hotkey[]
  // The tabs that the settings have: what leads to another one stays hidden.
  settingsTabs?: readonly string[]
  // What the user can have done by its name or its key.
  palette?: readonly PaletteEntry[]
  // The same for what comes and goes while the window is open, as the assistant's modes do.
  changingPalette?(): readonly PaletteEntry[]
  // What other areas may ask of it.
  commands?: Partial<Commands>
  // Begins to listen, to the backend or the window. Answers how to stop.
  listen?(): () => void
  // What it reads when the store opens, and again when something in it changed.
  readings?: readonly Reading[]
  // Loads what is too heavy for the start but opened in most sessions. It is called when the
  // window has nothing else to do.
  loadAhead?(): Promise<unknown>
  // What it reads once, when the store is open. Nothing waits for it.
  whenOpen?(): void
  // What must still arrive in a page before it is saved for the last time. When it rejects, the
  // window stays open.
  beforeExit?(): Promise<void>
  // Whether it holds changes that aren't stored. Where the store was locked meanwhile, the window keeps
  // them until it is open again.
  hasUnsaved?(): boolean
}

// The names of their folders.
export type AreaId =
  | 'chrome'
  | 'projects'
  | 'items'
  | 'dnd'
  | 'sidebar'
  | 'workspace'
  | 'page-editor'
  | 'text-editor'
  | 'diagrams'
  | 'board'
  | 'calendar'
  | 'notifications'
  | 'item-panel'
  | 'side-panel'
  | 'search'
  | 'versions'
  | 'assistant'
  | 'settings'
  | 'sync'
  | 'transfer'
  | 'export'
  | 'capture'
  | 'connections'
  | 'protection'

export interface RailEntry {
  label: MessageKey
  tip: MessageKey
  icon: LucideIcon
  // Absent: the button opens something, it is no surface.
  useIsActive?(): boolean | undefined
  open(): void
}

export interface Reading {
  // Long answers come after all short ones: with these the window has its first view.
  isLong?: boolean
  // `isOvertaken` is true once a later reading has begun: what is read then shows instead.
  read(isOvertaken: () => boolean): Promise<void>
}

export interface Commands {
  // Opens the wizard that takes over notes of other programs.
  importNotes(): void
  // Makes a page of a file that the user chooses; without a place, where he is.
  createFromFile(place?: { projectId: string; folderId: string | null }): void
  // Looks into an attached text file, beside what was pressed.
  findInFile(fileId: string, fileName: string, anchor: DOMRect): void
  // Asks for the form of a copy, and writes it.
  exportPage(itemId: string): void
  printPage(itemId: string): void
  // Opens the quick search with these words.
  search(query: string): void
  // Everything as a site to read offline. Null: the user cancelled.
  exportSite(): Promise<ExportOutcome | null>
}

const registered = new Map<AreaId, Area>()

export function registerArea(area: Area): void {
  const { hotkeys = [], palette = [] } = area
  registered.set(area.id, { ...area, hotkeys: [...hotkeys, ...hotkeysOf(palette)] })
}

export function areaOf(id: AreaId): Area | undefined {
  return registered.get(id)
}

// In the order of registration.
export function allAreas(): readonly Area[] {
  return [...registered.values()]
}

export function hasSettingsTab(tab: string): boolean {
  return areaOf('settings')?.settingsTabs?.includes(tab) ?? false
}

export function commandOf<Name extends keyof Commands>(name: Name): Commands[Name] | undefined {
  return allAreas().find(area => area.commands?.[name])?.commands?.[name]
}
