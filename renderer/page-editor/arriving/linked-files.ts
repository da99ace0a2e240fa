import type { EditorView } from 'prosemirror-view'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import type { BlockActions } from '../blocks/block-catalog'
import { insertAt } from '../commands'
import { forLines } from '../core/whole-lines'
import { bringBlockToLeftPage, nodeOf } from './left-pages'
import { keepPlace } from './places'

// Files and folders that stay where they are.
export function fileBlockActions(view: EditorView, itemId: string): BlockActions {
  return {
    attachFile: () => void attachLink(view, itemId, 'files:pickLink'),
    attachFolder: () => void attachLink(view, itemId, 'files:pickLinkFolder'),
  }
}

async function attachLink(
  view: EditorView,
  itemId: string,
  channel: 'files:pickLink' | 'files:pickLinkFolder',
): Promise<void> {
  const { to } = forLines(view.state).selection
  const kept = keepPlace(view, to, to)
  try {
    const file = await invoke(channel, { itemId })
    const place = kept.take()
    if (!file) return
    const { id: fileId, name: filename, mime = '' } = file
    const chip = { fileId, filename, mime, chipKind: 'link' as const }
    const block = { kind: 'insert-chip' as const, chip }
    if (place) insertAt(view, place, nodeOf(block))
    else await bringBlockToLeftPage(itemId, kept.whenLeft(), block)
  } catch (error) {
    kept.take()
    const isFile = channel === 'files:pickLink'
    console.error(isFile ? 'attachLink failed' : 'attachLinkFolder failed', error)
    const fallback = isFile ? 'richEditor.attachLinkFailed' : 'richEditor.attachFolderFailed'
    useToastStore.getState().push(localizeIpcError(error, t(fallback)), 'error')
  }
}
