import type { Item, ItemSummary } from '../../shared/records'
import type { Basis } from '../basis'

import { UserError } from '../errors'
import type { Store } from '../store/store'
import { fromColumns, itemColumns, itemFields, type StoredFields } from './fields'
import { linkedIds } from './links'

// An item as its table holds it.
export interface ItemRow extends StoredFields {
  row: number
  id: string
  slug: string
  type: Item['type']
  active_version_id: string | null
  source_item_id: string | null
  created_at: string
  updated_at: string
  deleted_at: string | null
  deletion_id: string | null
}

// An item that exists for everybody: not in the trash.
export function findItem(store: Store, id: string): ItemRow | undefined {
  return store.get<ItemRow>('SELECT * FROM items WHERE id = ? AND deleted_at IS NULL', id)
}

export function requireItem(store: Store, id: string): ItemRow {
  const row = findItem(store, id)
  if (!row) throw new UserError('refusal.noItem')
  return row
}

// For whatever reads or changes what the item holds.
export function requireOpenItem(
  context: Pick<Basis, 'store' | 'unlockedItems'>,
  id: string,
): ItemRow {
  const item = requireItem(context.store, id)
  if (isGated(context, item)) throw new UserError('refusal.pageLockedRetry')
  return item
}

// A page with a lock whose password was not given in this run: its content stays hidden.
export function isGated(
  context: Pick<Basis, 'unlockedItems'>,
  row: Pick<ItemRow, 'id' | 'locked'>,
): boolean {
  return row.locked === 1 && !context.unlockedItems.has(row.id)
}

const openFields = itemColumns.filter(field => !('isContent' in itemFields[field]))

function toSummary(context: Pick<Basis, 'unlockedItems'>, row: ItemRow): ItemSummary {
  return {
    id: row.id,
    slug: row.slug,
    type: row.type,
    active_version_id: row.active_version_id,
    created_at: row.created_at,
    updated_at: row.updated_at,
    ...fromColumns(row, isGated(context, row) ? openFields : itemColumns),
  }
}

// The whole item. `body` null always means hidden, never empty.
// `body` is given by a caller that has just stored it.
export function toItem(
  context: Pick<Basis, 'store' | 'unlockedItems'>,
  row: ItemRow,
  body?: string,
): Item {
  const summary = toSummary(context, row)
  if (isGated(context, row)) return { ...summary, body: null }
  return {
    ...summary,
    links: linkedIds(context.store, row.id),
    body: body ?? readBody(context.store, row.id),
  }
}

export function readItem(context: Basis, id: string): Item {
  return toItem(context, requireItem(context.store, id))
}

export function readBody(store: Store, id: string): string {
  const row = store.get<{ body: string }>('SELECT body FROM item_bodies WHERE item_id = ?', id)
  return row?.body ?? ''
}
