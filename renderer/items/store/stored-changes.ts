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

// Whether lists of projects or places, which are read apart, show the field too.
const standsInLists: Record<ItemField, boolean> = {
  title: false,
  body: false,
  body_format: true,
  project_id: true,
  status: true,
  priority: false,
  due_date: true,
  due_end_date: true,
  scheduled_at: true,
  scheduled_end_at: true,
  recurrence: true,
  all_day: true,
  on_board: true,
  labels: false,
  checklist: false,
  board_rank: true,
  sidebar_rank: true,
  sidebar_sort_order: true,
  sidebar_folder_id: true,
  base_font_size_px: false,
  layout_width: false,
  language: false,
  lang_pinned: false,
  locked: true,
}

// The rows of the changed items, when this page has them as they are stored now: it made the
// changes itself, and there is nothing to read again.
function knownChanges(changes: readonly ChangedItem[]): Item[] | null {
  const { items } = useItemsStore.getState()
  const rows = changes.flatMap(({ id, updated_at, fields }) => {
    const row = itemById(items, id)
    const isKnown = row?.updated_at === updated_at && !fields.some(field => standsInLists[field])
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
    on('chat:masking-changed', dropReveal),
    cancelDeferredItemsRefresh,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
