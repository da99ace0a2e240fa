import type { Store } from '../../store/store'

// The addresses that an item had before, by which old texts still find it. Each is a field, so that
// none is ever lost in a merge.
const ADDRESS = 'at/'

export function addressOf(field: string): [project: string, slug: string][] {
  const [, project = '', slug = ''] = field.split('/')
  return field.startsWith(ADDRESS) ? [[project, slug]] : []
}

export function formerAddresses(store: Store, itemId: string): string[] {
  return store
    .all<{ name: string }>(
      `SELECT '${ADDRESS}' || item_slugs.project_id || '/' || item_slugs.slug AS name
       FROM item_slugs JOIN items ON items.id = item_id
       WHERE item_id = ? AND (item_slugs.project_id, item_slugs.slug) <> (items.project_id, items.slug)`,
      itemId,
    )
    .map(({ name }) => name)
}
