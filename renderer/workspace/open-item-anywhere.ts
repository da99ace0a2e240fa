import { editorKindFromId, isPage, isTextPage } from '../../shared/records'
import { itemById, useItemsStore, usePendingRevealStore } from '../items'
import { type OpenItemOptions, workspacePorts } from '../shell'
import { useEditorStore } from './editor-store'
import { gateLockedOpen } from './item-lock-store'

// Opens an item in its editor, wherever it was clicked. It may not be loaded: then its id
// tells the editor. Where it doesn't, the item shows beside board or calendar.
export function openItemAnywhere(id: string, options: OpenItemOptions): void {
  const item = itemById(useItemsStore.getState().items, id)
  const { revealAnchor, revealQuery, fullscreen = false } = options
  const { beside, takesKeyboard, yieldToExternalNav } = options
  const isDiagram = item ? item.type === 'diagram' : editorKindFromId(id) === 'diagram'
  const isPageLike = item ? isPage(item) : !isDiagram
  const reveal = usePendingRevealStore.getState()
  if (revealAnchor && isPageLike) reveal.request(id, { kind: 'anchor', anchorId: revealAnchor })
  else reveal.invalidateForOther(id)

  if (item && gateLockedOpen(item)) return
  if (revealQuery && !revealAnchor && isPageLike) {
    reveal.request(id, { kind: 'query', text: revealQuery })
  }
  const isKnown = item !== undefined || isDiagram || isPageIdPrefix(id)
  // Behind the editor nobody would see it.
  if (!isKnown && useEditorStore.getState().editorMinimized) {
    workspacePorts.openAtSide(id, fullscreen).catch(() => {})
    return
  }

  workspacePorts.prepareEditorOpen(
    item && {
      id,
      title: item.title,
      type: isDiagram ? 'diagram' : 'note',
      ...(isTextPage(item) && { bodyFormat: 'text' }),
    },
  )
  const { openDiagramEditor, openNoteEditor } = workspacePorts
  const common = { beside, takesKeyboard, yieldToExternalNav, skipPrepare: true }
  const open = isDiagram
    ? openDiagramEditor(id, { ...common, fullscreen: false })
    : openNoteEditor(id, { ...common, fullscreen })
  // The workspace itself tells of an open that fails.
  open.catch(() => {})
}

// Pages by their id, where the item isn't loaded. "m_" are old meeting notes.
function isPageIdPrefix(id: string): boolean {
  return /^[ntm]_/.test(id)
}
