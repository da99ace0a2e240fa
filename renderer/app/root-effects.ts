import { useEffect, useSyncExternalStore } from 'react'
import {
  areaOf,
  checkStorage,
  isSessionRestorePending,
  markUiReady,
  refreshOnFocus,
  subscribeSessionRestore,
  useAppStore,
} from '../shell'
import { pageBridge } from '../ui'
import { useEditorStore } from '../workspace'
import { listenToBackend } from './backend-events'

// What runs as long as the main window is open.

export function useBackend(): void {
  useEffect(() => {
    if (!pageBridge()) return
    void checkStorage()
    const stop = listenToBackend()
    window.addEventListener('focus', refreshOnFocus)
    return () => {
      stop()
      window.removeEventListener('focus', refreshOnFocus)
    }
  }, [])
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
  useEffect(() => {
    if (isWelcoming || isEditorInFront) markUiReady()
  }, [isWelcoming, isEditorInFront])
}

// Where there is no board to begin with, the window begins with the editor's home.
export function useEditorAtStart(): void {
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  useEffect(() => {
    if (!isRestoring && !areaOf('board')) useEditorStore.getState().restoreEditor()
  }, [isRestoring])
}
