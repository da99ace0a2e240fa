import type { Item } from '../../shared/records'

// The editor workspace stands above these stores: it imports them, never the other way
// round. What they need of it, it hands over here when it loads. A page without a
// workspace keeps the answers below: no tabs, nothing expanded, nothing to record.

export interface OpenItemOptions {
  // Shown once the page is open: an anchor inside it, or a text found in it.
  revealAnchor?: string
  revealQuery?: string
  fullscreen?: boolean
  // In the other pane of a split.
  beside?: boolean
  // Gives way when a navigation from outside has claimed the start meanwhile.
  yieldToExternalNav?: boolean
}

export interface WorkspaceLink {
  openTabIds(): readonly string[]
  isExpanded(): boolean
  endExpansion(): void
  // Puts the editor behind the board or the calendar.
  park(): void
  captureLocation(): void
  // False: the item has no editor, the side panel shows it.
  openItem(id: string, item: Item | undefined, options: OpenItemOptions): boolean
  flushEditorHistories(): void
}

let link: WorkspaceLink = {
  openTabIds: () => [],
  isExpanded: () => false,
  endExpansion: () => {},
  park: () => {},
  captureLocation: () => {},
  openItem: () => false,
  flushEditorHistories: () => {},
}

export function connectWorkspace(workspace: WorkspaceLink): void {
  link = workspace
}

export function workspace(): WorkspaceLink {
  return link
}

// Brings the board or the calendar to the front.
export function parkWorkspaces(): void {
  link.park()
}
