import type { ChangedItem } from '../../../shared/channels/items'
import type { Item, ItemField } from '../../../shared/records'
import { refreshSoon } from '../../shell'
import { on } from '../../ui'
import { emitItemFilesChanged } from '../files/item-files'
import { usePendingRevealStore } from '../pending-reveal-store'
import { itemById } from './item-list'
import { cancelDeferredItemsRefresh, refreshItemsOrDefer } from './items-refresh'
import { useItemsStore } from './items-store'
import { raiseRecent } from './recent-store'

// The fields that no list of projects or places shows.
const OWN_FIELDS: ReadonlySet<ItemField> = new Set([
  'body',
  'title',
  'labels',
  'checklist',
  'priority',
  'language',
  'lang_pinned',
  'base_font_size_px',
  'layout_width',
])

// The rows of the changed items, when this page has them as they are stored now: it made the
// changes itself, and there is nothing to read again.
function knownChanges(changes: readonly ChangedItem[]): Item[] | null {
  const { items } = useItemsStore.getState()
  const rows = changes.flatMap(({ id, updated_at, fields }) => {
    const row = itemById(items, id)
    const isKnown = row?.updated_at === updated_at && fields.every(field => OWN_FIELDS.has(field))
    return isKnown ? row : []
  })
  return rows.length === changes.length ? rows : null
}

// What the backend tells of items that were written, by whomever.
export function followStoredChanges(): () => void {
  // A text that was searched for before is not looked for in what stands there now.
  const dropReveal = () => usePendingRevealStore.getState().clearQueryTarget()
  const stops = [
    on('items:changed', ({ items }) => {
      const known = items && knownChanges(items)
      if (known) raiseRecent(known)
      else refreshItemsOrDefer(refreshSoon)
      dropReveal()
    }),
    on('files:changed', ({ itemId }) => emitItemFilesChanged(itemId)),
    on('storage:locked', dropReveal),
    on('data:cleared', dropReveal),
    on('data:restored', dropReveal),
    on('chat:masking-changed', dropReveal),
    cancelDeferredItemsRefresh,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
