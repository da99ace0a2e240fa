import { areaOf, useAppStore } from '../shell'
import { useEditorStore } from './editor-store'

// "documents" while the editor is in front, "overlay" while board or calendar cover it.
export type SurfaceMode = 'documents' | 'overlay'

export function useSidebarSurfaceMode(): SurfaceMode {
  const isMinimized = useEditorStore(state => state.editorMinimized)
  return isMinimized || !areaOf('workspace') ? 'overlay' : 'documents'
}

// The page fills the window: no side panel shows, whatever its own state.
export function useLayoutChromeLocked(): boolean {
  return useEditorStore(state => state.workspaceOpen)
}

export function useSidebarVisible(): boolean {
  const isLocked = useLayoutChromeLocked()
  const isOpen = useAppStore(state => state.sidebarOpen)
  return isOpen && !isLocked && areaOf('sidebar') !== undefined
}
