import { isTextPage } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import type { SidebarEntry } from '../../projects'
import { gateLockedOpen } from '../item-lock-store'
import { openDiagramEditor, openNoteEditor, prepareEditorOpen } from './open-item'

export interface OpenEntryOptions {
  fullscreen?: boolean
  // In the other pane.
  beside?: boolean
  takesKeyboard?: boolean
}

// The page's tab shows at once, its content when it is loaded. A locked page asks for its password
// instead.
export function openEntry(
  entry: Pick<SidebarEntry, 'id' | 'title' | 'type' | 'entryType' | 'body_format' | 'locked'>,
  projectId: string,
  options: OpenEntryOptions = {},
): void {
  const { id, title, entryType } = entry
  // The tree hears a moment later that a lock is gone.
  const item = itemById(useItemsStore.getState().items, id)
  if (entryType === 'note' && (!item || item.locked) && gateLockedOpen(entry)) return
  const placeholder = { id, title, type: entryType }
  prepareEditorOpen(
    isTextPage(entry) ? { ...placeholder, bodyFormat: 'text' } : placeholder,
    projectId,
  )
  openItem(entryType, id, { ...options, skipPrepare: true })
}

// An item that the tree doesn't know any more.
export function openUnknownEntry(entryType: SidebarEntry['entryType'], id: string): void {
  prepareEditorOpen()
  openItem(entryType, id, { skipPrepare: true })
}

function openItem(
  entryType: SidebarEntry['entryType'],
  id: string,
  options: OpenEntryOptions & { skipPrepare: true },
): void {
  const open = entryType === 'diagram' ? openDiagramEditor : openNoteEditor
  // Whoever opens tells of the failure.
  open(id, options).catch(() => {})
}
