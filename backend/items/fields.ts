import type { Item, ItemChange, ItemField, ItemVersionSnapshot } from '../../shared/records'

// What the store does with each field of an item that can be changed. Every one has a column
// of its name among the items and stands in their summaries. The body alone does neither: it
// lies in a table of its own.
export const itemFields = {
  title: { column: 'plain', versioned: true, copied: true },
  body_format: { column: 'plain', versioned: true, copied: true },
  project_id: { column: 'plain', versioned: true, copied: true, reachesOthers: true },
  status: { column: 'plain', versioned: true, copied: true },
  priority: { column: 'plain', versioned: true, copied: true },
  due_date: { column: 'plain', versioned: true, copied: true },
  due_end_date: { column: 'plain', versioned: true, copied: true },
  scheduled_at: { column: 'plain', versioned: true, copied: true },
  scheduled_end_at: { column: 'plain', versioned: true, copied: true },
  all_day: { column: 'flag', versioned: true, copied: true },
  recurrence: { column: 'plain', versioned: false, copied: false },
  on_board: { column: 'flag', versioned: false, copied: true },
  labels: { column: 'list', versioned: true, copied: true },
  checklist: { column: 'list', versioned: true, copied: true, isContent: true },
  board_rank: { column: 'optional', versioned: false, copied: false },
  sidebar_rank: { column: 'plain', versioned: false, copied: false, isTreeOrder: true },
  sidebar_sort_order: { column: 'optional', versioned: false, copied: false, isTreeOrder: true },
  sidebar_folder_id: { column: 'plain', versioned: false, copied: true, reachesOthers: true },
  base_font_size_px: { column: 'plain', versioned: false, copied: true },
  layout_width: { column: 'plain', versioned: false, copied: true },
  language: { column: 'plain', versioned: true, copied: true },
  lang_pinned: { column: 'flag', versioned: true, copied: true },
  locked: { column: 'flag', versioned: false, copied: false, reachesOthers: true },
} as const satisfies { [Field in ItemColumn]: FieldRule<Field> }

export type ItemColumn = Exclude<ItemField, 'body'>

interface FieldRule<Field extends ItemColumn> {
  // A flag is kept as 0 or 1, a list as JSON. What is optional is left out of a record while
  // the column holds nothing.
  column: NonNullable<Item[Field]> extends boolean
    ? 'flag'
    : NonNullable<Item[Field]> extends unknown[]
      ? 'list'
      : 'plain' | 'optional'
  // Versions keep it, and each change of it: in their snapshot, or in a column like the title's.
  versioned: Field extends keyof ItemVersionSnapshot | 'title' | 'status' ? true : false
  // A duplicate takes it along.
  copied: boolean
  // Like the body it is hidden by a lock, and kept before another device's takes its place.
  isContent?: true
  // A new order in the tree is no change of the item itself.
  isTreeOrder?: true
  // With it changes more than this item shows.
  reachesOthers?: true
}

type Rules = typeof itemFields

// The fields as their columns hold them.
export type StoredFields = {
  [Field in ItemColumn]: {
    plain: Exclude<Item[Field], undefined>
    optional: NonNullable<Item[Field]> | null
    flag: number
    list: string
  }[Rules[Field]['column']]
}

export const itemColumns = Object.keys(itemFields) as ItemColumn[]

// The fields whose line in the table says what `wanted` says.
export function fieldsWith<const Wanted extends Partial<Record<RuleName, string | boolean>>>(
  wanted: Wanted,
) {
  return itemColumns.filter(field => {
    const rule: Partial<Record<string, unknown>> = itemFields[field]
    return Object.entries(wanted).every(([name, value]) => rule[name] === value)
  }) as { [Field in ItemColumn]: Rules[Field] extends Wanted ? Field : never }[ItemColumn][]
}

type RuleName = keyof FieldRule<ItemColumn>

// What a lock hides.
export const contentFields = ['body', ...fieldsWith({ isContent: true })] as const

const emptyValues = { plain: null, optional: null, flag: 0, list: '[]' }

// A new item before anything is given: what can't be empty always is.
export const emptyFields = Object.fromEntries(
  itemColumns.map(field => [field, emptyValues[itemFields[field].column]]),
) as unknown as StoredFields

export function toColumns(change: ItemChange): Partial<StoredFields> {
  const values: Record<string, unknown> = {}
  for (const field of itemColumns) {
    const value = change[field]
    if (value === undefined) continue
    const { column } = itemFields[field]
    values[field] =
      column === 'flag' ? Number(value) : column === 'list' ? JSON.stringify(value) : value
  }
  return values
}

export function fromColumns<Field extends ItemColumn>(
  row: Pick<StoredFields, Field>,
  fields: readonly Field[],
): Pick<Item, Field> {
  const values: Partial<Record<ItemColumn, unknown>> = {}
  for (const field of fields) {
    const value: unknown = row[field]
    const { column } = itemFields[field]
    if (column === 'optional' && value === null) continue
    values[field] =
      column === 'flag' ? value === 1 : column === 'list' ? parseList(value as string) : value
  }
  // Each value has the type that its line in the table names.
  return values as Pick<Item, Field>
}

// Lists are mostly empty: a store of many thousand items need not parse each.
function parseList(json: string): unknown {
  return json === '[]' ? [] : JSON.parse(json)
}
