/*
 * Reads versions from the database and shapes them for the pages. A version's text is found in one
 * of two places: among the stored texts, or, for the active version, in the item itself. Lists
 * carry no bodies; the history adds a key and a preview of each text, taken from the packed row or
 * worked out on the spot. For a gated item the content fields, keys and previews are left out.
 */
import type { HistoryVersion } from '../../shared/channels/history'
import { sortByNewest } from '../../shared/items/version-order'
import { type VersionPreview, versionPreviewModel } from '../../shared/items/version-preview'
import type { ItemVersion, ItemVersionSnapshot } from '../../shared/records'
import type { Basis } from '../basis'
import { CodedRefusal } from '../errors'
import { fieldsWith } from '../items/fields'
import { type ItemRow, isGated } from '../items/rows'
import type { Store } from '../store/store'
import type { VersionRow } from './keep'
import { readText, textKey } from './texts'

const columns = `id, item_id, created_at, captured_at, kind, label, item_type, title, status,
  snapshot, convert_anchor`

// Newest first.
export function listVersions(context: Basis, item: ItemRow): ItemVersion[] {
  const rows = context.store.all<VersionRow>(
    `SELECT ${columns} FROM item_versions WHERE item_id = ?`,
    item.id,
  )
  const gated = isGated(context, item)
  return sortByNewest(rows).map(row => toVersion(row, item, gated))
}

// The same with what a list shows of the texts.
export function listHistory(context: Basis, item: ItemRow): HistoryVersion[] {
  const { store } = context
  // Only packed texts have stored marks. For the others, the active version among them, the text
  // is read and the marks computed below.
  const marks = new Map(
    store
      .all<{ id: string; text_key: string; preview: string }>(
        `SELECT version_id AS id, text_key, preview FROM version_texts
         WHERE text_key IS NOT NULL AND version_id IN (SELECT id FROM item_versions WHERE item_id = ?)`,
        item.id,
      )
      .map(({ id, text_key, preview }) => [id, { text_key, preview: JSON.parse(preview) }]),
  )
  const gated = isGated(context, item)
  return listVersions(context, item).map(version => {
    // Both marks are derived from the text, so a gated item shows neither.
    if (gated) return { ...version, text_key: null, preview: null }
    const body = () => textOf(store, version)
    return { ...version, ...(marks.get(version.id) ?? marksOf({ ...version, body: body() })) }
  })
}

export interface TextMarks {
  text_key: string
  preview: VersionPreview | null
}

/**
 * Used by packing as well as by the history, so a version has the same marks before and after it
 * is packed. A missing body counts as an empty text.
 */
export function marksOf(version: Pick<ItemVersion, 'item_type' | 'body' | 'snapshot'>): TextMarks {
  return { text_key: textKey(version.body ?? ''), preview: versionPreviewModel(version) }
}

// With its text.
export function requireVersion(store: Store, id: string): VersionRow & { body: string } {
  // A version of a deleted item counts as not found, though its row still exists.
  const row = store.get<VersionRow>(
    `SELECT ${columns} FROM item_versions
     WHERE id = ? AND item_id IN (SELECT id FROM items WHERE deleted_at IS NULL)`,
    id,
  )
  // The pages look for this beginning.
  if (!row) throw new CodedRefusal('Version not found')
  return { ...row, body: textOf(store, row) }
}

export function toVersion(row: VersionRow, item: ItemRow, gated: boolean): ItemVersion {
  const { snapshot, convert_anchor, ...fields } = row
  const properties = JSON.parse(snapshot) as ItemVersionSnapshot
  // `properties` was parsed just now, so deleting from it leaves the stored snapshot as it is.
  if (gated) for (const field of fieldsWith({ isContent: true })) delete properties[field]
  const version: ItemVersion = { ...fields, snapshot: properties }
  // The way back to the document stands open only while the page is a text.
  if (convert_anchor === 1 && item.body_format === 'text') version.convert_anchor = true
  return version
}

/**
 * The stored text comes first, the item's body second. An empty text is a valid answer; only when
 * neither place has one does this throw.
 */
function textOf(store: Store, { id }: { id: string }): string {
  const text = readText(store, id) ?? activeText(store, id)
  if (text === undefined) throw new Error(`Version ${id} has no text`)
  return text
}

// The active version's text is the item's own.
function activeText(store: Store, id: string): string | undefined {
  // The check on `active_version_id` matters: without it, an older version whose text is missing
  // would be answered with the item's present text.
  return store.get<{ body: string }>(
    `SELECT body FROM item_bodies JOIN items ON items.id = item_id
     WHERE item_id = (SELECT item_id FROM item_versions WHERE id = :id) AND active_version_id = :id`,
    { id },
  )?.body
}
