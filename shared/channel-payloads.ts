import { z } from 'zod'
import {
  BULK_PATCH_LABELS_MAX,
  boardReorderUpdatesOverflow,
  COLLECTION_MAX_IDS,
  cappedText,
  countOverflow,
  failFastArray,
  ITEM_BODY_MAX_CHARS,
  ITEM_CHECKLIST_MAX,
  ITEM_LABELS_MAX,
  ITEM_LABELS_UPDATE_MAX,
  ITEM_TITLE_MAX_CHARS,
  LABEL_NAME_UPDATE_MAX_CHARS,
  orderedIdsOverflow,
  PAYLOAD_ID_MAX_CHARS,
  REORDER_FOLDERS_MAX_IDS,
  reorderUpdatesOverflow,
  SCHEDULE_MOMENT_MAX_CHARS,
  withPayloadCap,
} from './payload-caps'
import {
  CappedChecklistItemSchema,
  CappedLabelSchema,
  type Item,
  ItemBodyFormatSchema,
  ItemChangeSchema,
  type ItemType,
  ItemTypeSchema,
  type Project,
  type ProjectFolder,
  type ProjectItemFolder,
} from './records'
import { SLUG_ID_RE } from './spaces'

function cappedId(kind: string) {
  return cappedText(PAYLOAD_ID_MAX_CHARS, `идентификатор ${kind} длиннее допустимого`)
}

export const CappedProjectId = cappedId('проекта')
export const CappedFolderId = cappedId('папки')
export const CappedItemId = cappedId('элемента')
// A task's status is the id of its column. Neither it nor the priority is ever empty.
export const CappedColumnId = cappedId('колонки').min(1)
const CappedPriorityId = cappedId('приоритета').min(1)

export const ProjectIdSchema = CappedProjectId.regex(
  SLUG_ID_RE,
  'Недопустимый идентификатор проекта',
)
export const ItemIdSchema = CappedItemId.regex(SLUG_ID_RE, 'Недопустимый идентификатор элемента')

// Projects and workspace folders

export const ProjectCreatePayload = z.object({
  name: z.string(),
  goal: z.string().optional(),
  color: z.string().optional(),
  icon: z.string().optional(),
  due: z.string().optional(),
  folder_id: CappedFolderId.nullable().optional(),
})

export const ProjectUpdatePayload = z.object({
  id: CappedProjectId,
  name: z.string().optional(),
  color: z.string().optional(),
  goal: z.string().nullable().optional(),
  body: z.string().nullable().optional(),
  icon: z.string().nullable().optional(),
  due: z.string().nullable().optional(),
  folder_id: CappedFolderId.nullable().optional(),
  label_palette: failFastArray(CappedLabelSchema).optional(),
})

// Folders are flat: only null is taken as a parent.
export const FolderCreatePayload = z.object({ name: z.string(), parent_id: z.null().optional() })

export const FolderUpdatePayload = z.object({
  id: CappedFolderId,
  name: z.string().optional(),
  parent_id: z.null().optional(),
})

const position = z.int().min(0).optional()

export const FolderMovePayload = z.object({
  id: CappedFolderId,
  parent_id: z.null(),
  index: position,
})

export const ProjectsReorderPayload = z.object({
  updates: withPayloadCap(
    failFastArray(
      z.object({
        folder_id: CappedFolderId.nullable(),
        project_ids: failFastArray(CappedProjectId),
      }),
    ),
    reorderUpdatesOverflow,
  ),
})

const folderOrder = withPayloadCap(
  failFastArray(CappedFolderId),
  orderedIdsOverflow(
    REORDER_FOLDERS_MAX_IDS,
    `папок в перестановке больше ${REORDER_FOLDERS_MAX_IDS}`,
    'идентификатор папки повторяется в перестановке',
  ),
)

export const FoldersReorderPayload = z.object({ folder_ids: folderOrder })

// Folders inside a project

export const ItemFolderCreatePayload = z.object({
  project_id: ProjectIdSchema,
  name: z.string(),
  parent_id: CappedFolderId.nullable().optional(),
})

export const ItemFolderUpdatePayload = z.object({
  project_id: ProjectIdSchema,
  id: CappedFolderId,
  name: z.string().optional(),
})

export const ItemFoldersReorderPayload = z.object({
  project_id: ProjectIdSchema,
  folder_ids: folderOrder,
})

export const ItemFolderMovePayload = z.object({
  project_id: ProjectIdSchema,
  target_project_id: ProjectIdSchema.optional(),
  id: CappedFolderId,
  parent_id: CappedFolderId.nullable(),
  index: position,
})

// Items

export const CappedTitle = cappedText(ITEM_TITLE_MAX_CHARS, 'заголовок длиннее допустимого')
export const CappedBody = cappedText(ITEM_BODY_MAX_CHARS, 'тело элемента длиннее допустимого')

const checklist = withPayloadCap(
  failFastArray(CappedChecklistItemSchema),
  countOverflow(ITEM_CHECKLIST_MAX, `пунктов чек-листа больше ${ITEM_CHECKLIST_MAX}`),
)

export const ItemCreatePayload = z.object({
  type: ItemTypeSchema,
  title: CappedTitle,
  project_id: CappedProjectId,
  body: CappedBody.optional(),
  body_format: ItemBodyFormatSchema.optional(),
  status: CappedColumnId.optional(),
  priority: CappedPriorityId.optional(),
  due_date: z.string().optional(),
  due_end_date: z.string().optional(),
  scheduled_at: z.string().optional(),
  scheduled_end_at: z.string().optional(),
  all_day: z.boolean().optional(),
  labels: withPayloadCap(
    failFastArray(CappedLabelSchema),
    countOverflow(ITEM_LABELS_MAX, `меток у элемента больше ${ITEM_LABELS_MAX}`),
  ).optional(),
  checklist: checklist.optional(),
  // False: the body is stored without a date before it.
  prepend_note_date: z.boolean().optional(),
  sidebar_folder_id: CappedFolderId.nullable().optional(),
  // The page whose content this one is made from.
  source_item_id: CappedItemId.optional(),
})

const UpdatedLabelSchema = z.object({
  name: z.string().min(1).max(LABEL_NAME_UPDATE_MAX_CHARS, 'имя метки длиннее допустимого'),
  color: z.string().max(PAYLOAD_ID_MAX_CHARS, 'цвет метки длиннее допустимого'),
})

// Only a lock is set by a request of its own.
export const ItemUpdatePayload = ItemChangeSchema.omit({ locked: true }).extend({
  id: CappedItemId,
  title: CappedTitle.optional(),
  // Absent: leave it; null: empty it.
  body: CappedBody.nullable().optional(),
  project_id: CappedProjectId.optional(),
  status: CappedColumnId.optional(),
  priority: CappedPriorityId.optional(),
  labels: withPayloadCap(
    failFastArray(UpdatedLabelSchema),
    countOverflow(ITEM_LABELS_UPDATE_MAX, `меток у элемента больше ${ITEM_LABELS_UPDATE_MAX}`),
  ).optional(),
  checklist: checklist.optional(),
  sidebar_folder_id: CappedFolderId.nullable().optional(),
})

const itemOrder = withPayloadCap(
  failFastArray(CappedItemId),
  countOverflow(COLLECTION_MAX_IDS, `элементов в перестановке больше ${COLLECTION_MAX_IDS}`),
)

export const SidebarReorderPayload = z.object({
  project_id: CappedProjectId,
  folder_id: CappedFolderId.nullable(),
  item_ids: itemOrder,
})

// Moves one item, in one step with the order of the place where it goes. With the place where
// it stood, and the order from before the move, the same request takes the move back.
export const MoveToFolderPayload = z.object({
  item_id: CappedItemId,
  folder_id: CappedFolderId.nullable(),
  // Only for another project.
  project_id: CappedProjectId.optional(),
  // All items of the target list in their new order, this one among them. Absent: it comes
  // last. Items that meanwhile stand elsewhere are passed over.
  item_ids: itemOrder.optional(),
})

export const MoveToTreePayload = z.object({
  id: CappedItemId,
  project_id: CappedProjectId,
  folder_id: CappedFolderId.nullable(),
  clear_schedule: z.boolean().optional(),
  // Gestures set it: what they showed may be out of date.
  require_no_recurrence: z.boolean().optional(),
})

export const BoardReorderPayload = z.object({
  updates: withPayloadCap(
    failFastArray(
      z.object({
        status: CappedColumnId,
        item_ids: failFastArray(cappedId('карточки')),
      }),
    ),
    boardReorderUpdatesOverflow,
  ),
})

export const BoardBulkPatchSchema = z.object({
  status: CappedColumnId.optional(),
  priority: CappedPriorityId.optional(),
  labels: withPayloadCap(
    failFastArray(CappedLabelSchema),
    countOverflow(BULK_PATCH_LABELS_MAX, `меток в патче больше ${BULK_PATCH_LABELS_MAX}`),
  ).optional(),
})

const bunchOverflow = countOverflow(
  COLLECTION_MAX_IDS,
  `элементов в пачке больше ${COLLECTION_MAX_IDS}`,
)

export const BulkUpdatePayload = z.object({
  updates: withPayloadCap(
    failFastArray(z.object({ id: CappedItemId, patch: BoardBulkPatchSchema }), { min: 1 }),
    bunchOverflow,
  ),
})

export const ItemIdsPayload = z.object({
  ids: withPayloadCap(failFastArray(CappedItemId, { min: 1 }), bunchOverflow),
})

const moment = cappedText(SCHEDULE_MOMENT_MAX_CHARS, 'момент расписания длиннее допустимого').pipe(
  z.iso.datetime({ abort: true }),
)

export const ScheduleSetPayload = z.discriminatedUnion('all_day', [
  z.strictObject({
    all_day: z.literal(true),
    due_date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/, 'Ожидается дата YYYY-MM-DD'),
  }),
  z
    .strictObject({ all_day: z.literal(false), scheduled_at: moment, scheduled_end_at: moment })
    .refine(
      slot => Date.parse(slot.scheduled_end_at) > Date.parse(slot.scheduled_at),
      'Конец слота раньше начала',
    ),
])
export type ScheduleSetPayload = z.infer<typeof ScheduleSetPayload>

export type ScheduleSnapshot = {
  due_date: string | null
  due_end_date: string | null
  scheduled_at: string | null
  scheduled_end_at: string | null
  recurrence: string | null
  all_day: boolean
}

// What lists answer

export type TodayItem = Pick<
  Item,
  | 'id'
  | 'title'
  | 'type'
  | 'body_format'
  | 'due_date'
  | 'scheduled_at'
  | 'all_day'
  | 'project_id'
  | 'locked'
  | 'sidebar_sort_order'
  | 'sidebar_rank'
  | 'sidebar_folder_id'
> & { project_name: string; project_color: string; status?: string }

export interface TodayData {
  date: string
  notesByProject: Record<string, TodayItem[]>
  diagramsByProject?: Record<string, TodayItem[]>
  itemFoldersByProject?: Record<string, ProjectItemFolder[]>
  projects: Project[]
  archived: Project[]
  folders: ProjectFolder[]
  // What each project's board shows; a missing project has none.
  boardCountsByProject?: Record<string, number>
}

export type CalendarEvent = Pick<
  Item,
  | 'id'
  | 'title'
  | 'type'
  | 'due_date'
  | 'due_end_date'
  | 'scheduled_at'
  | 'scheduled_end_at'
  | 'all_day'
  | 'status'
  | 'priority'
  | 'project_id'
  | 'on_board'
  | 'recurrence'
> & { project_name: string; project_color: string; locked: boolean }

export interface SearchHit {
  kind: 'item' | 'project'
  id: string
  title: string
  type: string
  status?: string | null
  project_id?: string | null
  project_name?: string | null
  excerpt?: string | null
}

export interface ItemLinkRow {
  id: string
  slug: string
  title: string
  type: ItemType
  project_id: string
  project_name: string
}

export interface RecentItem {
  id: string
  title: string
  type: ItemType
  status: string
  updated_at: string
  project_id: string
  project_name: string
  project_color: string
}

export interface LinkGraphNode {
  id: string
  // Steps from the focus.
  depth: number
  type: ItemType
  body_format: 'html' | 'text'
  language: string
  title: string
  project_name: string
  locked: boolean
  snippet?: string
  updated_at: string
  out_count: number
  in_count: number
  // The graph leaves out some of its links.
  has_more: boolean
}

export interface LinkGraph {
  center: string
  nodes: LinkGraphNode[]
  // The source's body refers to the target.
  edges: { source: string; target: string }[]
}

// What board and tree are narrowed to.
export type Scope =
  { kind: 'all' } | { kind: 'folder'; folderId: string } | { kind: 'project'; projectId: string }

export const SCOPE_ALL: Scope = { kind: 'all' }

export type LegacySelection =
  { kind: 'workspace-folder'; folderId: string } | { kind: 'project'; projectId: string } | null

export function legacySelectionFromScope(scope: Scope): LegacySelection {
  switch (scope.kind) {
    case 'folder':
      return { kind: 'workspace-folder', folderId: scope.folderId }
    case 'project':
      return { kind: 'project', projectId: scope.projectId }
    case 'all':
      return null
    default:
      return scope satisfies never
  }
}
