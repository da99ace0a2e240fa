import { translateCached as t, undoBy, useToastStore } from '../../ui'
import { editedItem, editItem } from '../item-edits'
import { removeChecklistItem } from './checklist'

// Takes an entry out of an item's checklist, and offers to put it back where it was.
export function removeEntry(itemId: string, id: string): void {
  const list = editedItem(itemId)?.checklist ?? []
  const place = list.findIndex(entry => entry.id === id)
  const entry = list[place]
  if (!entry) return
  editItem(itemId, { checklist: removeChecklistItem(list, id) }, true)
  const putBack = () => {
    const now = editedItem(itemId)?.checklist ?? []
    if (now.some(each => each.id === id)) return
    editItem(itemId, { checklist: now.toSpliced(place, 0, entry) }, true)
  }
  const actions = [undoBy(putBack)]
  useToastStore.getState().push(t('item.deleted', { title: entry.text }), 'info', { actions })
}
