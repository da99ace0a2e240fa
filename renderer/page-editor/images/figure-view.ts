/*
 * Shows one picture node of the editor as a figure, with a frame that holds the picture or its
 * placeholder, and a caption below. ProseMirror hands each new node to `update`, and `render`
 * brings the elements in line with its attributes. What the user does goes the other way: the
 * handle and the caption write single attributes through `setAttribute`, and the page then comes
 * back through `update`. A picture still on its way is awaited by its token and put in by
 * `receive`. The one thing that a new node doesn't overwrite is a caption with the focus, which is
 * brought in line after it has lost it.
 */
import type { Node } from 'prosemirror-model'
import { NodeSelection } from 'prosemirror-state'
import type { EditorView, NodeView } from 'prosemirror-view'
import { attachmentPath } from '../../../shared/attachments/path'
import type { MessageKey } from '../../../shared/messages'
import { invoke, translateCached } from '../../ui'
import { arrivedAttrs } from '../arriving/left-pages'
import { describeRemoteOrigin } from '../arriving/pasted-images'
import { type PictureOutcome, pictureArrival } from '../arriving/pictures'
import { lineBesideBlockTr } from '../core/document-rules'
import { bringCaretToFocus, leadsOn, selectWholeLine } from '../core/own-carets'
import { NOTE_CODE_MIRROR_TR, PENDING_IMAGE_TR } from '../core/transaction-metas'
import { onHistory, undoInPage } from '../history/undo-in-page'
import { clampImageWidth, maxImageWidth, textWidth, turnedBox } from './image-size'
import { openImageLightbox } from './lightbox'
import './images.css'

/**
 * Stands in only for the reckoning of the room, when neither the page nor the loaded picture gives
 * a width. With no natural size either, the box becomes 200 by 200.
 */
const WIDTH_WITHOUT_SIZE = 200

/**
 * Keyed by the figure element, so an entry goes when the element does and nothing has to be taken
 * out by hand.
 */
const views = new WeakMap<globalThis.Node, ImageFigureView>()

/**
 * `pos` is the position directly before the picture. Undefined where another kind of node stands
 * there or nothing is drawn.
 */
export function imageFigureViewAt(view: EditorView, pos: number): ImageFigureView | undefined {
  const dom = view.nodeDOM(pos)
  return dom ? views.get(dom) : undefined
}

// A picture in a page that is being written: turned, sized by hand, with a caption that
// is written in place.
export class ImageFigureView implements NodeView {
  readonly dom = document.createElement('figure')
  // Has the size that the picture takes, turned or not.
  readonly frame = document.createElement('span')
  /**
   * One element for the whole life of the view: a new node changes its attributes, and the picture
   * isn't loaded again for a new width or caption.
   */
  private readonly image = document.createElement('img')
  // Takes the room of a turned one. As pictures do, it gives way to the other columns of a table.
  private readonly room = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  /**
   * Stands in the frame only beside the picture, so a placeholder can't be resized.
   */
  private readonly handle = document.createElement('span')
  /**
   * The message shown in place of a picture that failed to load, null as long as there is none.
   */
  private missing: HTMLElement | null = null
  private caption: HTMLElement | null = null
  // As it was last shown here or written from here.
  private ownCaption = ''
  /**
   * The token whose placeholder is in the frame, empty while a picture is. It keeps a redraw from
   * waiting for the same arrival twice.
   */
  private shownToken = ''

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    views.set(this.dom, this)
    this.frame.className = 'note-img-frame'
    this.handle.className = 'note-img-resize-handle'
    this.handle.addEventListener('pointerdown', event => this.resize(event))
    // Only now is the natural size known, which the height and the turned box are reckoned from.
    this.image.addEventListener('load', () => {
      this.tellMissing(null)
      this.layOut()
    })
    this.image.addEventListener('error', () => void this.askWhyMissing())
    this.image.addEventListener('dblclick', () => openImageLightbox(this.image.src))
    // What is dragged is the selection: until that is the picture, there is nothing to drag.
    this.image.draggable = false
    this.dom.append(this.frame)
    this.render()
  }

  /**
   * False makes ProseMirror build a new view. Any picture node is accepted, so the caption keeps
   * its element, and with it the focus and the caret.
   */
  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    this.node = node
    this.render()
    return true
  }

  /**
   * A view with this method has to set ProseMirror's own class itself.
   */
  selectNode(): void {
    this.dom.classList.add('ProseMirror-selectednode', 'note-img-selected')
    this.image.draggable = true
  }

  deselectNode(): void {
    this.dom.classList.remove('ProseMirror-selectednode', 'note-img-selected')
    this.image.draggable = false
  }

  // Caption and handle have keys and presses of their own.
  stopEvent({ target }: Event): boolean {
    // The editor handles none of these events. Those on the picture still reach it, so that a
    // press can select the node.
    const isInCaption = target instanceof globalThis.Node && this.caption?.contains(target)
    return isInCaption || target === this.handle
  }

  /**
   * What changes in here is written by this class. ProseMirror would otherwise read a typed
   * caption or a new size as an edit of the document and draw the figure again.
   */
  ignoreMutation(): boolean {
    return true
  }

  editCaption(): void {
    const caption = this.showCaption()
    caption.focus()
    getSelection()?.selectAllChildren(caption)
    // The caret goes behind the last letter, since one usually wants to go on writing.
    getSelection()?.collapseToEnd()
  }

  private render(): void {
    const { align, caption, pendingToken } = this.node.attrs
    for (const side of ['left', 'right', 'block']) {
      this.dom.classList.toggle(`note-img-${side}`, side === align)
    }
    this.dom.classList.add('note-img-figure')
    if (pendingToken) this.showPlaceholder(pendingToken)
    else this.showPicture()

    // Replacing the text under a caret would move the caret. `ownCaption` stays as it is too, so
    // that the blur can tell what has not been stored.
    const isWriting = this.caption !== null && this.caption === document.activeElement
    if (isWriting) return
    this.ownCaption = caption
    if (!caption) this.removeCaption()
    // One may come back to a caret in it.
    else if (this.showCaption().textContent !== caption) this.showCaption().textContent = caption
  }

  private showPicture(): void {
    const { image, frame, handle } = this
    const { src, attachmentId, alt } = this.node.attrs
    this.shownToken = ''
    // Compared with the address as the page has it, because `image.src` reads back as a resolved
    // one. Setting it again on every redraw would load the picture again.
    if (image.dataset.zelkoraSrc !== src) {
      image.dataset.zelkoraSrc = src
      image.src = attachmentPath(src) ?? src
    }
    image.dataset.attachmentId = attachmentId
    image.alt = alt
    // Takes out a placeholder, if there was one. When the picture is there already, a message
    // beside it stays.
    if (image.parentElement !== frame) frame.replaceChildren(image, handle)
    this.layOut()
  }

  // It can still come: then it loads once more.
  private async askWhyMissing(): Promise<void> {
    const { src } = this.node.attrs
    if (!attachmentPath(src)) return
    // A question that fails counts as not awaited.
    const isAwaited = await invoke('attachments:is-awaited', { url: src }).catch(() => false)
    const { complete, naturalWidth } = this.image
    // The answer takes time: by now the node may have another address, or the picture may have
    // loaded after all.
    if (src !== this.node.attrs.src || (complete && naturalWidth > 0)) return
    this.tellMissing(isAwaited ? 'pendingImages.onItsWay' : 'pendingImages.notFound')
  }

  /**
   * Null takes the message away and shows the picture again. An earlier message is removed first,
   * so there is at most one.
   */
  private tellMissing(reason: MessageKey | null): void {
    this.missing?.remove()
    this.missing = reason && document.createElement('span')
    this.image.hidden = reason !== null
    if (!reason || !this.missing) return
    this.missing.className = 'note-img-pending'
    this.missing.textContent = translateCached(reason)
    this.frame.prepend(this.missing)
  }

  // The picture as wide as the page says, or as a hand on the handle wants it just now.
  private layOut(wanted: number | null = this.node.attrs.width): void {
    const { image, room, dom } = this
    const { rotation, naturalWidth, naturalHeight } = this.node.attrs
    // A camera may have stored it lying: what the browser shows is right.
    const natural = image.naturalWidth
      ? { width: image.naturalWidth, height: image.naturalHeight }
      : naturalWidth && naturalHeight
        ? { width: naturalWidth, height: naturalHeight }
        : null
    const width = wanted ?? natural?.width
    // A picture of 800 by 600 that is shown 400 wide is 400 by 300 upright. Turned by 90 degrees
    // it needs a box of 300 by 400.
    const upright = turnedBox(width ?? WIDTH_WITHOUT_SIZE, natural, 0)
    setOrRemove(image, 'width', width)
    // Keeps its room free until it has loaded.
    setOrRemove(image, 'height', width && natural ? upright.height : undefined)
    setOrRemove(dom, 'data-rotation', rotation || undefined)
    const box = turnedBox(upright.width, natural, rotation)
    room.setAttribute('width', String(box.width))
    room.setAttribute('viewBox', `0 0 ${box.width} ${box.height}`)
    if (rotation) image.after(room)
    else room.remove()
    // A share of the box and not pixels, so that the picture shrinks with it. In the example
    // above, 400 of 300 gives 133.3%.
    image.style.cssText = rotation
      ? `width: ${(100 * upright.width) / box.width}%; rotate: ${rotation}deg`
      : ''
  }

  private showPlaceholder(token: string): void {
    // Other attributes may change while it waits; the placeholder is then left as it was drawn.
    if (token === this.shownToken) return
    this.shownToken = token
    const arrival = pictureArrival(token)
    const box = document.createElement('span')
    box.className = 'note-img-pending'
    const { width, naturalWidth, naturalHeight, pendingUrl } = this.node.attrs
    if (width) box.style.width = `${width}px`
    if (naturalWidth && naturalHeight) box.style.aspectRatio = `${naturalWidth} / ${naturalHeight}`
    // Still loading, or else a link to where it came from, or else word that the data is lost. A
    // token that nobody here knows has no arrival and takes one of the last two.
    if (arrival && !arrival.outcome) box.textContent = translateCached('pendingImages.loading')
    else if (pendingUrl) box.append(sourceLink(pendingUrl))
    else box.textContent = translateCached('pendingImages.lostData')
    this.frame.replaceChildren(box)
    // Where it is stored already, an undo has brought the placeholder back, or the page was closed
    // in the meantime.
    if (arrival?.outcome === null || arrival?.outcome?.kind === 'stored') {
      // Also for one that is stored already, the promise answers only after the current update. A
      // transaction sent from within that update would come while the editor is still drawing.
      void arrival.arrived.then(outcome => this.receive(token, outcome))
    }
  }

  private receive(token: string, outcome: PictureOutcome): void {
    const { view, node } = this
    const pos = this.getPos()
    // The position is asked for now, since text may have been written above in the meantime. With
    // another token the node waits for a different picture, or for none.
    if (view.isDestroyed || pos === undefined || node.attrs.pendingToken !== token) return
    const { tr, schema } = view.state
    const url: string = node.attrs.pendingUrl
    if (outcome.kind === 'stored') {
      const attrs = Object.entries(arrivedAttrs(outcome.picture))
      // Setting an attribute moves nothing, so the same position serves for all of them.
      for (const [name, value] of attrs) tr.setNodeAttribute(pos, name, value)
    } else if (url) {
      // A picture that can't be stored leaves its address as a linked paragraph. One without an
      // address, such as a pasted file, is deleted below.
      const text = schema.text(url, [schema.mark('link', { href: url })])
      tr.replaceWith(pos, pos + node.nodeSize, schema.node('paragraph', null, text))
    } else {
      tr.delete(pos, pos + node.nodeSize)
    }
    view.dispatch(tr.setMeta(PENDING_IMAGE_TR, true))
  }

  private resize(event: PointerEvent): void {
    const { handle, image, view } = this
    if (event.button !== 0 || !view.editable) return
    event.preventDefault()
    // Layout width, which a turn by style doesn't change: for a turned picture it is still the
    // upright one.
    const startWidth = image.offsetWidth
    const max = maxImageWidth(this.node.attrs.align, textWidth(view.dom))
    let width: number | null = null
    const move = ({ clientX }: PointerEvent) => {
      // From 300 pixels, pressed at 500 and moved to 620, it becomes 420, or 350 where that is the
      // most allowed.
      width = clampImageWidth(startWidth + clientX - event.clientX, max)
      this.layOut(width)
    }
    // The moves keep coming to the handle when the pointer has left it.
    handle.setPointerCapture(event.pointerId)
    handle.addEventListener('pointermove', move)
    // Comes however the gesture ends.
    handle.addEventListener(
      'lostpointercapture',
      () => {
        handle.removeEventListener('pointermove', move)
        // While dragging, the width is only shown; the page gets it once, at the end. A press
        // without a move leaves it null and writes nothing.
        if (width !== null) this.setAttribute('width', width)
      },
      { once: true },
    )
  }

  /**
   * Makes the caption at the first call and gives back the same element until `removeCaption`.
   */
  private showCaption(): HTMLElement {
    if (this.caption) return this.caption
    const caption = document.createElement('figcaption')
    caption.className = 'note-img-caption'
    // Formatting would be shown and not be stored.
    caption.contentEditable = 'plaintext-only'
    caption.spellcheck = true
    caption.dataset.placeholder = translateCached('noteImageToolbar.caption')
    const store = () => {
      this.ownCaption = caption.textContent
      this.setAttribute('caption', caption.textContent)
    }
    caption.addEventListener('input', event => {
      // Half-composed text isn't stored; the end of the composition does that.
      if (!(event instanceof InputEvent && event.isComposing)) store()
    })
    caption.addEventListener('compositionend', store)
    caption.addEventListener('keydown', event => this.onCaptionKey(event, caption))
    caption.addEventListener('focus', () => bringCaretToFocus(this.view, this.getPos))
    onHistory(caption, () => {
      this.ownCaption = this.node.attrs.caption
      caption.textContent = this.ownCaption
      getSelection()?.selectAllChildren(caption)
      getSelection()?.collapseToEnd()
    })
    // Chrome also tells it of an element that the editor is just taking away.
    caption.addEventListener('blur', () => {
      // A moment later it is clear whether the focus has really gone.
      setTimeout(() => {
        if (caption === document.activeElement) return
        if (caption.textContent !== this.ownCaption) store()
        // It may have come from elsewhere since.
        this.setAttribute('caption', this.node.attrs.caption.trim())
        // Now that nobody writes in it, an empty caption is removed and one that was changed
        // elsewhere is shown.
        this.render()
      })
    })
    this.dom.append(caption)
    this.caption = caption
    return caption
  }

  private removeCaption(): void {
    this.caption?.remove()
    this.caption = null
  }

  /**
   * Undo comes first, then keys that belong to the text, and only then those that leave the
   * caption. All others are left to the browser.
   */
  private onCaptionKey(event: KeyboardEvent, caption: HTMLElement): void {
    if (undoInPage(this.view, event)) {
      event.preventDefault()
      event.stopPropagation()
      return
    }
    if (event.isComposing || selectWholeLine(caption, event)) return
    const pos = this.getPos()
    const isLeadingOn = leadsOn(event)
    if (!(isLeadingOn || event.key === 'Escape') || pos === undefined) return
    event.preventDefault()
    event.stopPropagation()
    const { state } = this.view
    // One leads to a line below the picture, Escape back to the picture itself.
    const tr = isLeadingOn
      ? lineBesideBlockTr(state, pos, 1)
      : state.tr.setSelection(NodeSelection.create(state.doc, pos))
    this.view.focus()
    if (tr) this.view.dispatch(tr)
  }

  private setAttribute(name: string, value: unknown): void {
    const pos = this.getPos()
    // A value that is already there makes no transaction, so leaving a caption unchanged adds no
    // step to the history.
    if (this.view.isDestroyed || pos === undefined || this.node.attrs[name] === value) return
    const tr = this.view.state.tr.setNodeAttribute(pos, name, value)
    this.view.dispatch(name === 'caption' ? tr.setMeta(NOTE_CODE_MIRROR_TR, 'insertText') : tr)
  }
}

/**
 * Only undefined removes the attribute; 0 would be written.
 */
function setOrRemove(element: Element, name: string, value: number | undefined): void {
  if (value === undefined) element.removeAttribute(name)
  else element.setAttribute(name, String(value))
}

function sourceLink(url: string): HTMLElement {
  const link = document.createElement('a')
  const origin = describeRemoteOrigin(url) ?? translateCached('pendingImages.refused.url')
  link.textContent = translateCached('pendingImages.sourceLink', { origin })
  // An address of another scheme keeps its label but can't be followed.
  if (/^https?:\/\//i.test(url)) link.href = url
  return link
}
