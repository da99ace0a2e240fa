import { createContext, useContext } from 'react'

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
