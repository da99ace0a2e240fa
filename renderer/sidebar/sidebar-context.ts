import { createContext, useContext } from 'react'
import type { RootHandlers } from '../app'

// What rows need besides the sidebar's store. Both change seldom, so that new data draws
// only the rows that it changes.

export const SidebarHandlersContext = createContext<RootHandlers | null>(null)

export function useSidebarHandlers(): RootHandlers {
  const handlers = useContext(SidebarHandlersContext)
  if (!handlers) throw new Error('useSidebarHandlers must be used within the sidebar')
  return handlers
}

// Where the user is: the open or selected item, and where it lies as far as that is known.
export interface SidebarLocation {
  itemId: string | null
  projectId: string | null
  folderId: string | null
}

export const SidebarLocationContext = createContext<SidebarLocation>({
  itemId: null,
  projectId: null,
  folderId: null,
})

export function useSidebarLocation(): SidebarLocation {
  return useContext(SidebarLocationContext)
}
