import { z } from 'zod'
import { KanbanSettingsSchema } from '../board/columns'
import { CappedFolderId, CappedProjectId } from '../payload-caps'
import { KanbanSelectedListSchema } from '../projects/spaces'
import { request } from './channel'
import { ProjectsReorderPayload } from './projects'

// What would happen to the cards of a board.
export interface RemapPreview {
  // Cards that lose their column, and where they would go.
  count: number
  targetColumnLabel: string
  // Cards whose completed state would change with the done column.
  doneShift?: { fromLabel: string; toLabel: string; affected: number }
}

export const kanbanChannels = {
  'kanban:remap-preflight': request(
    z.discriminatedUnion('kind', [
      z.object({
        kind: z.literal('move-project'),
        projectId: CappedProjectId,
        targetFolderId: CappedFolderId.nullable(),
      }),
      z.object({ kind: z.literal('reorder-projects'), ...ProjectsReorderPayload.shape }),
      z.object({
        kind: z.literal('set-project-columns'),
        projectId: CappedProjectId,
        columns: KanbanSelectedListSchema,
        // What the user has changed, here and below.
        began: KanbanSelectedListSchema.optional(),
      }),
      z.object({
        kind: z.literal('edit-columns'),
        spaceId: CappedFolderId,
        next: KanbanSettingsSchema,
        began: KanbanSettingsSchema.optional(),
      }),
      z.object({
        kind: z.literal('delete-space'),
        folderId: CappedFolderId,
        targetFolderId: CappedFolderId.nullable().optional(),
      }),
    ]),
  ).answers<RemapPreview>(),
}
