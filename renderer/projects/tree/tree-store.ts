import { create } from 'zustand'
import type { TodayData } from '../../../shared/items/lists'
import type { ProjectFolder } from '../../../shared/records'
import { localDateString } from '../../../shared/schedule/days'
import { refreshSoon } from '../../shell'
import { invoke } from '../../ui'
import { keepTree } from './tree-lists'
import { placeTreeItems, type SidebarOrder } from './tree-places'
import { patchTodayItemTitle } from './tree-titles'

interface TreeStore {
  // Spaces, projects and their folders with what lies in them. Null until it was read.
  tree: TodayData | null
  // A title that is being typed shows in the lists before they are read again. `projectId`: where
  // the item lies, if that is known.
  patchTitle(itemId: string, title: string, projectId?: string): void
  placeItems(order: SidebarOrder): void
}

// The tree of the whole store, as every list of places shows it.
export const useTreeStore = create<TreeStore>(set => ({
  tree: null,
  patchTitle: (itemId, title, projectId) =>
    set(({ tree }) => ({ tree: tree && patchTodayItemTitle(tree, itemId, title, projectId) })),
  placeItems: order => set(({ tree }) => ({ tree: tree && placeTreeItems(tree, order) })),
}))

export async function readTree(isOvertaken: () => boolean): Promise<void> {
  const tree = await invoke('sidebar:today')
  if (isOvertaken()) return
  useTreeStore.setState(state => ({ tree: keepTree(state.tree, tree) }))
}

const MINUTE_MS = 60_000

// Also while nobody does anything: a board that stays open overnight shows the new day.
export function followClock(): () => void {
  const today = () => localDateString(new Date())
  let day = today()
  const timer = setInterval(() => {
    useTreeStore.setState({})
    if (today() === day) return
    day = today()
    refreshSoon()
    // The calendar's grid waits for midnight by a timer, which sleeps when the computer does. It
    // looks at the clock again as if the window was hidden until now.
    document.dispatchEvent(new Event('visibilitychange'))
  }, MINUTE_MS)
  return () => clearInterval(timer)
}

// Tasks become late without any change of theirs. What time makes of them is read again with each
// refresh and each minute, and whoever shows it is drawn anew when it is something else.
export function useAtRefresh<Value extends string | boolean>(read: () => Value): Value {
  return useTreeStore(read)
}

// The folders of all spaces. Each root folder is a space.
export function workspaceFolders(): readonly ProjectFolder[] {
  return useTreeStore.getState().tree?.folders ?? NO_FOLDERS
}

export const NO_FOLDERS: readonly ProjectFolder[] = []
