import type { ComponentType } from 'react'

// What the root of the main window mounts. A new area adds itself here, directly from its
// index or by `lazy`, and never touches the root. Its components take no properties: they
// read `useShell()` and the stores. An area that isn't here shows nothing, and no hotkey
// leads to it. Rail and top bar lead to what was registered with `registerArea` before the
// first frame: for an area that is loaded by `lazy`, do it here.
export interface Areas {
  Sidebar?: ComponentType
  // The two main views. They stay mounted while the editor covers them.
  Board?: ComponentType
  Calendar?: ComponentType
  ItemPanel?: ComponentType
  TabStrip?: ComponentType
  Editor?: ComponentType
  // The ways to make something, where there is nothing yet.
  EditorHome?: ComponentType
  Chat?: ComponentType
  QuickSearch?: ComponentType
  // Makes a project or edits one, as the root's store says.
  ProjectDialogs?: ComponentType
  // Covers everything while the store is locked.
  UnlockScreen?: ComponentType
  settings?: {
    Dialog: ComponentType
    // On the tab that a link names; without one, on the tab last shown.
    openFromOutside(tab?: string): void
  }
  // Dialogs and other parts without a place in the layout. Of two that are equally deep,
  // the later one stands above.
  overlays?: readonly ComponentType[]
  // What hotkeys do in an area's name.
  printPage?(): void
  toggleOutline?(): void
  createFromFile?(): void
  // What an area wants to hear of the backend as long as the window is open. Each answers
  // how to stop listening.
  listeners?: readonly (() => () => void)[]
}

export const areas: Areas = {}
