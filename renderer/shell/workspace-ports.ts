import type { Item, ItemBodyFormat, ItemType } from '../../shared/records'
import { useAppStore } from './app-store/app-store'

// What the other areas ask of the editor workspace: opening an item in a tab, saving
// tabs, closing them. Call it through `workspacePorts`, at the moment it is needed and
// never by a copy of the function:
//
//   await workspacePorts.openNoteEditor(item.id, { fullscreen: false })
//
// The answers below are those of a window without an editor: no tab is open, so nothing
// waits to be saved, and an opened item is shown by the side panel. The workspace puts
// its own functions in their place with `connectWorkspacePorts` when it loads.
//
// What needs no editor stands elsewhere: `flushPendingEditorSaves` and
// `flushedBeforeCreate` in renderer/stores, the tabs themselves in `useEditorStore`.

export interface OpenEditorOptions {
  // Covers the window.
  fullscreen?: boolean
  // In the other pane of a split.
  beside?: boolean
  // The tab is there already.
  skipPrepare?: boolean
  // Gives way when a navigation from outside has claimed the start meanwhile.
  yieldToExternalNav?: boolean
}

export interface OpenPageOptions extends OpenEditorOptions {
  // Shown in place of the stored body.
  bodyOverride?: string
}

// Enough to draw a tab before its item is loaded.
export interface EditorPlaceholder {
  id: string
  title: string
  type: ItemType
  bodyFormat?: ItemBodyFormat
}

export interface CreatedItemOptions {
  // The current project stays.
  silent?: boolean
  // Board and tree are narrowed to the item's project.
  switchScope?: boolean
}

export interface WorkspacePorts {
  // Resolves when the tab is open.
  openNoteEditor(itemId: string, options?: OpenPageOptions): Promise<unknown>
  openDiagramEditor(itemId: string, options?: OpenEditorOptions): Promise<unknown>
  // Shows the tab at once; its content follows. Without a placeholder: only that
  // something is being opened.
  prepareEditorOpen(placeholder?: EditorPlaceholder): void
  // Gives a new page or diagram its tab and makes its project the current one, in one
  // step, so that nothing is drawn in between.
  prepareCreatedItemEditor(item: Item, projectId: string, options?: CreatedItemOptions): void
  // Copies what stands in the live editors into their tabs. Throws when one can't be read.
  flushAllPanes(): void
  // True: the item has no tab, or all of it is stored.
  saveTab(itemId: string): Promise<boolean>
  // True: every tab is stored.
  flushAndSaveAll(): Promise<boolean>
  // Saves the tab first, and asks before anything unsaved is lost.
  requestCloseTab(itemId: string): Promise<void>
}

export const workspacePorts: WorkspacePorts = {
  openNoteEditor: showInSidePanel,
  openDiagramEditor: showInSidePanel,
  prepareEditorOpen() {},
  prepareCreatedItemEditor(item, projectId, { silent, switchScope } = {}) {
    if (item.type === 'task') return
    const { setActiveScope, setCurrentProjectId } = useAppStore.getState()
    if (switchScope) setActiveScope({ kind: 'project', projectId })
    else if (!silent) setCurrentProjectId(projectId)
  },
  flushAllPanes() {},
  saveTab: async () => true,
  flushAndSaveAll: async () => true,
  requestCloseTab: async () => {},
}

export function connectWorkspacePorts(ports: Partial<WorkspacePorts>): void {
  Object.assign(workspacePorts, ports)
}

async function showInSidePanel(itemId: string): Promise<void> {
  useAppStore.getState().setSelectedItemId(itemId)
}
