import { z } from 'zod'
import { CHAT_PINNED_MAX, CHAT_REQUEST_MAX_CHARS, PAYLOAD_ID_MAX_CHARS } from '../limits'
import { cappedText, failFastArray, orderedIdsOverflow, withPayloadCap } from '../payload-caps'
import {
  ItemBodyFormatSchema,
  ItemStatusSchema,
  ItemTypeSchema,
  LabelNameSchema,
  normalizeItemType,
  PrioritySchema,
} from '../records'

// What the assistant proposes, and what crosses the bridge on the way there.

const CreateItemActionSchema = z.object({
  action: z.literal('create_item'),
  type: z.preprocess(normalizeItemType, ItemTypeSchema),
  title: z.string(),
  due_date: z.string().optional(),
  scheduled_at: z.string().optional(),
  all_day: z.boolean().optional(),
  project_id: z.string().optional(),
  priority: PrioritySchema.optional(),
  body: z.string().optional(),
  body_format: ItemBodyFormatSchema.optional(),
  status: ItemStatusSchema.optional(),
  // Names from the project's palette.
  labels: z.array(LabelNameSchema).optional(),
})

const text = z.string().nullable().optional()

const UpdateItemFieldsSchema = z
  .strictObject({
    title: z.string().optional(),
    body: text,
    status: ItemStatusSchema.optional(),
    due_date: text,
    due_end_date: text,
    scheduled_at: text,
    scheduled_end_at: text,
    all_day: z.boolean().optional(),
    priority: PrioritySchema.optional(),
    labels: z.array(LabelNameSchema).optional(),
  })
  .refine(
    fields => Object.values(fields).some(value => value !== undefined),
    'пустой патч — карточке «Изменить» нечего менять',
  )

export type UpdateItemFields = z.infer<typeof UpdateItemFieldsSchema>

const UpdateItemActionSchema = z.strictObject({
  action: z.literal('update_item'),
  id: z.string(),
  fields: UpdateItemFieldsSchema,
})

const CreateProjectActionSchema = z.object({
  action: z.literal('create_project'),
  name: z.string(),
  goal: z.string().optional(),
  due: z.string().optional(),
  color: z.string().optional(),
})

export const ActionSchema = z.discriminatedUnion('action', [
  CreateItemActionSchema,
  UpdateItemActionSchema,
  CreateProjectActionSchema,
])
export type AssistantAction = z.infer<typeof ActionSchema>

function cappedId(message: string) {
  return cappedText(PAYLOAD_ID_MAX_CHARS, message)
}

export const ChatRequestSchema = z.object({
  message: cappedText(CHAT_REQUEST_MAX_CHARS, 'сообщение чата длиннее допустимого'),
  projectId: cappedId('идентификатор проекта длиннее допустимого').optional(),
  workspaceFolderId: cappedId('идентификатор папки длиннее допустимого').optional(),
  mode: cappedId('режим чата длиннее допустимого').optional(),
  // What the user has before him: "this page".
  openItemId: cappedId('идентификатор элемента длиннее допустимого').optional(),
  pinnedItemIds: withPayloadCap(
    failFastArray(cappedId('идентификатор элемента длиннее допустимого')),
    orderedIdsOverflow(
      CHAT_PINNED_MAX,
      `закреплённых элементов больше ${CHAT_PINNED_MAX}`,
      'повтор закреплённого элемента',
    ),
  ).optional(),
})
export type ChatRequest = z.infer<typeof ChatRequestSchema>

const count = z.int().min(0)

// How full the context of one reply was.
const ChatContextFillSchema = z.object({
  contextTokens: count,
  budgetTokens: z.int().positive(),
  // A share of the budget means something only then.
  budgetApplied: z.boolean(),
  truncatedItems: count,
  totalItems: count,
  promptTokens: count.optional(),
  completionTokens: count.optional(),
})
export type ChatContextFill = z.infer<typeof ChatContextFillSchema>

const ChatResponseSchema = z.object({
  content: z.string(),
  actions: z.array(ActionSchema),
  // Every item the reply may depend on.
  sources: z.array(z.string()),
  // Those of them that the question was about. Absent: all.
  subjects: z.array(z.string()).optional(),
  actionRefusal: z.literal(true).optional(),
  // What the program itself says at the end of `content`.
  notice: z.string().optional(),
  contextFill: ChatContextFillSchema.optional(),
})
export type ChatResponse = z.infer<typeof ChatResponseSchema>

export const PendingActionSchema = z.object({
  actionId: z.string(),
  action: ActionSchema,
  createdAt: z.string(),
  // Where it may be applied, as the request that produced it was bounded. Records of
  // earlier versions lack it and are refused.
  allowedProjectIds: z.array(z.string()).optional(),
  spaceId: z.string().optional(),
  batchId: z.string().optional(),
  projectId: z.string().optional(),
  // Of the item that is to be changed: it may be in a project that isn't shown.
  title: z.string().optional(),
  credentialId: z.string().optional(),
  // What the model saw of each body it may change. Never sent by a page, never stored.
  sourceRevisions: z
    .record(z.string(), z.object({ kind: z.enum(['diagram-mermaid', 'text']), hash: z.string() }))
    .optional(),
})
export type PendingAction = z.infer<typeof PendingActionSchema>

export interface AppliedBatch {
  appliedCount: number
  undoToken: string
  // Titles of what was to be changed and is no longer there.
  gone: string[]
}
