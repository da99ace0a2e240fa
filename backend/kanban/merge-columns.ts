import {
  DEFAULT_SPACE_ID,
  KANBAN_BY_SPACE_MAX,
  KANBAN_COLUMNS_BY_PROJECT_MAX,
  normalizeSelectionGesture,
} from '../../shared/projects/spaces'
import type { AppSettings } from '../../shared/settings/record'
import { type BoardLayout, spaceColumns } from './boards'

type ColumnSettings = Pick<AppSettings, 'kanbanBySpace' | 'kanbanColumnsByProject'>

// Pages send the sets and selections that they know, which can be older than
// what is stored: what they don't name stays.
export function mergeColumns(layout: BoardLayout, sent: ColumnSettings): ColumnSettings {
  const merged: ColumnSettings = {}
  const kanbanBySpace = { ...layout.kanbanBySpace, ...sent.kanbanBySpace }
  if (sent.kanbanBySpace) {
    const spaces = new Set([DEFAULT_SPACE_ID, ...layout.folders.map(folder => folder.id)])
    merged.kanbanBySpace = withinCap(kanbanBySpace, KANBAN_BY_SPACE_MAX, spaces)
  }
  if (sent.kanbanColumnsByProject) {
    const selections = new Map(Object.entries(layout.kanbanColumnsByProject))
    for (const [projectId, columns] of Object.entries(sent.kanbanColumnsByProject)) {
      const board = spaceColumns({ ...layout, kanbanBySpace }, projectId)
      const selected = normalizeSelectionGesture(board, columns)
      // All columns: no selection of its own.
      if (selected.length === 0) selections.delete(projectId)
      else selections.set(projectId, selected)
    }
    merged.kanbanColumnsByProject = withinCap(
      Object.fromEntries(selections),
      KANBAN_COLUMNS_BY_PROJECT_MAX,
      new Set(layout.projects.keys()),
    )
  }
  return merged
}

// What was stored for deleted spaces and projects goes when its place is needed.
function withinCap<Value>(
  map: Record<string, Value>,
  max: number,
  known: Set<string>,
): Record<string, Value> {
  const entries = Object.entries(map)
  if (entries.length <= max) return map
  return Object.fromEntries(entries.filter(([id]) => known.has(id)))
}
