import type { ItemField } from '../../shared/records'

// What of the store the user's devices share: each row of these tables is a record, and columns that
// make sense only together are one field of it (docs/sync.md: R3).

export type Check = (value: unknown) => boolean

const text: Check = value => typeof value === 'string'
const number: Check = value => typeof value === 'number'
// As the columns of lists hold it.
const list: Check = value => value === '[]' || (typeof value === 'string' && isJsonList(value))
// What came later than the table itself has to be optional: older records lack it.
const optional =
  (check: Check): Check =>
  value =>
    value === null || value === undefined || check(value)
const oneOf =
  (...values: string[]): Check =>
  value =>
    typeof value === 'string' && values.includes(value)

function isJsonList(text: string): boolean {
  try {
    return Array.isArray(JSON.parse(text))
  } catch {
    return false
  }
}

export type EntryKey = 'id' | 'name'

export interface Kind {
  table: string
  // By its name: its columns, and what they can hold.
  fields: Readonly<Record<string, Readonly<Record<string, Check>>>>
  text?: Readonly<Record<string, Check>>
  // Fields that are lists, each in a column of its name, and by what their entries are known: each entry
  // is changed by itself (docs/sync.md: E).
  lists?: Readonly<Record<string, EntryKey>>
  // Holds the column `body` of the text, under `item_id`.
  bodyTable?: string
  // Deleting it is a field, and it stands as long as something lies in it (D2).
  isPlace?: true
  // Names what it belongs to. What goes with that isn't deleted: it is there again if that comes back.
  owner?: string
}

const item = {
  table: 'items',
  fields: {
    made: {
      type: oneOf('task', 'note', 'diagram'),
      source_item_id: optional(text),
      created_at: text,
    },
    title: { title: text },
    // Its address is one in its project.
    place: { project_id: text, sidebar_folder_id: optional(text), slug: text },
    status: { status: text },
    priority: { priority: text },
    schedule: {
      due_date: optional(text),
      due_end_date: optional(text),
      scheduled_at: optional(text),
      scheduled_end_at: optional(text),
      all_day: number,
      recurrence: optional(text),
    },
    on_board: { on_board: number },
    labels: { labels: list },
    checklist: { checklist: list },
    board_rank: { board_rank: optional(text) },
    sidebar_rank: { sidebar_rank: text },
    sidebar_sort_order: { sidebar_sort_order: optional(number) },
    look: { base_font_size_px: optional(number), layout_width: optional(text) },
    language: { language: optional(text), lang_pinned: number },
    locked: { locked: number },
    trash: { deleted_at: optional(text) },
    updated_at: { updated_at: text },
  },
  text: { body_format: oneOf('html', 'text'), body: text },
  lists: { labels: 'name', checklist: 'id' },
  bodyTable: 'item_bodies',
} as const

type ItemColumn =
  | {
      [Name in keyof typeof item.fields]: keyof (typeof item.fields)[Name]
    }[keyof typeof item.fields]
  | keyof typeof item.text

const kinds = {
  // Whatever can be changed in an item reaches the other devices.
  item: item satisfies { fields: Record<Exclude<ItemField, ItemColumn>, unknown> },
  project: {
    table: 'projects',
    fields: {
      made: { created_at: text },
      name: { name: text },
      status: { status: oneOf('active', 'archived') },
      look: { color: text, icon: optional(text) },
      due: { due: optional(text) },
      place: { folder_id: optional(text) },
      sort_order: { sort_order: number },
      label_palette: { label_palette: optional(list) },
      updated_at: { updated_at: text },
    },
    text: { goal: optional(text), body: optional(text) },
    lists: { label_palette: 'name' },
    isPlace: true,
  },
  folder: {
    table: 'folders',
    fields: {
      name: { name: text },
      place: { parent_id: optional(text) },
      sort_order: { sort_order: number },
    },
    isPlace: true,
  },
  'item-folder': {
    table: 'item_folders',
    fields: {
      name: { name: text },
      place: { project_id: text, parent_id: optional(text) },
      sort_order: { sort_order: number },
    },
    isPlace: true,
  },
  template: {
    table: 'templates',
    fields: { name: { name: text }, made: { created_at: text } },
    text: { body: text },
  },
  file: {
    table: 'files',
    fields: {
      place: { item_id: text },
      name: { name: text },
      content: { kind: oneOf('copy', 'link'), mime: text, size: number, hash: optional(text) },
    },
    owner: 'item_id',
  },
  // By the hash of the picture.
  'destroyed-blob': {
    table: 'destroyed_blobs',
    fields: { time: { destroyed_at: text } },
  },
} satisfies Record<string, Kind>

export type KindName = keyof typeof kinds
export const kindNames = Object.keys(kinds) as KindName[]

export function kindNamed(name: KindName): Kind {
  return kinds[name]
}

// Settings of the board.
export const syncedSettings = ['kanbanBySpace', 'kanbanColumnsByProject', 'priorities'] as const
