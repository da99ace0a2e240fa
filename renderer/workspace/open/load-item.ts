import { type Item, isPage, isTextPage } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import { invoke, pageBridge } from '../../ui'
import { normalizeBodyDataImages } from '../images/body-images'
import { enqueueTabWrite, noteWrite, watchWrites } from '../save/write-queue'

export type EditorKind = 'note' | 'diagram'

function editorAccepts(kind: EditorKind, item: Pick<Item, 'type'>): boolean {
  return kind === 'diagram' ? item.type === 'diagram' : isPage(item)
}

// Null: gone, or nothing for this editor. Without a kind, all are wanted.
export async function loadItem(itemId: string, kind?: EditorKind): Promise<Item | null> {
  const item = await readItem(itemId)
  if (!item || (kind && !editorAccepts(kind, item))) return null
  const hasInlineImages = isPage(item) && !isTextPage(item) && item.body?.includes('data:image/')
  return hasInlineImages ? withStoredImages(item) : item
}

export function peekCachedItem(itemId: string, kind: EditorKind): Item | null {
  const row = itemById(useItemsStore.getState().items, itemId)
  return row && editorAccepts(kind, row) ? row : null
}

async function readItem(id: string): Promise<Item | null> {
  while (pageBridge()) {
    const isOvertaken = watchWrites(id)
    const item = await invoke('items:get', { id })
    // Saved meanwhile: a tab made of this answer would show the text from before.
    if (!isOvertaken()) return item
  }
  return null
}

// Old pages hold pictures in their text. They become attachments, once. The last look at
// the text and the write are one step of the item's write queue: a tab of this page may be
// saving what was typed a moment ago.
async function withStoredImages(item: Item): Promise<Item | null> {
  const { id, body } = item
  const { body: lighter, changed } = await normalizeBodyDataImages(body ?? '', id, invoke)
  if (!changed) return item
  const write = enqueueTabWrite(id, async () => {
    const fresh = await invoke('items:get', { id })
    if (fresh?.body !== body) return fresh
    noteWrite(id)
    return invoke('items:update', { id, body: lighter })
  })
  return write.catch(error => {
    // Only a stored text keeps its attachments alive: the page opens as it was.
    console.error('image normalize save failed', error)
    return item
  })
}
