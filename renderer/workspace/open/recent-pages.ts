import { type Item, isPage } from '../../../shared/records'

export const RECENT_LIMIT = 8

// For the empty workspace: the pages of the project that changed last.
export function selectRecentPages(items: readonly Item[], projectId: string | null): Item[] {
  return items
    .filter(item => isPage(item) && item.project_id === projectId)
    .sort((a, b) => (a.updated_at < b.updated_at ? 1 : a.updated_at > b.updated_at ? -1 : 0))
    .slice(0, RECENT_LIMIT)
}
