import { ANCHOR_ATTR } from '../../shared/editor/anchors'
import type { Store } from '../store/store'

export interface AnchorRequest {
  kind: 'anchor'
  itemId: string
  anchorId: string
}

// The page that has by now what a link led to in this one. Documents from elsewhere share names such as
// "footnote1": of several pages only one that was made of this one, or this of it, is meant.
export function pageWithAnchor(store: Store, { itemId, anchorId }: AnchorRequest): string | null {
  const mark = ` ${ANCHOR_ATTR}="${anchorId}"`
  const deleted = store.get<{ body: string }>(
    'SELECT body FROM items JOIN item_bodies ON item_id = id WHERE id = ? AND deleted_at IS NOT NULL',
    itemId,
  )
  // Deleted along with its page it has gone nowhere, and others have copies. An empty line has lost it.
  const [, text] = deleted?.body.split(`${mark}>`) ?? []
  if (text && !/^(<br>)?<\//.test(text)) return null
  const [first, second] = store.all<{ id: string; is_kin: number | null }>(
    `SELECT id, source_item_id = :itemId OR id = (SELECT source_item_id FROM items WHERE id = :itemId) AS is_kin
     FROM items JOIN item_bodies ON item_id = id
     WHERE deleted_at IS NULL AND locked = 0 AND id <> :itemId AND instr(body, :mark) > 0
     ORDER BY is_kin DESC LIMIT 2`,
    { itemId, mark },
  )
  return first && (first.is_kin || !second) ? first.id : null
}
