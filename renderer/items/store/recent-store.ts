import { create } from 'zustand'
import type { RecentItem } from '../../../shared/items/lists'
import { keepUnchanged, useAppStore } from '../../shell'
import { invoke } from '../../ui'

// What was changed last.
export const useRecentStore = create<{ recent: readonly RecentItem[] }>(() => ({ recent: [] }))

export async function readRecent(isOvertaken: () => boolean): Promise<void> {
  const { limit, types } = useAppStore.getState().recentSettings
  const recent = await invoke('items:recent', { limit, types })
  if (!isOvertaken()) show(recent)
}

// Reads the rows anew when the settings of the short list changed.
export function followRecentSettings(): () => void {
  return useAppStore.subscribe(({ recentSettings }, before) => {
    if (recentSettings === before.recentSettings) return
    const isOvertaken = () => useAppStore.getState().recentSettings !== recentSettings
    readRecent(isOvertaken).catch(() => {})
  })
}

function show(recent: RecentItem[]): void {
  useRecentStore.setState(state => ({ recent: keepUnchanged(state.recent, recent) }))
}
