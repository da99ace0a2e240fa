import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import {
  DEFAULT_KANBAN_SETTINGS,
  type KanbanSettings,
  normalizeKanbanSettings,
} from '../../shared/board/columns'
import {
  DEFAULT_KANBAN_DONE_DISPLAY,
  DEFAULT_KANBAN_DONE_HIDE_DAYS,
  type KanbanDoneDisplay,
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from '../../shared/board/done-display'
import {
  DEFAULT_PRIORITY_SETTINGS,
  normalizePrioritySettings,
  type PrioritySettings,
} from '../../shared/board/priorities'
import {
  type LegacySelection,
  legacySelectionFromScope,
  SCOPE_ALL,
  type Scope,
} from '../../shared/projects/scope'
import type { KanbanBySpace, KanbanColumnsByProject } from '../../shared/projects/spaces'
import type { ItemLayoutWidth } from '../../shared/records'
import { DEFAULT_RECENT_SETTINGS, type RecentSettings } from '../../shared/settings/record'
import { PANEL_WIDTH } from '../ui'
import {
  decideSidebarForWidth,
  LAYOUT_VERSION,
  migrateLayout,
  type PersistedLayout,
  persistedSidebarOpen,
  pushConnectionsFocus,
  type SidebarState,
} from './app-state'
import { itemById } from './item-list'
import { useItemsStore } from './items-store'
import { rememberActiveProject } from './projects-store'
import { useScopeStore } from './scope-store'
import { type OpenItemOptions, parkWorkspaces, workspace } from './workspace-link'

export type MainView = 'board' | 'calendar'
export type SyncWizardRole = 'founder' | 'join'

export interface KanbanScope {
  spaceId: string
  spaceName: string
}

export interface ChatScopePin {
  projectId: string | null
  workspaceFolderId: string | null
}

interface ViewState {
  // Null: all projects of the scope.
  currentProjectId: string | null
  currentView: MainView
  // The item of the side panel.
  selectedItemId: string | null
  itemPanelOpen: boolean
  itemPanelFullscreen: boolean
  // From the first item to the one in focus; empty while the connections are closed.
  connectionsPath: readonly string[]
}

interface PanelState extends SidebarState {
  navControlsVisible: boolean
  chatOpen: boolean
  taskPropertiesRailOpen: boolean
  sidebarWidth: number
  chatWidth: number
  itemPanelWidth: number
}

interface DialogState {
  settingsOpen: boolean
  // Null: the tab that the dialog remembers.
  settingsInitialTab: string | null
  syncInitialView: 'status' | 'conflicts'
  helpInitialView: 'help' | 'about'
  feedbackFocusRequested: boolean
  searchOpen: boolean
  cheatSheetOpen: boolean
  importWizardOpen: boolean
  syncWizardRole: SyncWizardRole | null
  projectEditRequestId: string | null
}

interface OnboardingState {
  onboardingStage: 'welcome' | null
  // Opened again by the user.
  onboardingReentry: boolean
  onboardedThisSession: boolean
  // The version whose news are seen is still to be written down.
  changelogStampPending: boolean
}

// Copies of settings that many screens read. The root fills them.
interface SettingsMirror {
  // The columns of the active space, and whose they are.
  kanban: KanbanSettings
  kanbanScope: KanbanScope | null
  kanbanBySpace: KanbanBySpace
  kanbanColumnsByProject: KanbanColumnsByProject
  kanbanDoneDisplay: KanbanDoneDisplay
  kanbanDoneHideDays: number
  hideCompletedChecklist: boolean
  priorities: PrioritySettings
  recentSettings: RecentSettings
  showArchivedProjects: boolean
  typographyEnabled: boolean
  layoutWidthDefault: ItemLayoutWidth
  storageLocked: boolean
}

interface SpaceState {
  activeSpaceId: string | null
  // Null: the built-in name.
  defaultSpaceName: string | null
  // Null while it isn't known which projects belong to the active space.
  activeSpaceProjectIds: ReadonlySet<string> | null
}

interface ChatState {
  chatAttach: string | null
  // Taken once by the composer.
  chatDraft: string | null
  // What the assistant follows, unless a scope is pinned.
  sidebarChatSelection: LegacySelection
  chatScopePin: ChatScopePin | null
  chatPinned: readonly string[]
}

// Set by the component that owns the work, while it is mounted.
interface RegisteredWork {
  flushItemPanelSave?: (() => Promise<unknown>) | undefined
  // Copies what stands in the live editors into their tabs.
  flushActiveTabBody?: (() => void) | undefined
  // The same before a gesture that leaves the editors: throws when one can't be read.
  flushPanesOrRefuse?: (() => void) | undefined
  // True: everything is stored.
  flushWorkspaceSaves?: (() => Promise<boolean>) | undefined
  refreshData?: (() => Promise<void>) | undefined
}

export interface AppState
  extends ViewState,
    PanelState,
    DialogState,
    OnboardingState,
    SettingsMirror,
    SpaceState,
    ChatState,
    RegisteredWork {}

interface AppActions {
  setCurrentProjectId(id: string | null): void
  setCurrentView(view: MainView): void
  setNavControlsVisible(visible: boolean): void
  setSelectedItemId(id: string | null): void
  selectItem(id: string | null): void
  openItem(id: string, options?: OpenItemOptions): void
  closeItem(): void
  setItemPanelFullscreen(fullscreen: boolean): void
  setTaskPropertiesRailOpen(open: boolean): void
  toggleTaskPropertiesRail(): void
  toggleSidebar(): void
  syncSidebarToWindowWidth(px: number): void
  toggleChat(): void
  setSettingsOpen(open: boolean): void
  openSettings(tab?: string): void
  openSyncConflicts(): void
  openHelpAbout(): void
  clearHelpInitialView(): void
  openFeedbackForm(): void
  clearFeedbackFocusRequest(): void
  setSearchOpen(open: boolean): void
  toggleSearchOpen(): void
  openConnections(id: string): void
  focusConnections(id: string): void
  backConnections(): void
  closeConnections(): void
  // Without an entry in the history: it is what brings the path back.
  restoreConnections(path: readonly string[]): void
  setCheatSheetOpen(open: boolean): void
  setImportWizardOpen(open: boolean): void
  setSyncWizardRole(role: SyncWizardRole | null): void
  setOnboardingStage(stage: 'welcome' | null, reentry?: boolean): void
  markOnboardedThisSession(stampPending: boolean): void
  clearChangelogStampPending(): void
  setSidebarWidth(px: number): void
  setChatWidth(px: number): void
  setItemPanelWidth(px: number): void
  setKanban(settings: unknown): void
  // Whoever writes column sets only leaves the projects' own selections alone.
  setKanbanTaxonomy(bySpace: KanbanBySpace, columnsByProject?: KanbanColumnsByProject): void
  setKanbanScope(scope: KanbanScope | null): void
  setHideCompletedChecklist(hide: boolean): void
  setActiveSpaceId(id: string | null): void
  requestProjectEdit(projectId: string): void
  clearProjectEditRequest(): void
  setDefaultSpaceName(name: string | null): void
  setKanbanDoneDisplay(mode: unknown): void
  setKanbanDoneHideDays(days: unknown): void
  setRecentSettings(settings: RecentSettings): void
  setShowArchivedProjects(show: boolean): void
  setTypographyEnabled(enabled: boolean): void
  setLayoutWidthDefault(width: ItemLayoutWidth): void
  setPriorities(priorities: unknown): void
  setChatAttach(id: string | null): void
  setChatDraft(text: string | null): void
  setChatScopePin(pin: ChatScopePin | null): void
  addChatPinned(id: string): void
  removeChatPinned(id: string): void
  clearChatPinned(): void
  setSidebarChatSelection(selection: LegacySelection): void
  setActiveScope(scope: Scope): void
}

const initialState: AppState = {
  currentProjectId: null,
  currentView: 'board',
  navControlsVisible: true,
  selectedItemId: null,
  sidebarOpen: true,
  sidebarAutoCollapsed: false,
  sidebarAutoWidthClass: 'unknown',
  chatOpen: false,
  settingsOpen: false,
  settingsInitialTab: null,
  syncInitialView: 'status',
  helpInitialView: 'help',
  feedbackFocusRequested: false,
  searchOpen: false,
  cheatSheetOpen: false,
  importWizardOpen: false,
  syncWizardRole: null,
  connectionsPath: [],
  itemPanelOpen: false,
  itemPanelFullscreen: false,
  taskPropertiesRailOpen: true,
  onboardingStage: null,
  onboardingReentry: false,
  onboardedThisSession: false,
  changelogStampPending: false,
  sidebarWidth: PANEL_WIDTH.sidebar.default,
  chatWidth: PANEL_WIDTH.chat.default,
  itemPanelWidth: PANEL_WIDTH.item.default,
  kanban: DEFAULT_KANBAN_SETTINGS,
  kanbanBySpace: {},
  kanbanScope: null,
  kanbanColumnsByProject: {},
  hideCompletedChecklist: true,
  activeSpaceId: null,
  defaultSpaceName: null,
  activeSpaceProjectIds: null,
  projectEditRequestId: null,
  kanbanDoneDisplay: DEFAULT_KANBAN_DONE_DISPLAY,
  kanbanDoneHideDays: DEFAULT_KANBAN_DONE_HIDE_DAYS,
  recentSettings: DEFAULT_RECENT_SETTINGS,
  showArchivedProjects: true,
  typographyEnabled: false,
  layoutWidthDefault: 'column',
  priorities: DEFAULT_PRIORITY_SETTINGS,
  chatAttach: null,
  chatDraft: null,
  sidebarChatSelection: null,
  chatScopePin: null,
  chatPinned: [],
  storageLocked: false,
}

export const useAppStore = create<AppState & AppActions>()(
  persist(
    (set, get) => {
      const captureLocation = () => workspace().captureLocation()
      // While the editor is expanded it hides the side panels: the expansion ends, and
      // exactly the panel that was asked for shows.
      const toggledPanel = (isOpen: boolean) => {
        if (!workspace().isExpanded()) return !isOpen
        workspace().endExpansion()
        return true
      }
      const enterScope = (scope: Scope) => {
        useScopeStore.getState().setScope(scope)
        if (scope.kind === 'project') rememberActiveProject(scope.projectId)
      }
      const setActiveScope = (scope: Scope) => {
        enterScope(scope)
        set({
          sidebarChatSelection: legacySelectionFromScope(scope),
          currentProjectId: scope.kind === 'project' ? scope.projectId : null,
        })
        captureLocation()
      }
      const setConnectionsPath = (connectionsPath: readonly string[]) => {
        set({ connectionsPath })
        captureLocation()
      }

      return {
        ...initialState,

        setCurrentProjectId: id =>
          setActiveScope(id ? { kind: 'project', projectId: id } : SCOPE_ALL),
        setActiveScope,
        setSidebarChatSelection(selection) {
          enterScope(scopeFromSelection(selection))
          set({
            sidebarChatSelection: selection,
            ...(selection?.kind === 'project' && { currentProjectId: selection.projectId }),
          })
        },
        setCurrentView(currentView) {
          parkWorkspaces()
          set({ currentView })
          captureLocation()
        },

        setSelectedItemId: id => set({ selectedItemId: id, itemPanelOpen: id !== null }),
        selectItem: selectedItemId => set({ selectedItemId }),
        openItem(id, options = {}) {
          const item = itemById(useItemsStore.getState().items, id)
          if (workspace().openItem(id, item, options)) return
          set({
            selectedItemId: id,
            itemPanelOpen: true,
            itemPanelFullscreen: options.fullscreen ?? false,
          })
          captureLocation()
        },
        closeItem() {
          set({ selectedItemId: null, itemPanelOpen: false, itemPanelFullscreen: false })
          captureLocation()
        },
        setItemPanelFullscreen: itemPanelFullscreen => set({ itemPanelFullscreen }),

        setTaskPropertiesRailOpen: taskPropertiesRailOpen => set({ taskPropertiesRailOpen }),
        toggleTaskPropertiesRail: () =>
          set(state => ({ taskPropertiesRailOpen: !state.taskPropertiesRailOpen })),
        // From here on the sidebar stands as the user left it, whatever the width.
        toggleSidebar: () =>
          set({ sidebarOpen: toggledPanel(get().sidebarOpen), sidebarAutoCollapsed: false }),
        syncSidebarToWindowWidth(px) {
          const patch = decideSidebarForWidth(get(), px)
          if (patch) set(patch)
        },
        toggleChat: () => set({ chatOpen: toggledPanel(get().chatOpen) }),
        setNavControlsVisible: navControlsVisible => set({ navControlsVisible }),
        setSidebarWidth: sidebarWidth => set({ sidebarWidth }),
        setChatWidth: chatWidth => set({ chatWidth }),
        setItemPanelWidth: itemPanelWidth => set({ itemPanelWidth }),

        setSettingsOpen: settingsOpen =>
          set({
            settingsOpen,
            settingsInitialTab: null,
            syncInitialView: 'status',
            helpInitialView: 'help',
            feedbackFocusRequested: false,
          }),
        openSettings: tab =>
          set({
            settingsOpen: true,
            settingsInitialTab: tab ?? null,
            helpInitialView: 'help',
            feedbackFocusRequested: false,
          }),
        openSyncConflicts: () =>
          set({ settingsOpen: true, settingsInitialTab: 'sync', syncInitialView: 'conflicts' }),
        openHelpAbout: () =>
          set({
            settingsOpen: true,
            settingsInitialTab: 'help',
            helpInitialView: 'about',
            feedbackFocusRequested: false,
          }),
        clearHelpInitialView: () => set({ helpInitialView: 'help' }),
        openFeedbackForm: () =>
          set({ settingsOpen: true, settingsInitialTab: 'help', feedbackFocusRequested: true }),
        clearFeedbackFocusRequest: () => set({ feedbackFocusRequested: false }),

        setSearchOpen: searchOpen => set({ searchOpen }),
        toggleSearchOpen: () => set(state => ({ searchOpen: !state.searchOpen })),
        setCheatSheetOpen: cheatSheetOpen => set({ cheatSheetOpen }),
        setImportWizardOpen: importWizardOpen => set({ importWizardOpen }),
        setSyncWizardRole: syncWizardRole => set({ syncWizardRole }),
        requestProjectEdit: projectEditRequestId => set({ projectEditRequestId }),
        clearProjectEditRequest: () => set({ projectEditRequestId: null }),

        openConnections: id => setConnectionsPath([id]),
        focusConnections: id => setConnectionsPath(pushConnectionsFocus(get().connectionsPath, id)),
        backConnections() {
          const { connectionsPath } = get()
          setConnectionsPath(
            connectionsPath.length > 1 ? connectionsPath.slice(0, -1) : connectionsPath,
          )
        },
        closeConnections: () => setConnectionsPath([]),
        restoreConnections: connectionsPath => set({ connectionsPath }),

        setOnboardingStage: (onboardingStage, onboardingReentry = false) =>
          set({ onboardingStage, onboardingReentry }),
        markOnboardedThisSession: changelogStampPending =>
          set({ onboardedThisSession: true, changelogStampPending }),
        clearChangelogStampPending: () => set({ changelogStampPending: false }),

        setKanban: settings => set({ kanban: normalizeKanbanSettings(settings) }),
        setKanbanTaxonomy: (kanbanBySpace, columnsByProject) =>
          set({
            kanbanBySpace,
            ...(columnsByProject && { kanbanColumnsByProject: columnsByProject }),
          }),
        setKanbanScope: kanbanScope => set({ kanbanScope }),
        setKanbanDoneDisplay: mode => set({ kanbanDoneDisplay: resolveKanbanDoneDisplay(mode) }),
        setKanbanDoneHideDays: days => set({ kanbanDoneHideDays: resolveKanbanDoneHideDays(days) }),
        setHideCompletedChecklist: hideCompletedChecklist => set({ hideCompletedChecklist }),
        setPriorities: priorities => set({ priorities: normalizePrioritySettings(priorities) }),
        setRecentSettings: recentSettings => set({ recentSettings }),
        setShowArchivedProjects: showArchivedProjects => set({ showArchivedProjects }),
        setTypographyEnabled: typographyEnabled => set({ typographyEnabled }),
        setLayoutWidthDefault: layoutWidthDefault => set({ layoutWidthDefault }),

        // Nobody may see the new space with the projects of the old one.
        setActiveSpaceId: activeSpaceId =>
          set(state =>
            state.activeSpaceId === activeSpaceId
              ? state
              : { activeSpaceId, activeSpaceProjectIds: null },
          ),
        setDefaultSpaceName: defaultSpaceName => set({ defaultSpaceName }),

        setChatAttach: chatAttach => set({ chatAttach }),
        setChatDraft: chatDraft => set({ chatDraft }),
        setChatScopePin: chatScopePin => set({ chatScopePin }),
        addChatPinned: id =>
          set(state =>
            state.chatPinned.includes(id) ? state : { chatPinned: [...state.chatPinned, id] },
          ),
        removeChatPinned: id =>
          set(state => ({ chatPinned: state.chatPinned.filter(pinned => pinned !== id) })),
        clearChatPinned: () => set({ chatPinned: [] }),
      }
    },
    {
      name: 'zelkora-layout',
      version: LAYOUT_VERSION,
      partialize: (state): PersistedLayout => ({
        sidebarOpen: persistedSidebarOpen(state),
        sidebarWidth: state.sidebarWidth,
        chatWidth: state.chatWidth,
        itemPanelWidth: state.itemPanelWidth,
        taskPropertiesRailOpen: state.taskPropertiesRailOpen,
      }),
      // What the stored layout lacks keeps its initial value.
      migrate: (stored, version) => migrateLayout(stored, version) as PersistedLayout,
    },
  ),
)

function scopeFromSelection(selection: LegacySelection): Scope {
  if (!selection) return SCOPE_ALL
  return selection.kind === 'project'
    ? { kind: 'project', projectId: selection.projectId }
    : { kind: 'folder', folderId: selection.folderId }
}
