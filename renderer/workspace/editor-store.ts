/*
 * Holds the tabs, the panes and the split of the workspace in one zustand store. Most changes are
 * made by rules that take a state and return the next one; the actions add what has to happen
 * around them. Where an action leads away from a tab, the live editors are first written into
 * their tabs, since the rule would otherwise work on older text. Closing a tab also puts it among
 * the closed ones, drops its undo history and captures the new location.
 */
import { create } from 'zustand'
import type { TextPageLanguage } from '../../shared/code/languages'
import type { Item } from '../../shared/records'
import { isOutdatedItem } from '../items'
import { type EditorPlaceholder, useAppStore, workspacePorts } from '../shell'
import { pushClosedTab } from './closed-tabs'
import { dropEditorHistory } from './editor-histories'
import { captureLocation } from './nav-history'
import type { PaneId, SplitOrientation } from './panes'
import * as panes from './panes'
import type { SpaceBoundary } from './space-tabs'
import * as rules from './state'
import { type TabText, type WorkspaceTab, withFields } from './tab-record'

/**
 * Tabs are addressed by the id of their item.
 */
interface EditorActions {
  setWorkspaceOpen(open: boolean): void
  minimizeEditor(): void
  restoreEditor(): void
  setEditorOpening(opening: boolean): void
  openPlaceholderTab(item: EditorPlaceholder): void
  openTabFromItem(item: Item, bodyOverride?: string): void
  // Brings the editor to the front as well.
  activateNoteTab(itemId: string): void
  addNoteTab(item: Item): void
  addDiagramTab(item: Item): void
  addTabInBackground(item: Item): void
  addSideTab(item: Item): void
  // A page that stands at the side, or did, gets a tab behind the others.
  giveTab(itemId: string): void
  dropSideTab(itemId: string): void
  setActiveTab(itemId: string): void
  updateTabBody(itemId: string, body: string): void
  // The editor holds an edit that it hands over later.
  markTabPendingEdit(itemId: string): void
  clearTabPendingEdit(itemId: string): void
  updateTabTitle(itemId: string, title: string): void
  setCodeTabLanguage(itemId: string, language: TextPageLanguage): void
  setCodeTabLanguageAuto(itemId: string, language: TextPageLanguage): void
  setTabSaving(itemId: string, saving: boolean): void
  setTabSaveFailed(itemId: string, failed: boolean, trouble?: string): void
  toggleTabPin(itemId: string): void
  markTabFreshDraft(itemId: string): void
  clearTabFreshDraft(itemId: string): void
  // What the backend stored, and what the tab held when the save left.
  markTabTextSaved(itemId: string, stored: Partial<TabText>, sent: Partial<TabText>): void
  setTabDeleted(itemId: string, isDeleted: boolean): void
  closeTab(itemId: string): void
  closeTabs(ids: readonly string[], pivotId?: string): void
  // The tabs are closed for the user, and their pages held until they are stored (`dropSideTab`).
  putTabsAside(ids: readonly string[], pivotId?: string): void
  closeAllTabs(): void
  recordSpaceActiveTab(spaceId: string, itemId: string): void
  applyRestoredLayout(layout: rules.RestoredLayout): void
  switchTabSpace(spaceId: string, spaceProjectIds: ReadonlySet<string>): void
  setTabProjectId(itemId: string, projectId: string): void
  closeTabsForProject(projectId: string): void
  syncItemFromRemote(item: Item): void
  bumpDiagramBodyEpoch(itemId: string): void
  // Drops what the tab holds.
  reloadTabFromItem(item: Item): void
  reorderTab(draggedId: string, targetId: string, place: 'before' | 'after'): void
  splitFocusedTabToSide(): void
  moveTabToPane(itemId: string, pane: PaneId): void
  moveTabBeside(itemId: string, shownIds: readonly (string | null)[]): void
  splitTabToOrientation(itemId: string, orientation: SplitOrientation): void
  focusPane(pane: PaneId): void
  unsplit(): void
  setSplitRatio(ratio: number): void
  setSplitLayout(ratio: number, orientation: SplitOrientation): void
  toggleSplitOrientation(): void
}

export type EditorStore = rules.EditorState & EditorActions

export const useEditorStore = create<EditorStore>((set, get) => {
  // The rules know nothing of the actions, but hand them on with the rest of the state.
  const apply = (change: (state: rules.EditorState) => rules.EditorState) =>
    set(state => change(state) as EditorStore)
  const applyToTab = (itemId: string, change: (tab: WorkspaceTab) => WorkspaceTab) =>
    apply(state => rules.changeTab(state, itemId, change))
  const setTabFields = (itemId: string, fields: Partial<WorkspaceTab>) =>
    applyToTab(itemId, tab => withFields(tab, fields))
  const isOpen = (itemId: string) => rules.tabOf(get(), itemId) !== undefined

  const addTab = (item: Item) => {
    // A flush that throws ends the action here, before the state has changed. The same holds for
    // the other actions that flush first.
    flushLiveEditorToActiveTab()
    apply(state => rules.addTab(state, item))
  }
  const closeTab = (itemId: string) => {
    // Nothing here flushes the live editors or asks about unsaved text: that has to be settled
    // before the call.
    releaseClosedTab(itemId)
    apply(state => rules.closeTab(state, itemId, spaceBoundary()))
    // Captured after the change, so that the location is the one without the closed tab.
    captureLocation()
  }
  const closeTabs = (ids: readonly string[], pivotId?: string) => {
    // An empty list would otherwise still capture a location.
    if (ids.length === 0) return
    // Goes in the given order: after closing a, b, c the first to come back is c.
    ids.forEach(releaseClosedTab)
    apply(state => rules.closeTabs(state, ids, spaceBoundary(), pivotId))
    captureLocation()
  }
  // Only moveTabBeside passes shownIds.
  const moveTabToPane = (itemId: string, pane: PaneId, shownIds?: readonly (string | null)[]) => {
    flushLiveEditorToActiveTab()
    apply(state => panes.moveTabToPane(state, itemId, pane, spaceBoundary(), shownIds))
  }
  const setSplitLayout = (ratio: number, orientation: SplitOrientation) =>
    apply(state => rules.setSplitLayout(state, ratio, orientation))

  return {
    ...rules.initialEditorState,

    setWorkspaceOpen: workspaceOpen => set({ workspaceOpen }),
    // Both change in one step, so no subscriber sees an editor that is minimized and still
    // expanded.
    minimizeEditor: () => set({ editorMinimized: true, workspaceOpen: false }),
    // The expansion isn't brought back: workspaceOpen stays as it is.
    restoreEditor: () => set({ editorMinimized: false }),
    setEditorOpening: editorOpening => set({ editorOpening }),

    openPlaceholderTab: item => apply(state => rules.openPlaceholderTab(state, item)),
    openTabFromItem(item, bodyOverride) {
      flushLiveEditorToActiveTab()
      // An outdated item would put older text over what the tab holds, so a loaded tab is only
      // brought to the front. A tab that is still loading, or none at all, takes even the outdated
      // item, and so does a call that brings its own body.
      if (bodyOverride === undefined && isOutdatedItem(item) && isLoaded(get(), item.id)) {
        apply(state => rules.activateNoteTab(state, item.id))
      } else {
        apply(state => rules.openTabFromItem(state, item, bodyOverride))
      }
    },
    activateNoteTab(itemId) {
      // Stands before the flush, so an id without a tab causes no work and no change.
      if (!isOpen(itemId)) return
      flushLiveEditorToActiveTab()
      apply(state => rules.activateNoteTab(state, itemId))
    },
    addNoteTab: addTab,
    addDiagramTab: addTab,
    addTabInBackground: item => apply(state => rules.addTabInBackground(state, item)),
    addSideTab: item => apply(state => rules.addSideTab(state, item)),
    giveTab: itemId => apply(state => rules.giveTab(state, itemId)),
    dropSideTab(itemId) {
      // The page isn't put among the closed tabs here: for one set aside, putTabsAside has already
      // done that.
      dropEditorHistory(itemId)
      apply(state => rules.dropSideTab(state, itemId))
    },
    setActiveTab(itemId) {
      if (!rules.hasTab(get(), itemId)) return
      flushLiveEditorToActiveTab()
      apply(state => rules.setActiveTab(state, itemId))
    },

    updateTabBody: (itemId, body) => apply(state => rules.updateTabBody(state, itemId, body)),
    // Only the flag changes. The tab's body stays behind the editor until the edit is handed over.
    markTabPendingEdit: itemId => setTabFields(itemId, { dirty: true }),
    clearTabPendingEdit: itemId => apply(state => rules.clearTabPendingEdit(state, itemId)),
    updateTabTitle: (itemId, title) => apply(state => rules.updateTabTitle(state, itemId, title)),
    // Marks the language as chosen by hand. A tab in another view mode is left as it is.
    setCodeTabLanguage: (itemId, language) =>
      applyToTab(itemId, tab =>
        tab.viewMode === 'code' ? withFields(tab, { language, languageManual: true }) : tab,
      ),
    // Also takes back an earlier choice by hand, as languageManual is cleared along with the new
    // language.
    setCodeTabLanguageAuto: (itemId, language) =>
      applyToTab(itemId, tab =>
        tab.viewMode === 'code' ? withFields(tab, { language, languageManual: undefined }) : tab,
      ),
    setTabSaving: (itemId, saving) => setTabFields(itemId, { saving }),
    // The trouble is passed along with the flag each time, as undefined when the caller gives
    // none.
    setTabSaveFailed: (itemId, saveFailed, saveTrouble) =>
      setTabFields(itemId, { saveFailed, saveTrouble }),
    // Reads the pin inside the update, so two calls in a row cancel each other out.
    toggleTabPin: itemId => applyToTab(itemId, tab => ({ ...tab, pinned: !tab.pinned })),
    markTabFreshDraft: itemId => setTabFields(itemId, { freshDraft: true }),
    clearTabFreshDraft: itemId => setTabFields(itemId, { freshDraft: undefined }),
    // With both texts at hand, the rule can tell an edit made during the save from the text that
    // was sent.
    markTabTextSaved: (itemId, stored, sent) =>
      apply(state => rules.markTabSaved(state, itemId, stored, sent)),
    // False is stored as undefined, so the field is either true or unset, like freshDraft.
    setTabDeleted: (itemId, isDeleted) =>
      setTabFields(itemId, { isDeleted: isDeleted || undefined }),
    setTabProjectId: (itemId, projectId) => setTabFields(itemId, { projectId }),
    // An answer that a later save has overtaken must not bring the old text back.
    syncItemFromRemote(item) {
      if (!isOutdatedItem(item)) apply(state => rules.syncItemFromRemote(state, item))
    },
    // A counter and not a flag: from 3 it goes to 4 and then to 5, so each of several changes can
    // be told from the last.
    bumpDiagramBodyEpoch: itemId =>
      applyToTab(itemId, tab => ({ ...tab, diagramBodyEpoch: tab.diagramBodyEpoch + 1 })),
    // Unlike syncItemFromRemote this doesn't ask whether the item is outdated, so the caller has
    // to bring the one it wants shown.
    reloadTabFromItem: item => apply(state => rules.reloadTabFromItem(state, item)),

    closeTab,
    closeTabs,
    // The ids are gathered before the first tab closes. A project without tabs gives an empty
    // list, which closeTabs ignores.
    closeTabsForProject: projectId =>
      closeTabs(
        get()
          .tabs.filter(tab => tab.projectId === projectId)
          .map(tab => tab.itemId),
      ),
    putTabsAside(ids, pivotId) {
      if (ids.length === 0) return
      // The undo histories stay for now, because the pages are still held; dropSideTab drops each
      // one when it lets its page go.
      ids.forEach(pushClosedTab)
      apply(state => rules.putTabsAside(state, ids, spaceBoundary(), pivotId))
      captureLocation()
    },
    closeAllTabs() {
      // Null stands for all items. These tabs don't go among the closed ones, so they can't be
      // brought back from there, and no location is captured.
      dropEditorHistory(null)
      apply(rules.closeAllTabs)
    },
    reorderTab: (draggedId, targetId, place) =>
      apply(state => rules.reorderTab(state, draggedId, targetId, place)),

    recordSpaceActiveTab: (spaceId, itemId) =>
      apply(state => rules.recordSpaceActiveTab(state, spaceId, itemId)),
    applyRestoredLayout: layout => apply(state => rules.applyRestoredLayout(state, layout)),
    switchTabSpace(spaceId, spaceProjectIds) {
      // What is still in the editors belongs to the tabs of the space being left, so it is written
      // before the tabs change.
      flushLiveEditorToActiveTab()
      apply(state => rules.switchTabSpace(state, spaceId, spaceProjectIds))
    },

    // The wrapper keeps shownIds from being passed in from outside.
    moveTabToPane: (itemId, pane) => moveTabToPane(itemId, pane),
    splitFocusedTabToSide() {
      const { activeTabId, focusedPane } = get()
      // The active tab goes to the pane without the focus; with no active tab nothing happens.
      if (activeTabId) moveTabToPane(activeTabId, panes.otherPane(focusedPane))
    },
    moveTabBeside(itemId, shownIds) {
      // By now the focus is where the page stands, which can be beside already.
      const [openedFrom] = shownIds
      // A page that was opened from itself has nothing to stand beside.
      if (openedFrom === itemId) return
      // The target is the pane opposite the page it was opened from, wherever the focus is now.
      // When the first shown id is null or missing, the focused pane takes that page's place.
      const pane = openedFrom ? panes.paneOf(get(), openedFrom) : get().focusedPane
      moveTabToPane(itemId, panes.otherPane(pane), shownIds)
    },
    splitTabToOrientation(itemId, orientation) {
      flushLiveEditorToActiveTab()
      apply(state => rules.splitTabToOrientation(state, itemId, orientation, spaceBoundary()))
    },
    focusPane: pane => apply(state => panes.focusPane(state, pane)),
    unsplit: () => apply(panes.unsplit),
    // The orientation is read and handed back unchanged, as the rule takes both values.
    setSplitRatio: ratio => setSplitLayout(ratio, get().splitOrientation),
    setSplitLayout,
    // The ratio stays: a split at 0.3 is still at 0.3 after the turn.
    toggleSplitOrientation: () =>
      set(state => ({
        splitOrientation: state.splitOrientation === 'vertical' ? 'horizontal' : 'vertical',
      })),
  }
})

// Writes the live editors into their tabs before the user leaves them. Throws when one
// can't be read: what was to happen then doesn't.
export function flushLiveEditorToActiveTab(): void {
  // Looked up at each call, so the function that the port holds at that moment is the one that
  // runs.
  workspacePorts.flushAllPanes()
}

/**
 * Asked for at each change and not kept, because the projects belong to the space that is active
 * at that moment.
 */
export function spaceBoundary(): SpaceBoundary {
  return useAppStore.getState().activeSpaceProjectIds
}

// The page can be opened again, but its undo history is gone.
function releaseClosedTab(itemId: string): void {
  pushClosedTab(itemId)
  dropEditorHistory(itemId)
}

function isLoaded(state: rules.EditorState, itemId: string): boolean {
  // Without a tab the left side is undefined, which isn't false either: only a tab whose loading
  // is exactly false counts.
  return rules.tabOf(state, itemId)?.loading === false
}
