import type { LiveState, Value } from '../merge'

// What of the store is a record, and which columns make one field (R3). The triggers that note
// changes name the same fields.

type Check = (value: Value | undefined) => boolean

const text: Check = value => typeof value === 'string'
const number: Check = value => typeof value === 'number'
// As the columns of lists hold it.
const list: Check = value => value === '[]' || (typeof value === 'string' && isJsonList(value))
const optional =
  (check: Check): Check =>
  value =>
    value === null || check(value)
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

export interface Kind {
  table: string
  // By its name: its columns, and what they can hold.
  fields: Readonly<Record<string, Readonly<Record<string, Check>>>>
  text?: Readonly<Record<string, Check>>
  // Deleting it is a field, and it stands as long as something lies in it (D2).
  isPlace?: true
}

const kinds = {
  item: {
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
  },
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
  },
} satisfies Record<string, Kind>

export type KindName = keyof typeof kinds
export const kindNames = Object.keys(kinds) as KindName[]

export type Columns = Record<string, string | number | null>

// What the tables say of a record.
export interface TableValues {
  fields: Record<string, Value>
  text: Value | null
}

// "item/n_…". The ids of settings and lost texts belong to no table.
export function kindOf(id: string): KindName | null {
  const name = id.slice(0, id.indexOf('/'))
  return Object.hasOwn(kinds, name) ? (name as KindName) : null
}

export function ownId(id: string): string {
  return id.slice(id.indexOf('/') + 1)
}

export function kindNamed(name: KindName): Kind {
  return kinds[name]
}

export function valuesOf(name: KindName, row: Columns): TableValues {
  const kind: Kind = kinds[name]
  const fields: TableValues['fields'] = {}
  for (const field in kind.fields) fields[field] = partOf(row, kind.fields[field]!)
  return { fields, text: kind.text ? partOf(row, kind.text) : null }
}

function partOf(row: Columns, columns: Readonly<Record<string, Check>>): Value {
  const part: Columns = {}
  for (const column in columns) part[column] = row[column] ?? null
  return part
}

// null: a newer version of the program wrote something that this one can't show.
export function columnsOf(name: KindName, live: LiveState): Columns | null {
  const kind: Kind = kinds[name]
  const columns: Columns = {}
  const parts = Object.entries(kind.fields).map(
    ([field, checks]) => [live.fields[field]?.value, checks] as const,
  )
  if (kind.text) parts.push([live.text?.value, kind.text])
  for (const [value, checks] of parts) {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
    for (const [column, check] of Object.entries(checks)) {
      const part = value[column]
      if (!check(part)) return null
      // The checks let nothing else through.
      columns[column] = part as Columns[string]
    }
  }
  return columns
}
