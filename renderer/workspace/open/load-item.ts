import { type Item, isPage } from '../../../shared/records'
import { itemById, useItemsStore } from '../../stores'
import { invoke, pageBridge } from '../../ui'
import { watchWrites } from '../save/write-queue'

export type EditorKind = 'note' | 'diagram'

export function editorAccepts(kind: EditorKind, item: Pick<Item, 'type'>): boolean {
  return kind === 'diagram' ? item.type === 'diagram' : isPage(item)
}

// Null: gone, or nothing for this editor.
export async function loadItem(itemId: string, kind: EditorKind): Promise<Item | null> {
  while (pageBridge()) {
    const isOvertaken = watchWrites(itemId)
    const item = await invoke('items:get', { id: itemId })
    // Saved meanwhile: a tab made of this answer would show the text from before.
    if (!isOvertaken()) return item && editorAccepts(kind, item) ? item : null
  }
  return null
}

export function peekCachedItem(itemId: string, kind: EditorKind): Item | null {
  const row = itemById(useItemsStore.getState().items, itemId)
  return row && editorAccepts(kind, row) ? row : null
}
