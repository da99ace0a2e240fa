import type { Item } from '../../shared/records'
import { invoke } from '../ui'
import { tabOf, useEditorStore } from '../workspace'

// With the text that an open page shows, stored or not.
export async function itemOnScreen(itemId: string): Promise<Item> {
  const item = await invoke('items:get', { id: itemId })
  if (!item) throw new Error('The item is gone')
  const tab = tabOf(useEditorStore.getState(), itemId)
  return tab ? { ...item, title: tab.title, body: tab.body } : item
}
