import { z } from 'zod'
import { PAGE_CODE_LANGUAGES } from './code/languages'
import { ITEM_CHECKLIST_TEXT_MAX_CHARS, LABEL_NAME_MAX_CHARS, PAYLOAD_ID_MAX_CHARS } from './limits'

// The records of the workspace as they are stored and answered. They carry no caps:
// what older data holds must stay readable, whatever its size.

export const ItemTypeSchema = z.enum(['task', 'note', 'diagram'])
export type ItemType = z.infer<typeof ItemTypeSchema>

// A rich document, or a text kept as it is typed.
export const ItemBodyFormatSchema = z.enum(['html', 'text'])
export type ItemBodyFormat = z.infer<typeof ItemBodyFormatSchema>

const TextPageLanguageSchema = z.enum(PAGE_CODE_LANGUAGES)

const ItemLayoutWidthSchema = z.enum(['column', 'full'])
export type ItemLayoutWidth = z.infer<typeof ItemLayoutWidthSchema>

// The id of a board column, and of a priority level.
export const ItemStatusSchema = z.string().min(1)
export const PrioritySchema = z.string().min(1)
// A repetition as JSON text.
const RecurrenceSchema = z.string().nullable().optional()

const LabelSchema = z.object({ name: z.string().min(1), color: z.string() })
export type Label = z.infer<typeof LabelSchema>

export function labelNameUpTo(maxChars: number) {
  return z.string().max(maxChars, 'имя метки длиннее допустимого')
}

export const LabelNameSchema = labelNameUpTo(LABEL_NAME_MAX_CHARS).min(1)

// How labels are written.
export const CappedLabelSchema = z.object({
  name: LabelNameSchema,
  color: z.string().max(PAYLOAD_ID_MAX_CHARS, 'цвет метки длиннее допустимого'),
})

const ChecklistItemSchema = z.object({
  id: z.string().min(1),
  text: z.string().min(1),
  done: z.boolean(),
})
export type ChecklistItem = z.infer<typeof ChecklistItemSchema>

export const CappedChecklistItemSchema = z.object({
  id: z.string().min(1).max(PAYLOAD_ID_MAX_CHARS, 'идентификатор пункта длиннее допустимого'),
  text: z
    .string()
    .min(1)
    .max(ITEM_CHECKLIST_TEXT_MAX_CHARS, 'текст пункта чек-листа длиннее допустимого'),
  done: z.boolean(),
})

const HistoryEntrySchema = z.object({
  date: z.string(),
  change: z.string(),
  // The full time where it is known.
  at: z.string().optional(),
})

const nullableText = z.string().nullable().optional()

const ItemSchema = z.object({
  id: z.string(),
  // Part of the item's address: unique in its project, not changed with the title.
  slug: z.string().min(1).max(64),
  type: ItemTypeSchema,
  title: z.string(),
  // Absent: not loaded. Null: hidden by a page lock, or empty. A body that is not
  // loaded must never be written back as an empty one.
  body: nullableText,
  body_format: ItemBodyFormatSchema.optional(),
  project_id: z.string(),
  status: ItemStatusSchema,
  priority: PrioritySchema,
  due_date: nullableText,
  due_end_date: nullableText,
  scheduled_at: nullableText,
  scheduled_end_at: nullableText,
  recurrence: RecurrenceSchema,
  all_day: z.boolean(),
  // On the board, else in the project's tree.
  on_board: z.boolean(),
  labels: z.array(LabelSchema).optional(),
  checklist: z.array(ChecklistItemSchema).optional(),
  // Derived from the body, never written.
  links: z.array(z.string()).optional(),
  history: z.array(HistoryEntrySchema).optional(),
  active_version_id: nullableText,
  board_rank: z.string().optional(),
  sidebar_sort_order: z.number().optional(),
  sidebar_rank: z.string().optional(),
  sidebar_folder_id: nullableText,
  base_font_size_px: z.int().min(8).max(96).nullable().optional(),
  layout_width: ItemLayoutWidthSchema.nullable().optional(),
  language: TextPageLanguageSchema.nullable().optional(),
  // The language was chosen by hand: it is not detected any more.
  lang_pinned: z.boolean().optional(),
  locked: z.boolean().optional(),
  created_at: z.string(),
  updated_at: z.string(),
  file_path: nullableText,
})
export type Item = z.infer<typeof ItemSchema>
export type ItemSummary = Omit<Item, 'body' | 'history'>

// What a change can set: all that the program doesn't set or work out itself. An absent
// field stays as it is; null clears it.
export const ItemChangeSchema = ItemSchema.omit({
  id: true,
  slug: true,
  type: true,
  links: true,
  history: true,
  active_version_id: true,
  created_at: true,
  updated_at: true,
  file_path: true,
}).partial()
export type ItemChange = z.infer<typeof ItemChangeSchema>
export type ItemField = keyof ItemChange

const ItemVersionKindSchema = z.enum(['auto', 'named', 'restore_point'])

const ItemVersionSnapshotSchema = z.object({
  priority: z.string().optional(),
  due_date: nullableText,
  due_end_date: nullableText,
  scheduled_at: nullableText,
  scheduled_end_at: nullableText,
  all_day: z.boolean().optional(),
  project_id: z.string().optional(),
  checklist: z.array(ChecklistItemSchema).optional(),
  labels: z.array(LabelSchema).optional(),
  // Only in old versions: tags became labels.
  tags: z.array(z.string()).optional(),
  body_format: ItemBodyFormatSchema.optional(),
  language: TextPageLanguageSchema.nullable().optional(),
  lang_pinned: z.boolean().optional(),
})
export type ItemVersionSnapshot = z.infer<typeof ItemVersionSnapshotSchema>

const ItemVersionSchema = z.object({
  id: z.string(),
  item_id: z.string(),
  // Orders the versions.
  created_at: z.string(),
  // The clock at the capture; none: nothing merges into this version.
  captured_at: nullableText,
  kind: ItemVersionKindSchema,
  label: nullableText,
  item_type: ItemTypeSchema,
  title: z.string(),
  body: nullableText,
  status: nullableText,
  snapshot: ItemVersionSnapshotSchema.optional(),
  // Made when the page became a text and lost content by it.
  convert_anchor: z.boolean().optional(),
})
export type ItemVersion = z.infer<typeof ItemVersionSchema>

const ProjectSchema = z.object({
  id: z.string(),
  name: z.string(),
  goal: nullableText,
  body: nullableText,
  status: z.enum(['active', 'archived']),
  color: z.string(),
  icon: nullableText,
  due: nullableText,
  // The space; none: the default one.
  folder_id: nullableText,
  sort_order: z.number().optional(),
  label_palette: z.array(LabelSchema).optional(),
  created_at: z.string(),
  updated_at: z.string(),
  file_path: nullableText,
  // Known on this device only.
  origin: z.enum(['demo', 'demo-kept']).nullable().optional(),
})
export type Project = z.infer<typeof ProjectSchema>

const ProjectFolderSchema = z.object({
  id: z.string(),
  name: z.string(),
  sort_order: z.number(),
  parent_id: nullableText,
})
export type ProjectFolder = z.infer<typeof ProjectFolderSchema>

const ProjectItemFolderSchema = z.object({
  id: z.string(),
  project_id: z.string(),
  name: z.string(),
  sort_order: z.number(),
  parent_id: nullableText,
})
export type ProjectItemFolder = z.infer<typeof ProjectItemFolderSchema>

export const DEFAULT_ITEM_TITLES: Record<ItemType, string> = {
  note: 'Новая страница',
  diagram: 'Новая схема',
  task: 'Новая задача',
}

export function toItemSummary({ body: _body, history: _history, ...summary }: Item): ItemSummary {
  return summary
}

// A task is a page too: it has a body and opens in the document editor.
export function isPage(item: Pick<Item, 'type'>): boolean {
  return item.type === 'note' || item.type === 'task'
}

export function isTextPage(item: Pick<Item, 'type' | 'body_format'>): boolean {
  return isPage(item) && item.body_format === 'text'
}

export const NEW_ITEM_ID_RE = /^[ndt]_[a-z0-9]{16,32}$/

// For whoever asks for an item: by it a request that is repeated is known.
export function newItemId(type: ItemType): string {
  return `${type[0]}_${crypto.randomUUID().replaceAll('-', '')}`
}

// Where only an id is known.
export function editorKindFromId(id: string): 'diagram' | 'note' {
  return id.startsWith('d_') ? 'diagram' : 'note'
}

// Meeting notes became pages.
export function normalizeItemType(raw: unknown): unknown {
  return raw === 'meeting' ? 'note' : raw
}
