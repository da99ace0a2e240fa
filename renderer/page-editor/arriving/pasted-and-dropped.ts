import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { rasterDimensions } from '../../../shared/attachments/raster'
import type { FileKind } from '../../../shared/channels/files'
import { sanitizeUiZoom, UI_ZOOM_DEFAULT } from '../../../shared/settings/ui-zoom'
import { classifyIngest, imageMimeForName } from '../../items'
import {
  hasDroppedFilePath,
  isMailToImport,
  offerMailImport,
  pushOverCopyCapToast,
  resolveOperationTransferKinds,
} from '../../transfer'
import { invoke, translateCached, useToastStore } from '../../ui'
import { defaultInsertImageWidth, positionOf, putAt } from '../commands'
import { besideWord } from '../core/document-rules'
import { forLines } from '../core/whole-lines'
import { displayScaleOf, pastedBitmapWidth } from '../images/image-size'
import { scrollCursorToView } from '../navigation/scroll-plugins'
import { attachFileToEditor, placeInOrder } from './files'
import { expectPicture, type PictureOutcome, shownArrivals } from './pictures'
import { keepPlace, type Place } from './places'

// Files from the clipboard, or dropped on the page: pictures show, others become chips.
export function attachmentsPlugin(
  itemId: string,
  getScrollContainer: () => HTMLElement | null,
): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, { clipboardData }) {
        if (!carriesFiles(clipboardData)) return false
        const files = [...(clipboardData?.items ?? [])].flatMap(item => item.getAsFile() ?? [])
        const picture = pictureIn(clipboardData)
        const { from, to } = forLines(view.state).selection
        if (picture && files.length === 1) {
          const store = () => storePastedBitmap(view, picture, itemId)
          insertArriving(
            view,
            itemId,
            { from, to, name: picture.name, store },
            getScrollContainer(),
          )
          return true
        }
        if (files.length === 0) return false
        void attachFiles(view, itemId, files, getScrollContainer(), { from, to })
        return true
      },

      handleDrop(view, event, _slice, isMoved) {
        const files = [...(event.dataTransfer?.files ?? [])]
        if (isMoved || view.dragging || files.length === 0) return false
        const [mail] = files
        if (mail && files.length === 1 && isMailToImport(mail)) {
          if (isNotRefused(mail)) void offerMailImport(mail, itemId)
          return true
        }
        view.focus()
        const under = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
        const at = besideWord(view.state.doc, under ?? view.state.selection.from)
        const taken = files.filter(isNotRefused)
        void attachFiles(view, itemId, taken, getScrollContainer(), { from: at, to: at })
        return true
      },
    },
  })
}

async function attachFiles(
  view: EditorView,
  itemId: string,
  files: readonly File[],
  scroller: HTMLElement | null,
  at: Place,
): Promise<void> {
  const others = files
    .filter(file => !isPicture(file))
    .map(file => ({ name: file.name, size: file.size, hasPath: hasDroppedFilePath(file) }))
  let place: Place | null = at
  let kindOf: ((file: File) => FileKind) | null = null
  // Pictures alone have their place at once.
  if (others.length > 0) {
    const kept = keepPlace(view, at.from, at.to)
    kindOf = await resolveOperationTransferKinds(others)
    place = kept.take()
    if (!kindOf) return
  }
  const arriving = files.map(file =>
    isPicture(file)
      ? {
          file,
          insertAt: (page: EditorView, pos: number) =>
            insertPictureFile(page, itemId, file, scroller, pos),
        }
      : { file, fileKind: hasDroppedFilePath(file) ? kindOf?.(file) : undefined },
  )
  return placeInOrder(view, itemId, arriving, place)
}

export function choosePicture(
  view: EditorView,
  itemId: string,
  scroller: HTMLElement | null,
): void {
  const chooser = document.createElement('input')
  chooser.type = 'file'
  chooser.accept = 'image/*'
  chooser.addEventListener('change', () => {
    const file = chooser.files?.[0]
    if (!file || view.isDestroyed || !isNotRefused(file)) return
    if (isPicture(file)) insertPictureFile(view, itemId, file, scroller)
    else void attachFileToEditor(view, file, itemId)
  })
  chooser.click()
}

// The answer is the place behind it, for the next one.
function insertPictureFile(
  view: EditorView,
  itemId: string,
  file: File,
  scroller: HTMLElement | null,
  at = forLines(view.state).selection.to,
): number {
  const width = defaultInsertImageWidth(view)
  const mime = imageMimeForName(file.name) ?? file.type
  const store = async () => {
    const bytes = await bytesOf(file)
    const size = rasterDimensions(bytes)
    const { kind, picture } = await savePicture(itemId, mime, bytes)
    // Drawn larger than it is, a small picture would be a blur.
    return { kind, picture: { ...picture, ...(size && { width: Math.min(size.width, width) }) } }
  }
  return insertArriving(view, itemId, { from: at, to: at, name: file.name, width, store }, scroller)
}

function reportAttachError(context: string, error: unknown): void {
  console.error(context, error)
  const message = error instanceof Error && error.message
  useToastStore
    .getState()
    .push(message || translateCached('attachmentsPlugin.attachError'), 'error')
}

interface ArrivingFile {
  from: number
  to: number
  name: string
  width?: number
  store(): Promise<PictureOutcome>
}

// The picture has its place at once, whatever is written while it is being stored.
function insertArriving(
  view: EditorView,
  itemId: string,
  { name, width, store, ...place }: ArrivingFile,
  scroller: HTMLElement | null,
): number {
  const { state } = view
  const pendingToken = crypto.randomUUID()
  expectPicture(pendingToken, {
    itemId,
    store: () =>
      store().catch(error => {
        reportAttachError('Image insert failed', error)
        return { kind: 'refused', reason: 'not-stored' }
      }),
  })
  const figure = state.schema.node('image_figure', {
    alt: name,
    width: width ?? null,
    pendingToken,
  })
  const tr = putAt(state, place, figure)
  const behind = (positionOf(tr.doc, figure) ?? 0) + figure.nodeSize
  view.dispatch(tr)
  view.focus()

  const { selection } = view.state
  void shownArrivals([pendingToken])[0]?.arrived.then(async () => {
    // The picture is higher than its placeholder was. Whoever writes on elsewhere stays there.
    const isWaiting = () => !view.isDestroyed && view.state.selection.eq(selection)
    const figure = isWaiting() && view.nodeDOM(behind - 1)
    if (figure instanceof Element)
      await figure
        .querySelector('img')
        ?.decode()
        .catch(() => {})
    if (isWaiting()) scrollCursorToView(view, scroller)
  })
  return behind
}

async function storePastedBitmap(
  view: EditorView,
  file: File,
  itemId: string,
): Promise<PictureOutcome> {
  const bytes = await bytesOf(file)
  const size = rasterDimensions(bytes)
  const [saved, zoom] = await Promise.all([
    savePicture(itemId, file.type || 'image/png', bytes),
    readUiZoom(),
  ])
  const editorWidth = defaultInsertImageWidth(view)
  const sizing = size
    ? {
        width: pastedBitmapWidth(size.width, displayScaleOf(devicePixelRatio, zoom), editorWidth),
        naturalWidth: size.width,
        naturalHeight: size.height,
      }
    : { width: editorWidth }
  return { ...saved, picture: { ...saved.picture, ...sizing } }
}

export async function savePicture(itemId: string, mime: string, bytes: Uint8Array) {
  const { id, url } = await invoke('attachments:save', { itemId, mime, bytes })
  return { kind: 'stored' as const, picture: { attachmentId: id, src: url } }
}

export async function bytesOf(file: File): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer())
}

// A picture is worth more than its exact width.
async function readUiZoom(): Promise<number> {
  try {
    return sanitizeUiZoom((await invoke('settings:get')).uiZoom ?? UI_ZOOM_DEFAULT)
  } catch {
    return UI_ZOOM_DEFAULT
  }
}

export function pictureIn(clipboardData: DataTransfer | null): File | null {
  const items = [...(clipboardData?.items ?? [])]
  return items.find(({ type }) => type.startsWith('image/'))?.getAsFile() ?? null
}

// Whether they are all that was copied.
export function carriesFiles(clipboardData: DataTransfer | null): boolean {
  const hasFile = [...(clipboardData?.items ?? [])].some(({ kind }) => kind === 'file')
  return hasFile && !isMoreThanPicture(clipboardData?.getData('text/html') ?? '')
}

// Some programs add a picture of it to every text that is copied. And a picture out of a
// page comes with its caption and width.
function isMoreThanPicture(html: string): boolean {
  if (html.includes('data-pm-slice')) return true
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return body.textContent.trim() !== ''
}

function isPicture(file: File): boolean {
  return ingestKindOf(file) === 'image-insert'
}

function isNotRefused(file: File): boolean {
  if (ingestKindOf(file) !== 'refuse-over-copy-cap') return true
  pushOverCopyCapToast(file)
  return false
}

function ingestKindOf(file: File) {
  const source = hasDroppedFilePath(file) ? 'disk-grant' : 'bytes'
  return classifyIngest(file, { zone: 'doc-body', source, multi: false }).kind
}
