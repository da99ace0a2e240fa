import type { Item, ItemBodyFormat, ItemType } from '../../shared/records'

// What the areas below the editor workspace ask of it: opening an item in a tab, saving tabs,
// closing them. Call it through `workspacePorts`, at the moment it is needed and never by a
// copy of the function:
//
//   await workspacePorts.openNoteEditor(item.id, { fullscreen: false })
//
// The answers below are those of a window without an editor: no tab is open, so nothing waits
// to be saved. The workspace puts its own functions in their place with `connectWorkspacePorts`
// when it loads, and so does the board with the one that is its own.

export interface OpenEditorOptions {
  // Covers the window.
  fullscreen?: boolean
  // In the other pane of a split.
  beside?: boolean
  // Whoever opened it types on in it, wherever the focus is.
  takesKeyboard?: boolean
  // The tab is there already.
  skipPrepare?: boolean
  // Gives way when a navigation from outside has claimed the start meanwhile.
  yieldToExternalNav?: boolean
}

export interface OpenPageOptions extends OpenEditorOptions {
  // Shown in place of the stored body.
  bodyOverride?: string
}

export interface OpenItemOptions extends Omit<OpenEditorOptions, 'skipPrepare'> {
  // Shown once the page is open: an anchor inside it, or a text found in it.
  revealAnchor?: string
  revealQuery?: string
}

// Enough to draw a tab before its item is loaded.
export interface EditorPlaceholder {
  id: string
  title: string
  type: ItemType
  bodyFormat?: ItemBodyFormat
}

// A page that somebody has asked for. What is typed until it is there belongs to it.
export interface AwaitedPage {
  itemId: string
  // The user has turned to something else meanwhile.
  isLeft(): boolean
  // The page is there, or won't come any more.
  end(): void
}

export interface CreatedItemOptions {
  // The page gets a tab, and what is in front stays there.
  behind?: boolean | undefined
  // The current project stays.
  silent?: boolean
  // Board and tree are narrowed to the item's project.
  switchScope?: boolean
}

export interface WorkspacePorts {
  // What is open
  activeTabId(): string | null
  openTabIds(): readonly string[]
  // Covers the window, side panels included.
  isExpanded(): boolean
  endExpansion(): void
  // Puts the editor behind the board or the calendar.
  park(): void
  isParked(): boolean
  captureLocation(): void
  // While a dialog that was confirmed still saves. Answers how to write what was typed since, once
  // the dialog is gone.
  holdKeysOfDialog(): () => Promise<void>
  // The same for a menu, which is closed by then.
  holdKeysOfMenu(): () => Promise<void>
  // While a question stands there that may have come to somebody who types.
  holdKeysOfQuestion(): () => Promise<void>

  // Opening
  // For a page that is yet to be made. To be called at the user's gesture, before anything else is
  // waited for.
  awaitPage(itemId: string): AwaitedPage
  openItem(itemId: string, options: OpenItemOptions): void
  // Resolves when the tab is open.
  openNoteEditor(itemId: string, options?: OpenPageOptions): Promise<unknown>
  openDiagramEditor(itemId: string, options?: OpenEditorOptions): Promise<unknown>
  // Beside board or calendar.
  openAtSide(itemId: string, isFull: boolean): Promise<unknown>
  // Shows the tab at once; its content follows. Without a placeholder: only that
  // something is being opened.
  prepareEditorOpen(placeholder?: EditorPlaceholder): void
  // Gives a new page or diagram its tab and makes its project the current one, in one
  // step, so that nothing is drawn in between.
  prepareCreatedItemEditor(item: Item, projectId: string, options?: CreatedItemOptions): void
  // Closed untouched, the item goes again.
  markFreshDraft(itemId: string): void

  // Saving and closing
  // Copies what stands in the live editors into their tabs. Throws when one can't be read:
  // what was to happen then doesn't.
  flushAllPanes(): void
  flushEditorHistories(): void
  // True: the item has no tab, or all of it is stored.
  saveTab(itemId: string): Promise<boolean>
  // For what goes on from the stored text: no save comes between what `write` reads and what it stores.
  writeInTurn(itemId: string, write: () => Promise<void>): Promise<void>
  // True: every tab is stored.
  flushAndSaveAll(): Promise<boolean>
  // Writes the page at the side of board and calendar.
  flushItemPanelSave(): Promise<unknown>
  // An order of cards that waits carries their columns: it goes out before any other change.
  saveCardOrder(): Promise<unknown>
  // Of an item that is gone.
  closeTab(itemId: string): void
  // The tab closes at once and is stored behind that. Asks before anything unsaved is lost.
  requestCloseTab(itemId: string): Promise<void>

  // After a change elsewhere
  moveTabToProject(itemId: string, projectId: string): void
  // Closes all that shows something of a project that is gone.
  leaveProject(projectId: string): void
}

export const workspacePorts: WorkspacePorts = {
  activeTabId: () => null,
  openTabIds: () => [],
  isExpanded: () => false,
  endExpansion() {},
  park() {},
  isParked: () => false,
  captureLocation() {},
  holdKeysOfDialog: () => async () => {},
  holdKeysOfMenu: () => async () => {},
  holdKeysOfQuestion: () => async () => {},
  awaitPage: itemId => ({ itemId, isLeft: () => false, end() {} }),
  openItem() {},
  openNoteEditor: async () => {},
  openDiagramEditor: async () => {},
  openAtSide: async () => {},
  prepareEditorOpen() {},
  prepareCreatedItemEditor() {},
  markFreshDraft() {},
  flushAllPanes() {},
  flushEditorHistories() {},
  saveTab: async () => true,
  writeInTurn: (_itemId, write) => write(),
  flushAndSaveAll: async () => true,
  flushItemPanelSave: async () => {},
  saveCardOrder: async () => {},
  closeTab() {},
  requestCloseTab: async () => {},
  moveTabToProject() {},
  leaveProject() {},
}

export function connectWorkspacePorts(ports: Partial<WorkspacePorts>): void {
  Object.assign(workspacePorts, ports)
}
