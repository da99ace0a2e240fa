import {
  getBoardColumnIds,
  type KanbanSettings,
  sanitizeKanbanSettingsForSave,
} from '../../shared/board/columns'
import { mergeChanges } from '../../shared/merging/merge-changes'
import {
  DEFAULT_SPACE_ID,
  KANBAN_BY_SPACE_MAX,
  KANBAN_COLUMNS_BY_PROJECT_MAX,
  normalizeSelectionGesture,
  resolveKanbanForSpace,
  resolveSelectedColumnIds,
} from '../../shared/projects/spaces'
import type { AppSettings } from '../../shared/settings/record'
import { type BoardLayout, spaceColumns } from './boards'

type ColumnSettings = Pick<AppSettings, 'kanbanBySpace' | 'kanbanColumnsByProject'>

// Pages send the sets and selections that they know, which can be older than
// what is stored: what they don't name stays, and so does what others have done since `began`.
export function mergeColumns(
  layout: BoardLayout,
  sent: ColumnSettings,
  began: ColumnSettings = {},
): ColumnSettings {
  const merged: ColumnSettings = {}
  const kanbanBySpace = { ...layout.kanbanBySpace }
  for (const [spaceId, mine] of Object.entries(sent.kanbanBySpace ?? {})) {
    kanbanBySpace[spaceId] = changedSet(layout, spaceId, mine, began.kanbanBySpace?.[spaceId])
  }
  if (sent.kanbanBySpace) {
    const spaces = new Set([DEFAULT_SPACE_ID, ...layout.folders.map(folder => folder.id)])
    merged.kanbanBySpace = withinCap(kanbanBySpace, KANBAN_BY_SPACE_MAX, spaces)
  }
  if (sent.kanbanColumnsByProject) {
    const selections = new Map(Object.entries(layout.kanbanColumnsByProject))
    for (const [projectId, columns] of Object.entries(sent.kanbanColumnsByProject)) {
      const board = spaceColumns({ ...layout, kanbanBySpace }, projectId)
      const before = began.kanbanColumnsByProject?.[projectId]
      const changed = changedSelection(layout, projectId, columns, before)
      const selected = normalizeSelectionGesture(board, changed)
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

// The columns of a space after the user's change of what he saw.
export function changedSet(
  layout: BoardLayout,
  spaceId: string,
  mine: KanbanSettings,
  began: KanbanSettings | undefined,
): KanbanSettings {
  if (!began) return mine
  const stored = resolveKanbanForSpace(layout, spaceId, layout.folders)
  return sanitizeKanbanSettingsForSave(mergeChanges({ began, mine, stored }))
}

export function changedSelection(
  layout: BoardLayout,
  projectId: string,
  mine: string[],
  began: string[] | undefined,
): string[] {
  if (!began) return mine
  const own = resolveSelectedColumnIds(layout.kanbanColumnsByProject[projectId])
  // No selection of its own: all columns.
  const stored = own.length > 0 ? own : getBoardColumnIds(spaceColumns(layout, projectId))
  return mergeChanges({ began, mine, stored })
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
