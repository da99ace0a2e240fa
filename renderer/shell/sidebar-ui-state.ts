/*
 * Keeps the sidebar's tree state as one JSON string in `places`. Saving writes the state as it is
 * given; loading passes whatever was stored through `normalize`, so that missing or broken text
 * still gives a state with all four fields.
 */
import { places } from './places'

// What is unfolded in the sidebar's tree, kept over restarts.
export interface SidebarUiState {
  collapsedFolders: string[]
  expandedProjects: string[]
  expandedProjectItemFolders: string[]
  // Null: the project's root is selected.
  selectedItemFolderByProject: Record<string, string | null>
}

const KEY = 'qz.sidebar.v2'

export function loadSidebarUiState(): SidebarUiState {
  try {
    // A missing or empty entry is parsed as 'null', which normalizes to the empty state without a
    // throw.
    return normalize(JSON.parse(places.getItem(KEY) || 'null'))
  } catch {
    return normalize(null)
  }
}

export function saveSidebarUiState(state: SidebarUiState): void {
  places.setItem(KEY, JSON.stringify(state))
}

function normalizeSelectedFolders(raw: unknown): Record<string, string | null> {
  if (typeof raw !== 'object' || raw === null) return {}
  return Object.fromEntries(
    Object.entries(raw).map(([id, value]) => [id, typeof value === 'string' ? value : null]),
  )
}

function normalize(raw: unknown): SidebarUiState {
  const stored = (typeof raw === 'object' && raw !== null ? raw : {}) as Record<string, unknown>
  // Falls back field by field, so one unreadable list doesn't cost the others.
  const list = (value: unknown): string[] => (Array.isArray(value) ? value : [])
  return {
    collapsedFolders: list(stored.collapsedFolders),
    expandedProjects: list(stored.expandedProjects),
    expandedProjectItemFolders: list(stored.expandedProjectItemFolders),
    selectedItemFolderByProject: normalizeSelectedFolders(stored.selectedItemFolderByProject),
  }
}
