/*
 * Narrows the conflict history and collects the projects and types it can be narrowed by, without
 * changing the entries.
 */
import type { SyncConflictHistoryEntry } from '../../../shared/channels/sync'
import { foldCase } from '../../../shared/text/fold-letters'

export interface HistoryFilter {
  search: string
  // Empty: all.
  projectId: string
  itemType: string
  unresolvedOnly: boolean
}

export const NO_FILTER: HistoryFilter = {
  search: '',
  projectId: '',
  itemType: '',
  unresolvedOnly: false,
}

type Entries = readonly SyncConflictHistoryEntry[]

/**
 * All conditions must hold, and an empty one lets everything pass, the search included, since
 * every text contains ''. An entry without a title counts as '' and drops out as soon as something
 * is searched for.
 */
export function filterHistory(entries: Entries, filter: HistoryFilter): Entries {
  const wanted = foldCase(filter.search.trim())
  return entries.filter(
    ({ itemTitle, itemType, projectId, resolvedAt }) =>
      !(filter.unresolvedOnly && resolvedAt) &&
      (!filter.projectId || projectId === filter.projectId) &&
      (!filter.itemType || itemType === filter.itemType) &&
      foldCase(itemTitle ?? '').includes(wanted),
  )
}

// By id, in the order of their first conflict. A project goes by its latest known name.
export function projectsIn(entries: Entries): Map<string, string> {
  const names = new Map<string, string>()
  for (const { projectId, projectName } of entries) {
    if (projectId) names.set(projectId, projectName || projectId)
  }
  return names
}

export function typesIn(entries: Entries): string[] {
  // An empty type turns into [] and vanishes in the flattening.
  return [...new Set(entries.flatMap(({ itemType }) => itemType || []))]
}
