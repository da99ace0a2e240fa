import { type Check, type KindName, kindNamed, kindNames } from '../../store/synced-tables'
import type { LiveState, Value } from '../merge'

// The rows of the store's tables as values of a record.

export type Columns = Record<string, string | number | null>

// What the tables say of a record.
export interface TableValues {
  fields: Record<string, Value>
  text: Value | null
}

// "item/n_…". The ids of settings and lost texts belong to no table.
export function kindOf(id: string): KindName | null {
  const name = id.slice(0, id.indexOf('/'))
  return kindNames.find(each => each === name) ?? null
}

export function ownId(id: string): string {
  return id.slice(id.indexOf('/') + 1)
}

export function valuesOf(name: KindName, row: Columns): TableValues {
  const kind = kindNamed(name)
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
  const kind = kindNamed(name)
  const columns: Columns = {}
  const parts = Object.entries(kind.fields).map(
    ([field, checks]) => [live.fields[field]?.value, checks] as const,
  )
  if (kind.text) parts.push([live.text?.value, kind.text])
  for (const [value, checks] of parts) {
    // The record is older than this field.
    if (value === undefined && Object.values(checks).every(check => check(undefined))) continue
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
    for (const [column, check] of Object.entries(checks)) {
      const part = value[column]
      if (!check(part)) return null
      // The checks let nothing else through.
      columns[column] = (part ?? null) as Columns[string]
    }
  }
  return columns
}
