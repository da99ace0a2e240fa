import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { itemOperations, useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import {
  isSessionRestorePending,
  markUiReady,
  subscribeSessionRestore,
  useAppStore,
  workspacePorts,
} from '../shell'
import { pageBridge } from '../ui'
import { setSidebarTitlePatcher, syncOpenTabsFromRefetch, useEditorStore } from '../workspace'
import { areas } from './areas'
import { subscribeBackendEvents } from './backend-events'
import { useShellStore } from './shell-store'
import { checkStorage, refreshOnFocus, refreshWorkspace } from './workspace-refresh'

// What runs as long as the main window is open.

// For code below the root that needs its work done.
export function useRegisteredWork(): void {
  useEffect(() => {
    useAppStore.setState({
      refreshData: refreshWorkspace,
      flushActiveTabBody: () => workspacePorts.flushAllPanes(),
      flushPanesOrRefuse: () => workspacePorts.flushAllPanes(),
      flushWorkspaceSaves: () => workspacePorts.flushAndSaveAll(),
    })
    setSidebarTitlePatcher(useShellStore.getState().patchTitle)
    return () => {
      setSidebarTitlePatcher(null)
      useAppStore.setState({
        refreshData: undefined,
        flushActiveTabBody: undefined,
        flushPanesOrRefuse: undefined,
        flushWorkspaceSaves: undefined,
      })
    }
  }, [])
}

export function useBackend(): void {
  useEffect(() => {
    if (!pageBridge()) return
    void checkStorage()
    const stop = subscribeBackendEvents()
    window.addEventListener('focus', refreshOnFocus)
    return () => {
      stop()
      window.removeEventListener('focus', refreshOnFocus)
    }
  }, [])
  const isLocked = useShellStore(state => state.storageLocked === true)
  useEffect(() => {
    useAppStore.setState({ storageLocked: isLocked })
  }, [isLocked])
}

// The latest that the window is shown, whatever it shows then.
const UI_READY_LATEST_MS = 1200

export function useUiReady(): void {
  useEffect(() => {
    const timer = setTimeout(markUiReady, UI_READY_LATEST_MS)
    return () => clearTimeout(timer)
  }, [])
  const isWelcoming = useAppStore(state => state.onboardingStage === 'welcome')
  const isEditorInFront = useEditorStore(state => !state.editorMinimized)
  // Where no editor can come to the front any more, the lists are the first view.
  const isListed = useShellStore(state => state.today !== null) && !areas.Editor
  useEffect(() => {
    if (isWelcoming || isEditorInFront || isListed) markUiReady()
  }, [isWelcoming, isEditorInFront, isListed])
}

// Where there is no board to begin with, the window begins with the editor's home.
export function useEditorAtStart(): void {
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  useEffect(() => {
    if (!isRestoring && areas.Editor && !areas.Board) useEditorStore.getState().restoreEditor()
  }, [isRestoring])
}

// Its answer replaces the list of the project that was current before.
export function useItemsOfCurrentProject(): void {
  const projectId = useAppStore(state => state.currentProjectId)
  const shownProjectId = useRef(projectId)
  useLayoutEffect(() => {
    // At the start the first refresh reads them.
    if (shownProjectId.current === projectId) return
    shownProjectId.current = projectId
    itemOperations.fetchItems().catch(error => console.error('items:list failed:', error))
  }, [projectId])
}

const EXPANDED_SYNC_DELAY_MS = 400

// Open tabs follow every new list of items. In the expanded editor the user is writing:
// there it waits for the last of several.
export function useOpenTabsInStep(): void {
  const listVersion = useItemsStore(state => state.listVersion)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new list is the reason
  useEffect(() => {
    const { tabs, workspaceOpen } = useEditorStore.getState()
    if (tabs.length === 0) return
    if (!workspaceOpen) {
      void syncOpenTabsFromRefetch()
      return
    }
    const timer = setTimeout(syncOpenTabsFromRefetch, EXPANDED_SYNC_DELAY_MS)
    return () => clearTimeout(timer)
  }, [listVersion])
}

// Any part of the window can ask for the dialog. The project may still be on its way.
export function useProjectEditRequests(editProject: (id: string) => void): void {
  const requestedId = useAppStore(state => state.projectEditRequestId)
  const isKnown = useProjectsStore(state => state.projects.some(({ id }) => id === requestedId))
  useEffect(() => {
    if (!requestedId || !isKnown) return
    useAppStore.getState().clearProjectEditRequest()
    if (areas.ProjectDialogs) editProject(requestedId)
  }, [requestedId, isKnown, editProject])
}
