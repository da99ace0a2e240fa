import { createContext, useContext } from 'react'
import type { RecentItem, TodayData } from '../../shared/items/lists'
import type { ActiveSpace } from './active-space'
import type { RootHandlers } from './root-handlers'

// What the root hands to the areas that it mounts.
export interface Shell {
  // What the sidebar shows, as it was last read. Null until then.
  today: TodayData | null
  recent: readonly RecentItem[]
  space: ActiveSpace
  selectSpace(spaceId: string): Promise<void>
  handlers: RootHandlers
  // Everything is read that restoring tabs and opening files depend on.
  isReady: boolean
}

export const ShellContext = createContext<Shell | null>(null)

export function useShell(): Shell {
  const shell = useContext(ShellContext)
  if (!shell) throw new Error('useShell must be used within the main window')
  return shell
}
