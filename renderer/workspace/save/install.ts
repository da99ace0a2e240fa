/*
 * Joins the editor workspace to the rest of the window. The shell reaches editor functions through
 * the ports that connectWorkspace hands over, while the subscriptions started beside them save
 * tabs and typed fields and follow the side page, the session and the split layout. Most ports
 * pass a function on as it is, and the others read or change the editor store when they are
 * called.
 */
import { itemById, useItemsStore } from '../../items'
import { connectWorkspacePorts, useAppStore } from '../../shell'
import { flushEditorHistories } from '../editor-histories'
import { useEditorStore } from '../editor-store'
import { awaitPage, parkEditor } from '../keyboard/awaited-page'
import { holdKeysOfDialog, holdKeysOfMenu, holdKeysOfQuestion } from '../keyboard/dialog-keys'
import { captureLocation } from '../nav-history'
import { prepareCreatedItemEditor } from '../open/created-item'
import { openDiagramEditor, openNoteEditor, prepareEditorOpen } from '../open/open-item'
import { followSidePage, openAtSide, saveSidePage } from '../open/side-page'
import { openItemAnywhere } from '../open-item-anywhere'
import { installSessionTabsWriter } from '../session/session-writer'
import { returnToView } from '../session/view-over-lock'
import { followSplitLayout } from '../split-layout'
import { heldTabs } from '../state'
import { startAutosave } from './autosave'
import { requestCloseTab } from './close-tabs'
import { flushAndSaveAll } from './save-all'
import { flushPanesOrRefuse, saveTab, writeInTurn } from './tab-save'
import { followTypedFields } from './typed-fields'

const editor = useEditorStore.getState

// Puts the editor workspace to work: from now on items open in tabs, and tabs are saved.
// To be called once, before the first render of a window that shows the editor. Answers
// how to stop.
export function installEditorWorkspace(): () => void {
  connectWorkspace()
  returnToView()
  const stops = [
    ...[startAutosave(), followTypedFields(), followSidePage()],
    ...[installSessionTabsWriter(), followSplitLayout()],
  ]
  // Ends the five subscriptions only. The ports stay connected.
  return () => {
    for (const stop of stops) stop()
  }
}

export function connectWorkspace(): void {
  connectWorkspacePorts({
    // The getters ask the store at each call. A value read here would stay as it was on
    // connecting.
    activeTabId: () => editor().activeTabId,
    openTabIds: () => heldTabs(editor()).map(tab => tab.itemId),
    isExpanded: () => editor().workspaceOpen,
    endExpansion: () => editor().setWorkspaceOpen(false),
    park: parkEditor,
    isParked: () => editor().editorMinimized,
    captureLocation,
    holdKeysOfDialog,
    holdKeysOfMenu,
    holdKeysOfQuestion,
    awaitPage: itemId => awaitPage(itemId, { takesKeyboard: true }),
    openItem: openItemAnywhere,
    openNoteEditor,
    openDiagramEditor,
    openAtSide,
    prepareEditorOpen,
    prepareCreatedItemEditor,
    markFreshDraft: itemId => editor().markTabFreshDraft(itemId),
    flushAllPanes: flushPanesOrRefuse,
    flushEditorHistories,
    saveTab,
    writeInTurn,
    flushAndSaveAll,
    flushItemPanelSave: saveSidePage,
    // Goes straight to the store. `requestCloseTab` below also flushes the panes, saves the page
    // and asks when that fails.
    closeTab: itemId => editor().closeTab(itemId),
    requestCloseTab,
    moveTabToProject: (itemId, projectId) => editor().setTabProjectId(itemId, projectId),
    leaveProject,
  })
}

function leaveProject(projectId: string): void {
  editor().closeTabsForProject(projectId)
  const { closeItem, selectedItemId } = useAppStore.getState()
  // An item that the store doesn't know gives undefined, which equals no project id, so the side
  // page then stays open.
  const selected = itemById(useItemsStore.getState().items, selectedItemId)
  if (selected?.project_id === projectId) closeItem()
}
