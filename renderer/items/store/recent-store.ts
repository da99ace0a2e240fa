/*
 * Keeps the items changed last in a small store, filled in two ways: `readRecent` asks the
 * backend, and `raiseRecent` builds rows in the page from items already at hand. Both end in
 * `show`, where `keepUnchanged` gets the old rows along with the new. While `followRecentSettings`
 * is subscribed, changed settings lead to a new request.
 */
import { create } from 'zustand'
import type { RecentItem } from '../../../shared/items/lists'
import type { Item } from '../../../shared/records'
import { compareUnits } from '../../../shared/text/compare-units'
import { findProject } from '../../projects'
import { keepUnchanged, useAppStore } from '../../shell'
import { invoke } from '../../ui'

// What was changed last.
export const useRecentStore = create<{ recent: readonly RecentItem[] }>(() => ({ recent: [] }))

export async function readRecent(isOvertaken: () => boolean): Promise<void> {
  const { limit, types } = useAppStore.getState().recentSettings
  const recent = await invoke('items:recent', { limit, types })
  // Asked after the wait: an answer to older settings must not replace a newer list.
  if (!isOvertaken()) show(recent)
}

// Reads the rows anew when the settings of the short list changed.
export function followRecentSettings(): () => void {
  return useAppStore.subscribe(({ recentSettings }, before) => {
    if (recentSettings === before.recentSettings) return
    const isOvertaken = () => useAppStore.getState().recentSettings !== recentSettings
    // A failed read leaves the rows that are shown.
    readRecent(isOvertaken).catch(() => {})
  })
}

// Puts items that have just been changed in front, as the backend would.
export function raiseRecent(items: readonly Item[]): void {
  const { limit, types } = useAppStore.getState().recentSettings
  const raised = items.flatMap((item): RecentItem[] => {
    const project = findProject(item.project_id)
    // Without its project a row would lack name and color, so the item is left out.
    if (!project || !types.includes(item.type)) return []
    const { id, title, type, status, updated_at, project_id } = item
    const { name: project_name, color: project_color } = project
    return [{ id, title, type, status, updated_at, project_id, project_name, project_color }]
  })
  const others = useRecentStore
    .getState()
    .recent.filter(({ id }) => !raised.some(row => row.id === id))
  const newestFirst = [...raised, ...others].sort((a, b) =>
    compareUnits(b.updated_at, a.updated_at),
  )
  // With a limit of 3, raising a newer D over A, B, C shows D, A, B.
  show(newestFirst.slice(0, limit))
}

function show(recent: RecentItem[]): void {
  useRecentStore.setState(state => ({ recent: keepUnchanged(state.recent, recent) }))
}
