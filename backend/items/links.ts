import { collectItemLinkRefs } from '../../shared/items/links'
import { ZELKORA_URI_SCHEME } from '../../shared/items/uri'
import type { Store } from '../store/store'
import type { ItemRow } from './rows'

// Writes down what a stored body refers to. The body is the only source of links.
export function storeLinks(
  store: Store,
  item: Pick<ItemRow, 'id' | 'type' | 'body_format'>,
  body: string,
): void {
  const refs = collectItemLinkRefs(item.type, item.body_format, body)
  store.run('DELETE FROM item_links WHERE source_id = ?', item.id)
  const insert = 'INSERT OR IGNORE INTO item_links (source_id, project_id, target) VALUES (?, ?, ?)'
  for (const id of refs.ids) store.run(insert, item.id, '', id)
  for (const uri of refs.uris) {
    const [project = '', , slug = ''] = uri.slice(ZELKORA_URI_SCHEME.length + 3).split('/')
    store.run(insert, item.id, project, slug)
  }
}

// The items that an item's body refers to. References to itself, into the trash
// and to nothing are not links.
export function linkedIds(store: Store, id: string): string[] {
  return store
    .all<{ id: string }>(
      `SELECT id FROM (
         SELECT target AS id FROM item_links WHERE source_id = :id AND project_id = ''
         UNION
         SELECT item_slugs.item_id FROM item_links
           JOIN item_slugs ON item_slugs.project_id = item_links.project_id AND item_slugs.slug = item_links.target
           WHERE item_links.source_id = :id
       ) JOIN items USING (id) WHERE deleted_at IS NULL AND id <> :id ORDER BY items.row`,
      { id },
    )
    .map(row => row.id)
}

// The items whose bodies refer to this one, newest first. What a page with a lock
// refers to is part of its hidden content.
export function linkingIds(store: Store, id: string): string[] {
  return store
    .all<{ id: string }>(
      `SELECT id FROM (
         SELECT source_id AS id FROM item_links WHERE target = :id AND project_id = ''
         UNION
         SELECT item_links.source_id FROM item_slugs
           JOIN item_links ON item_links.target = item_slugs.slug AND item_links.project_id = item_slugs.project_id
           WHERE item_slugs.item_id = :id
       ) JOIN items USING (id) WHERE deleted_at IS NULL AND id <> :id ORDER BY updated_at DESC, id`,
      { id },
    )
    .map(row => row.id)
}
