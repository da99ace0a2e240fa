/*
 * Works out what a change of folders or columns would mean for the cards, before anything is
 * stored. The handler reads the present layout, `plan` derives the one after the change, and
 * `previewRemap` gets both, with a column to show. Each case copies the map that it changes, so
 * `before` stays as it was read.
 */
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import {
  DEFAULT_KANBAN_SETTINGS,
  type KanbanColumn,
  normalizeKanbanSettings,
} from '../../shared/board/columns'
import type { kanbanChannels } from '../../shared/channels/kanban'
import { DEFAULT_SPACE_ID, resolveSelectedColumnIds } from '../../shared/projects/spaces'
import { t } from '../../shared/translate'
import type { Basis, HandlersOf } from '../basis'
import { previewRemap, type RemapTarget } from '../items/remap-cards'
import { type BoardLayout, boardColumns, readLayout } from './boards'
import { changedSelection, changedSet } from './merge-columns'

export const kanbanHandlers: HandlersOf<typeof kanbanChannels> = {
  'kanban:remap-preflight': (change, context) => {
    const before = readLayout(context)
    const { after, target, shown } = plan(change, before)
    return previewRemap(context, before, after, target, columnLabel(context), shown)
  },
}

type Change = Parameters<(typeof kanbanHandlers)['kanban:remap-preflight']>[0]

// The layout as it will be, worked out without storing anything.
function plan(
  change: Change,
  before: BoardLayout,
): { after: BoardLayout; target: RemapTarget; shown: KanbanColumn } {
  // Undefined when the board has no columns; the callers then fall back to `anyColumn`.
  const first = (after: BoardLayout, projectId: string) => boardColumns(after, projectId).columns[0]
  const anyColumn = DEFAULT_KANBAN_SETTINGS.columns[0] as KanbanColumn
  switch (change.kind) {
    case 'move-project': {
      const after = withFolders(before, [[change.projectId, change.targetFolderId]])
      return { after, target: 'board', shown: first(after, change.projectId) ?? anyColumn }
    }
    case 'reorder-projects': {
      // Without `dragged`, an update of folder 'f' with projects ['p', 'q'] gives the pairs ['p',
      // 'f'] and ['q', 'f'].
      const moves = change.updates.flatMap(({ folder_id, project_ids }) =>
        change.dragged === undefined ? project_ids.map(id => [id, folder_id] as const) : [],
      )
      const after = withFolders(before, moves)
      // One column is shown for all moves: the first of the first moved project's board.
      return { after, target: 'space', shown: first(after, moves[0]?.[0] ?? '') ?? anyColumn }
    }
    case 'set-project-columns': {
      const selections = { ...before.kanbanColumnsByProject }
      const { projectId, columns, began } = change
      // The merge that `mergeColumns` uses too: given `began`, it takes in what is stored by now;
      // without it, the sent columns count as they are.
      const changed = changedSelection(before, projectId, columns, began)
      selections[projectId] = resolveSelectedColumnIds(changed)
      const after = { ...before, kanbanColumnsByProject: selections }
      return { after, target: 'board', shown: first(after, change.projectId) ?? anyColumn }
    }
    case 'edit-columns': {
      const { spaceId, began } = change
      const next = normalizeKanbanSettings(changedSet(before, spaceId, change.next, began))
      const after = {
        ...before,
        kanbanBySpace: { ...before.kanbanBySpace, [spaceId]: next },
      }
      // A space is named here, not a project, so the column comes from its new set.
      return { after, target: 'space', shown: next.columns[0] ?? anyColumn }
    }
    case 'delete-space': {
      // Projects outside all folders have null as their folder, so the default space's id must
      // become null, as does a missing target.
      const targetFolder =
        change.targetFolderId === DEFAULT_SPACE_ID ? null : (change.targetFolderId ?? null)
      const moves = [...before.projects]
        .filter(([, folderId]) => folderId === change.folderId)
        .map(([id]) => [id, targetFolder] as const)
      const after = withFolders(before, moves)
      return { after, target: 'space', shown: first(after, moves[0]?.[0] ?? '') ?? anyColumn }
    }
    default:
      // Stops compiling when a kind of change is added without a case here.
      return change satisfies never
  }
}

function withFolders(
  layout: BoardLayout,
  moves: readonly (readonly [projectId: string, folderId: string | null])[],
): BoardLayout {
  const projects = new Map(layout.projects)
  // An id that the layout doesn't know is skipped, so a move never adds a project.
  for (const [id, folderId] of moves) if (projects.has(id)) projects.set(id, folderId)
  return { ...layout, projects }
}

function columnLabel({ settings }: Basis): (column: KanbanColumn) => string {
  // Read once, so all labels of one preview are in the same language.
  const locale = settings.get().uiLocale
  return column => kanbanColumnLabel(column, (key, params) => t(locale, key, params))
}
