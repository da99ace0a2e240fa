import { z } from 'zod'
import {
  BULK_PATCH_LABELS_MAX,
  COLLECTION_MAX_IDS,
  ITEM_CHECKLIST_MAX,
  ITEM_LABELS_MAX,
  ITEM_LABELS_UPDATE_MAX,
  LABEL_NAME_UPDATE_MAX_CHARS,
  SCHEDULE_MOMENT_MAX_CHARS,
} from '../limits'
import {
  boardReorderUpdatesOverflow,
  CappedBody,
  CappedColumnId,
  CappedFolderId,
  CappedItemId,
  CappedProjectId,
  CappedTitle,
  cappedId,
  cappedText,
  countOverflow,
  failFastArray,
  withPayloadCap,
} from '../payload-caps'
import {
  CappedChecklistItemSchema,
  CappedLabelSchema,
  ItemBodyFormatSchema,
  ItemChangeSchema,
  ItemTypeSchema,
  labelNameUpTo,
  NEW_ITEM_ID_RE,
} from '../records'

// What pages send to change items.

const CappedPriorityId = cappedId('приоритета').min(1)

const checklist = withPayloadCap(
  failFastArray(CappedChecklistItemSchema),
  countOverflow(ITEM_CHECKLIST_MAX, `пунктов чек-листа больше ${ITEM_CHECKLIST_MAX}`),
)

export const ItemCreatePayload = z.object({
  // Chosen by the page, which may not hear the answer: asked again, it gets the same item.
  id: z.string().regex(NEW_ITEM_ID_RE).optional(),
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

const UpdatedLabelSchema = CappedLabelSchema.extend({
  name: labelNameUpTo(LABEL_NAME_UPDATE_MAX_CHARS).min(1),
})

const updatedLists = {
  labels: withPayloadCap(
    failFastArray(UpdatedLabelSchema),
    countOverflow(ITEM_LABELS_UPDATE_MAX, `меток у элемента больше ${ITEM_LABELS_UPDATE_MAX}`),
  ).optional(),
  checklist: checklist.optional(),
}

// Only a lock is set by a request of its own.
export const ItemUpdatePayload = ItemChangeSchema.omit({ locked: true }).extend({
  id: CappedItemId,
  title: CappedTitle.optional(),
  // Absent: leave it; null: empty it.
  body: CappedBody.nullable().optional(),
  project_id: CappedProjectId.optional(),
  status: CappedColumnId.optional(),
  priority: CappedPriorityId.optional(),
  ...updatedLists,
  sidebar_folder_id: CappedFolderId.nullable().optional(),
  // The lists that were changed as they stood before.
  began: z.object(updatedLists).optional(),
  // For a step that is taken back: date and place as it left them. What was changed again since stays.
  left: ItemChangeSchema.pick({
    due_date: true,
    due_end_date: true,
    scheduled_at: true,
    scheduled_end_at: true,
    all_day: true,
    recurrence: true,
    on_board: true,
    status: true,
    board_rank: true,
    project_id: true,
    sidebar_folder_id: true,
    sidebar_rank: true,
    sidebar_sort_order: true,
  }).optional(),
  // The mark of the stored text that the new body began from.
  began_from: z.string().max(64).optional(),
  // The new body goes on with so many last letters of that text.
  body_end: z.number().int().positive().optional(),
  // That text itself. Long pages wait with it until the backend asks.
  began_text: CappedBody.optional(),
})

const itemOrder = withPayloadCap(
  failFastArray(CappedItemId),
  countOverflow(COLLECTION_MAX_IDS, `элементов в перестановке больше ${COLLECTION_MAX_IDS}`),
)

export const SidebarReorderPayload = z.object({
  project_id: CappedProjectId,
  folder_id: CappedFolderId.nullable(),
  item_ids: itemOrder,
  // The one that the user has moved: the others keep the order that they have by now.
  dragged: CappedItemId.optional(),
})

// Moves one item, in one step with the order of the place where it goes. With the place where
// it stood, and the order from before the move, the same request takes the move back.
export const MoveToFolderPayload = z.object({
  item_id: CappedItemId,
  // For a move that is taken back: where it has put the item. Moved on since, it stays there.
  left: z.object({ project_id: CappedProjectId, folder_id: CappedFolderId.nullable() }).optional(),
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
  // The cards that the user has moved, with the columns that they stood in. Only these change
  // their place. Absent: each listed card comes into its column.
  dragged: withPayloadCap(
    failFastArray(z.object({ id: CappedItemId, from: CappedColumnId })),
    countOverflow(COLLECTION_MAX_IDS, `карточек в перестановке больше ${COLLECTION_MAX_IDS}`),
  ).optional(),
})

const BoardBulkPatchSchema = z.object({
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
    failFastArray(
      z.object({
        id: CappedItemId,
        patch: BoardBulkPatchSchema,
        // The labels as they stood before.
        began: BoardBulkPatchSchema.pick({ labels: true }).optional(),
      }),
      { min: 1 },
    ),
    bunchOverflow,
  ),
})

export const ItemIdsPayload = z.object({
  ids: withPayloadCap(failFastArray(CappedItemId, { min: 1 }), bunchOverflow),
})

export const ScheduleMoment = cappedText(
  SCHEDULE_MOMENT_MAX_CHARS,
  'момент расписания длиннее допустимого',
).pipe(z.iso.datetime({ abort: true }))

export const ScheduleSetPayload = z.discriminatedUnion('all_day', [
  z.strictObject({
    all_day: z.literal(true),
    due_date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/, 'Ожидается дата YYYY-MM-DD'),
  }),
  z
    .strictObject({
      all_day: z.literal(false),
      scheduled_at: ScheduleMoment,
      scheduled_end_at: ScheduleMoment,
    })
    .refine(
      slot => Date.parse(slot.scheduled_end_at) > Date.parse(slot.scheduled_at),
      'Конец слота раньше начала',
    ),
])
export type ScheduleSetPayload = z.infer<typeof ScheduleSetPayload>
