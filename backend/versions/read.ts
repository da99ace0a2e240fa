import { sortByNewest } from '../../shared/items/version-order'
import type { ItemVersion, ItemVersionSnapshot } from '../../shared/records'
import type { Context } from '../context'
import { UserError } from '../errors'
import { fieldsWith } from '../items/fields'
import { type ItemRow, isGated } from '../items/rows'
import type { Store } from '../store/store'
import type { VersionRow } from './keep'

const withoutBody = `id, item_id, created_at, captured_at, kind, label, item_type, title, status,
  snapshot, convert_anchor`

// The active version's text is the item's own.
const body = `COALESCE(body, (
  SELECT item_bodies.body FROM items JOIN item_bodies ON item_bodies.item_id = items.id
  WHERE items.active_version_id = item_versions.id
)) AS body`

// Newest first. Bodies are read only where they are asked for.
export function listVersions(
  context: Context,
  item: ItemRow,
  options: { bodies: boolean },
): ItemVersion[] {
  const gated = isGated(context, item)
  const columns = options.bodies && !gated ? `${withoutBody}, ${body}` : withoutBody
  const rows = context.store.all<VersionRow>(
    `SELECT ${columns} FROM item_versions WHERE item_id = ?`,
    item.id,
  )
  return sortByNewest(rows).map(row => toVersion(row, item, gated))
}

export function requireVersion(store: Store, id: string): VersionRow {
  const row = store.get<VersionRow>(
    `SELECT ${withoutBody}, ${body} FROM item_versions
     WHERE id = ? AND item_id IN (SELECT id FROM items WHERE deleted_at IS NULL)`,
    id,
  )
  // The pages look for this beginning.
  if (!row) throw new UserError('Version not found')
  return row
}

export function toVersion(row: VersionRow, item: ItemRow, gated: boolean): ItemVersion {
  const { snapshot, convert_anchor, ...fields } = row
  const properties = JSON.parse(snapshot) as ItemVersionSnapshot
  if (gated) for (const field of fieldsWith({ isContent: true })) delete properties[field]
  const version: ItemVersion = { ...fields, snapshot: properties }
  // The way back to the document stands open only while the page is a text.
  if (convert_anchor === 1 && item.body_format === 'text') version.convert_anchor = true
  return version
}
