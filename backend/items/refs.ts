import type { ResolvedRef } from '../../shared/channels/items'
import { parseZelkoraItemUri } from '../../shared/items/uri'
import type { Store } from '../store/store'

// The item that an address names, by its present slug or a former one.
export function resolveItemRef(store: Store, ref: string): ResolvedRef | null {
  // In running text an address may take the punctuation behind it along.
  const bare = ref.trim().replace(/[.,;:!?)\]}»"'’”]+$/, '')
  return findRef(store, ref) ?? (bare === ref.trim() ? null : findRef(store, bare))
}

function findRef(store: Store, ref: string): ResolvedRef | null {
  const uri = parseZelkoraItemUri(ref)
  if (!uri) return null
  const row = store.get<ResolvedRef['item'] & { project_id: string }>(
    `SELECT items.id, items.slug, title, type, items.project_id
     FROM item_slugs JOIN items ON items.id = item_slugs.item_id
     WHERE item_slugs.project_id = ? AND item_slugs.slug = ? AND deleted_at IS NULL`,
    uri.projectSlug,
    uri.itemSlug,
  )
  if (!row) return null
  const { project_id, ...item } = row
  return { item, project: { id: project_id } }
}
