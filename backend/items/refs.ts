import type { ResolvedRef } from '../../shared/channels/items'
import { parseZelkoraItemUri } from '../../shared/items/uri'
import type { Store } from '../store/store'
import { findItem, type ItemRow } from './rows'

// The item that an address names, by its present slug or a former one, or by its id: "#n_…".
export function resolveItemRef(store: Store, ref: string): ResolvedRef | null {
  // In running text an address may take the punctuation behind it along.
  const bare = ref.trim().replace(/[.,;:!?)\]}»"'’”]+$/, '')
  return findRef(store, ref) ?? (bare === ref.trim() ? null : findRef(store, bare))
}

function findRef(store: Store, ref: string): ResolvedRef | null {
  const row = ref.startsWith('#') ? findItem(store, ref.slice(1)) : itemAt(store, ref)
  if (!row) return null
  const { id, project_id, slug, title, type } = row
  return { item: { id, slug, title, type }, project: { id: project_id } }
}

function itemAt(store: Store, address: string): ItemRow | undefined {
  const uri = parseZelkoraItemUri(address)
  if (!uri) return undefined
  return store.get<ItemRow>(
    `SELECT items.* FROM item_slugs JOIN items ON items.id = item_slugs.item_id
     WHERE item_slugs.project_id = ? AND item_slugs.slug = ? AND deleted_at IS NULL`,
    uri.projectSlug,
    uri.itemSlug,
  )
}
