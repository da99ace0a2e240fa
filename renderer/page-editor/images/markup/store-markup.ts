import type { Node } from 'prosemirror-model'
import { NodeSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { attachmentNameKey, attachmentUrlOf } from '../../../../shared/attachments/names'
import { invoke, translateCached as t, userError, useToastStore } from '../../../ui'
import { dropNoteHistoryAfterIrreversibleEdit, saveTab } from '../../../workspace'
import { NOTE_HISTORY_IRREVERSIBLE_TR } from '../../core/transaction-metas'

export interface MarkedPicture {
  view: EditorView
  itemId: string
  pos: number
  attachmentId: string
}

export interface ImageMarkupResult {
  blob: Blob
  size: { width: number; height: number }
  // In the page. Null: as large as it is.
  width: number | null
  // What it hides must not come back.
  destructive: boolean
}

// Puts the changed picture into the place of the old one. Rejects while nothing is changed yet.
export async function applyImageMarkupResult(
  { view, itemId, pos, attachmentId }: MarkedPicture,
  { blob, size, width, destructive }: ImageMarkupResult,
): Promise<void> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  const figureNow = () => (view.isDestroyed ? null : findFigure(view.state.doc, attachmentId, pos))
  const source = figureNow()
  const src = source === null ? null : view.state.doc.nodeAt(source)?.attrs.src
  const made_from = attachmentUrlOf(src ?? '') ?? undefined
  const saved = await invoke('attachments:save', { itemId, mime: blob.type, bytes, made_from })
  // Something may have been written above it meanwhile.
  const at = figureNow()
  const figure = at === null ? null : view.state.doc.nodeAt(at)
  if (at === null || !figure) throw userError(t('imageMarkup.applyFailed'))

  const { tr } = view.state
  tr.setNodeMarkup(at, null, {
    ...figure.attrs,
    attachmentId: saved.id,
    src: saved.url,
    rotation: 0,
    width,
    naturalWidth: size.width,
    naturalHeight: size.height,
  })
  if (destructive) tr.setMeta(NOTE_HISTORY_IRREVERSIBLE_TR, true)
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, at)))
  if (destructive) await destroyOriginal(view, itemId, attachmentId, figure.attrs.src)
}

// Only after the page is stored with the new picture: else a crash would leave it with none.
async function destroyOriginal(
  view: EditorView,
  itemId: string,
  attachmentId: string,
  src: string,
): Promise<void> {
  const warn = (text: string) => {
    useToastStore.getState().push(text, 'warn')
  }
  const isStored = await saveTab(itemId).catch(() => false)
  if (!isStored) return warn(t('imageMarkup.originalDeleteFailed'))
  dropNoteHistoryAfterIrreversibleEdit(itemId)
  const warnOfPlaces = (places: string[]) =>
    warn(t('imageMarkup.originalShownIn', { places: places.join(', ') }))
  if (findFigure(view.state.doc, attachmentId) !== null) {
    return warnOfPlaces([t('imageMarkup.shownOnThisPage')])
  }
  if (attachmentUrlOf(src) === null) return
  try {
    const { deleted, shownIn } = await invoke('attachments:delete', { url: src })
    if (shownIn.length > 0)
      warnOfPlaces(shownIn.map(({ kind, title }) => t(PLACES[kind], { title })))
    else if (!deleted) warn(t('imageMarkup.originalKeptInFile'))
  } catch {
    warn(t('imageMarkup.originalDeleteFailed'))
  }
}

const PLACES = {
  page: 'imageMarkup.shownInPage',
  trash: 'imageMarkup.shownInTrash',
  template: 'imageMarkup.shownInTemplate',
} as const

// The same picture can stand in a page twice: that of the place goes first.
function findFigure(doc: Node, attachmentId: string, pos = -1): number | null {
  const key = attachmentNameKey(attachmentId)
  const isFigure = (node: Node | null) =>
    node?.type.name === 'image_figure' && attachmentNameKey(node.attrs.attachmentId) === key
  if (pos >= 0 && pos < doc.content.size && isFigure(doc.nodeAt(pos))) return pos
  let found: number | null = null
  doc.descendants((node, at) => {
    if (isFigure(node)) found ??= at
    return found === null
  })
  return found
}
