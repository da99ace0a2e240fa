import type { Item, ItemVersion } from '../../shared/records'
import { invoke } from '../ui'
import { tabOf, useEditorStore } from '../workspace'

// With the text that an open page shows, stored or not.
export async function itemOnScreen(itemId: string): Promise<Item> {
  const item = await invoke('items:get', { id: itemId })
  if (!item) throw new Error('The item is gone')
  const tab = tabOf(useEditorStore.getState(), itemId)
  return tab ? { ...item, title: tab.title, body: tab.body } : item
}

export const LIVE_ID = '__live__'

// The item as it stands, to be compared like a version.
export function liveItemAsVersion(item: Item, created_at: string): ItemVersion {
  return {
    id: LIVE_ID,
    item_id: item.id,
    created_at,
    captured_at: null,
    kind: 'auto',
    label: null,
    item_type: item.type,
    title: item.title,
    body: item.body ?? null,
    status: item.status,
    // The item has all that a version keeps, by the same names.
    snapshot: item,
  }
}
