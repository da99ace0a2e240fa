/*
 * Draws a diagram block inside the editor and lets the user open it or drag it to another size.
 * The constructor builds the frame and registers its inner mount, into which DiagramEmbeds portals
 * the preview for the same view. A drag changes only the styles until it ends; then the size goes
 * into the document as a transaction, and the changed node comes back through update. The name is
 * written anew on changes of items, bodies or language, until destroy ends those subscriptions.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'
import { subscribeItemBodyCache, useItemsStore } from '../../../items'
import { useAppStore } from '../../../shell'
import { setDomTip, subscribeLocale, translateCached } from '../../../ui'
import { cardName } from '../card-view'
import { removeEmbedMount, setEmbedMount } from './embed-mounts'
import { clampEmbedSize, type EmbedSize } from './embed-size'
import './diagram-embed.css'

// A diagram that stands in a page: a frame of the size that the page says, with its name below.
export class DiagramEmbedView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly mount = document.createElement('div')
  private readonly title = document.createElement('button')
  private readonly openButton = document.createElement('button')
  private readonly handle = document.createElement('div')
  private readonly stops: (() => void)[]

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    const { dom, mount, title, openButton, handle } = this
    dom.className = 'note-diagram-embed'
    dom.contentEditable = 'false'
    mount.className = 'note-diagram-embed-mount'
    title.className = 'note-diagram-embed-title'
    openButton.className = 'note-diagram-embed-open'
    openButton.textContent = '↗'
    for (const button of [title, openButton]) {
      button.type = 'button'
      button.addEventListener('click', () => {
        // Reads the node at the time of the click, so after an update the button opens the diagram
        // that stands there now.
        useAppStore.getState().openItem(this.node.attrs.diagramId)
      })
    }
    handle.className = 'note-diagram-embed-resize-handle'
    handle.addEventListener('pointerdown', event => this.resize(event))
    const chrome = document.createElement('div')
    chrome.className = 'note-diagram-embed-chrome'
    chrome.append(title, openButton)
    dom.append(mount, chrome, handle)

    this.showDiagram()
    this.showSize(this.node.attrs as EmbedSize)
    const name = () => this.showNames()
    this.stops = [
      useItemsStore.subscribe(name),
      subscribeItemBodyCache(name),
      subscribeLocale(name),
    ]
  }

  update(node: Node): boolean {
    // On false ProseMirror drops this view and builds another for the new node.
    if (node.type !== this.node.type) return false
    // Compared before the field is overwritten below; afterwards both sides would be the same
    // node.
    const isOther = node.attrs.diagramId !== this.node.attrs.diagramId
    this.node = node
    if (isOther) this.showDiagram()
    this.showSize(node.attrs as EmbedSize)
    return true
  }

  // The keys of the page hold here too. A press beside the buttons chooses the block.
  stopEvent(event: Event): boolean {
    // False hands the event to ProseMirror, so shortcuts such as undo work while the focus is on a
    // button.
    if (event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey)) return false
    const { target } = event
    const own = [this.mount, this.title, this.openButton, this.handle]
    // The imported Node is ProseMirror's type and doesn't exist at run time; globalThis.Node is
    // the DOM class.
    return target instanceof globalThis.Node && own.some(part => part.contains(target))
  }

  ignoreMutation(): boolean {
    // React and the resize code write in this DOM. ProseMirror must not read those changes as
    // edits of the document.
    return true
  }

  destroy(): void {
    removeEmbedMount(this.mount)
    for (const stop of this.stops) stop()
  }

  private showDiagram(): void {
    const { diagramId } = this.node.attrs
    this.dom.dataset.diagramId = diagramId
    this.dom.dataset.zelkoraItemId = diagramId
    setEmbedMount({ place: this.mount, view: this.view, diagramId })
    this.showNames()
  }

  private showNames(): void {
    const { title, openButton, handle } = this
    const name = cardName(this.node) || translateCached('diagramEmbed.fallbackTitle')
    // Writes only a changed name, since this runs on any change of the items, even one about
    // something else.
    if (title.textContent !== name) title.textContent = name
    for (const [element, key] of [
      [openButton, 'diagramEmbed.open'],
      [handle, 'diagramEmbed.resize'],
    ] as const) {
      element.ariaLabel = translateCached(key)
      setDomTip(element, translateCached(key))
    }
  }

  // The style sheet keeps it within its line.
  private showSize(wanted: EmbedSize): void {
    const { width, height } = clampEmbedSize(wanted, Infinity)
    this.dom.style.width = `${width}px`
    this.mount.style.height = `${height}px`
  }

  private resize(event: PointerEvent): void {
    const { dom, mount, handle, view } = this
    if (event.button !== 0 || !view.editable) return
    event.preventDefault()
    const start = { width: dom.offsetWidth, height: mount.offsetHeight }
    const room = dom.parentElement ? innerWidthOf(dom.parentElement) : start.width
    // Stays null until the pointer moves, so a mere press on the handle stores nothing.
    let size: EmbedSize | null = null
    const move = ({ clientX, clientY }: PointerEvent) => {
      // Measured from where the press began, not from the last move: a start width of 400 with the
      // pointer gone from 500 to 560 asks for 460.
      const width = start.width + clientX - event.clientX
      const height = start.height + clientY - event.clientY
      size = clampEmbedSize({ width, height }, room)
      this.showSize(size)
    }
    // Keeps the moves coming to the handle when the pointer runs off it.
    handle.setPointerCapture(event.pointerId)
    handle.addEventListener('pointermove', move)
    // Comes however the gesture ends.
    handle.addEventListener(
      'lostpointercapture',
      () => {
        handle.removeEventListener('pointermove', move)
        if (size) this.storeSize(size)
      },
      { once: true },
    )
  }

  private storeSize({ width, height }: EmbedSize): void {
    const { view, node } = this
    // Asked for only now, as the block may have moved in the document during the drag.
    const pos = this.getPos()
    if (view.isDestroyed || pos === undefined) return
    if (node.attrs.width === width && node.attrs.height === height) return
    const { tr } = view.state
    // Setting an attribute shifts no positions, so pos holds for the second step too. One
    // transaction carries both values.
    view.dispatch(tr.setNodeAttribute(pos, 'width', width).setNodeAttribute(pos, 'height', height))
  }
}

function innerWidthOf(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  // clientWidth includes the padding: 700 with 24 on either side leaves 652.
  return element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
}
