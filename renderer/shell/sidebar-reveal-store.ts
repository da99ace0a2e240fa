import { create } from 'zustand'
import { useAppStore } from './app-store/app-store'
import { workspacePorts } from './workspace-ports'

export interface RevealTarget {
  projectId: string
  // Null: the project itself.
  folderId: string | null
  // A page or diagram there, whose row may be still to come.
  itemId?: string
}

interface SidebarRevealStore {
  request: RevealTarget | null
  requestReveal(target: RevealTarget): void
  consume(): void
}

// What the sidebar shall scroll to. A closed one finds the request when it opens.
export const useSidebarRevealStore = create<SidebarRevealStore>(set => ({
  request: null,
  requestReveal: request => set({ request }),
  consume: () => set({ request: null }),
}))

// Shows the target in the sidebar, and opens that when it is closed.
export function revealInSidebar(target: RevealTarget): void {
  useSidebarRevealStore.getState().requestReveal(target)
  const { sidebarOpen, toggleSidebar } = useAppStore.getState()
  // From an expanded page the toggle leads back to the open sidebar.
  if (workspacePorts.isExpanded() || !sidebarOpen) toggleSidebar()
}
