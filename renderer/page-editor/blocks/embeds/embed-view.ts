/*
 * Draws an embedded diagram or page as a block of the editor, with a title, an open button and a
 * resize handle. What differs between the two sits in two EmbedKind objects; the view picks one in
 * its constructor and keeps it. The content itself is drawn elsewhere, into the mount that is
 * registered in the embed-mounts store and taken out again by destroy. A resize previews through
 * styles alone and writes the node's attributes when the drag ends, after which update shows the
 * stored values.
 */
import type { Attrs, Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'
import { clampPageEmbedHeight } from '../../../../shared/editor/schema/atom-nodes'
import type { MessageKey } from '../../../../shared/messages'
import { subscribeItemBodyCache, useItemsStore } from '../../../items'
import { useAppStore } from '../../../shell'
import { setDomTip, subscribeLocale, translateCached } from '../../../ui'
import { bringCaretToFocus } from '../../core/own-carets'
import { removeEmbedMount, setEmbedMount } from './embed-mounts'
import { clampEmbedSize, type EmbedSize } from './embed-size'
import { embeddedTitle, itemIdOf } from './embedded-item'
import './embeds.css'

interface EmbedKind {
  name: 'diagram' | 'page'
  // Without a name of its own it is called so.
  fallbackTitle(): string
  openLabel: MessageKey
  resizeLabel: MessageKey
  /**
   * The keys of the result decide which attributes a resize stores, so a kind leaves out what
   * can't be changed.
   */
  clamp(size: EmbedSize, room: number): Partial<EmbedSize>
  /**
   * Gets the node's attributes, but during a drag only the result of clamp, so it may read no more
   * than clamp returns.
   */
  show(frame: HTMLElement, mount: HTMLElement, attrs: Attrs): void
}

const DIAGRAM: EmbedKind = {
  name: 'diagram',
  // A function rather than a string, so the text is looked up again after a change of language.
  fallbackTitle: () => translateCached('diagramEmbed.fallbackTitle'),
  openLabel: 'diagramEmbed.open',
  resizeLabel: 'diagramEmbed.resize',
  clamp: clampEmbedSize,
  // The style sheet keeps it within its line.
  show(frame, mount, attrs) {
    // Infinity lifts the limit by the line, but the fixed bounds still hold: 100 by 1000 becomes
    // 200 by 800.
    const { width, height } = clampEmbedSize(attrs as EmbedSize, Infinity)
    frame.style.width = `${width}px`
    mount.style.height = `${height}px`
  },
}

// As wide as the text around it, and no higher than it needs.
const PAGE: EmbedKind = {
  name: 'page',
  fallbackTitle: () => translateCached('scope.item.note'),
  openLabel: 'linkCaretBar.openPage',
  resizeLabel: 'pageEmbed.resizeHeight',
  // No width in the result, so dragging sideways has no effect on a page.
  clamp: ({ height }) => ({ height: clampPageEmbedHeight(height) }),
  show(_frame, mount, { height }) {
    // A maximum, not a height: a short page takes less room than the attribute allows.
    mount.style.maxHeight = `${clampPageEmbedHeight(height)}px`
  },
}

// A diagram or another page that stands in a page, and follows what is written there.
export class EmbedView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly kind: EmbedKind
  private readonly mount = document.createElement('div')
  private readonly title = document.createElement('button')
  private readonly openButton = document.createElement('button')
  private readonly handle = document.createElement('div')
  private readonly stops: (() => void)[]
  /**
   * True from a dragstart in the block's own parts until its dragend. stopEvent needs it because a
   * later dragover doesn't tell where the drag began.
   */
  private isDraggedFrom = false

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    const { dom, mount, title, openButton, handle } = this
    // Any type other than page_embed is treated as a diagram. The choice holds for good, since
    // update refuses a node of another type.
    this.kind = node.type.name === 'page_embed' ? PAGE : DIAGRAM
    const prefix = `note-${this.kind.name}-embed`
    dom.className = prefix
    dom.contentEditable = 'false'
    mount.className = `${prefix}-mount`
    // Its text takes presses, and then the keys as well: they would change the page elsewhere.
    mount.tabIndex = 0
    // Unlike focus, focusin bubbles, so focus on an element within the mount counts as well.
    mount.addEventListener('focusin', () => bringCaretToFocus(view, getPos))
    dom.addEventListener('dragend', () => {
      this.isDraggedFrom = false
    })
    title.className = `${prefix}-title`
    openButton.className = `${prefix}-open`
    openButton.textContent = '↗'
    for (const button of [title, openButton]) {
      button.type = 'button'
      button.addEventListener('click', () => {
        useAppStore.getState().openItem(itemIdOf(this.node))
      })
    }
    handle.className = `${prefix}-resize-handle`
    handle.addEventListener('pointerdown', event => this.resize(event))
    const chrome = document.createElement('div')
    chrome.className = `${prefix}-chrome`
    chrome.append(title, openButton)
    // A page has its title above the content, a diagram below it.
    dom.append(...(this.kind === PAGE ? [chrome, mount] : [mount, chrome]), handle)
    this.showItem()
    this.kind.show(dom, mount, node.attrs)

    const name = () => this.showNames()
    this.stops = [
      useItemsStore.subscribe(name),
      subscribeItemBodyCache(name),
      subscribeLocale(name),
    ]
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    // Must come before this.node is replaced, or the two ids would always match and the old item
    // would stay on show.
    const isOther = itemIdOf(node) !== itemIdOf(this.node)
    this.node = node
    if (isOther) this.showItem()
    this.kind.show(this.dom, this.mount, node.attrs)
    return true
  }

  // The keys of the page hold here too. A press beside the buttons chooses the block, and what is dropped
  // comes beside it. Its own words don't: whoever selects others there would drag the former ones.
  stopEvent(event: Event): boolean {
    const { target, type } = event
    // Tested before the target, which may well lie in the mount: a drag from outside has to reach
    // ProseMirror even there. Only a drag that began in here is kept from it.
    if (type === 'dragover' || type === 'drop') return this.isDraggedFrom
    if (event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey)) return false
    const own = [this.mount, this.title, this.openButton, this.handle]
    const isOwn = target instanceof globalThis.Node && own.some(part => part.contains(target))
    // Set on each dragstart, so one that begins beside the own parts clears a former true.
    if (type === 'dragstart') this.isDraggedFrom = isOwn
    return isOwn
  }

  ignoreMutation(): boolean {
    // The mount is filled from outside the editor; ProseMirror would otherwise take that for edits
    // and redraw the block.
    return true
  }

  destroy(): void {
    removeEmbedMount(this.mount)
    for (const stop of this.stops) stop()
  }

  private showItem(): void {
    const itemId = itemIdOf(this.node)
    // The key becomes diagramId or pageId, thus data-diagram-id or data-page-id in the DOM.
    this.dom.dataset[`${this.kind.name}Id`] = itemId
    this.dom.dataset.zelkoraItemId = itemId
    // The store finds entries by place, so calling this again for another item replaces the entry
    // instead of adding a second.
    setEmbedMount({ place: this.mount, view: this.view, kind: this.kind.name, itemId })
    this.showNames()
  }

  private showNames(): void {
    const { title, openButton, handle, kind } = this
    // The title is undefined before the item is loaded and may be blank; both give the fallback.
    // The subscriptions call this again once the item arrives.
    const name = embeddedTitle(this.node)?.trim() || kind.fallbackTitle()
    if (title.textContent !== name) title.textContent = name
    for (const [element, key] of [
      [openButton, kind.openLabel],
      [handle, kind.resizeLabel],
    ] as const) {
      element.ariaLabel = translateCached(key)
      setDomTip(element, translateCached(key))
    }
  }

  private resize(event: PointerEvent): void {
    const { dom, mount, handle, view, kind } = this
    if (event.button !== 0 || !view.editable) return
    event.preventDefault()
    // The height comes from the attribute, not the screen. A page with 400 allowed may show only
    // 150; dragged down by 50 it asks for 450, where the measured height would give 200.
    const start = { width: dom.offsetWidth, height: Number(this.node.attrs.height) }
    const room = dom.parentElement ? innerWidthOf(dom.parentElement) : start.width
    let size: Partial<EmbedSize> | null = null
    const move = ({ clientX, clientY }: PointerEvent) => {
      const width = start.width + clientX - event.clientX
      const height = start.height + clientY - event.clientY
      size = kind.clamp({ width, height }, room)
      kind.show(dom, mount, size)
    }
    handle.setPointerCapture(event.pointerId)
    handle.addEventListener('pointermove', move)
    // Comes however the gesture ends.
    handle.addEventListener(
      'lostpointercapture',
      () => {
        handle.removeEventListener('pointermove', move)
        // Without a move there is no size, and a mere press leaves the document alone.
        if (size) this.storeSize(size)
      },
      { once: true },
    )
  }

  private storeSize(size: Partial<EmbedSize>): void {
    const { view, node } = this
    const pos = this.getPos()
    // Keeps only what differs: from 400 by 300 to 400 by 350 just the height remains. With nothing
    // left, no transaction is sent and undo gets no empty step.
    const changes = Object.entries(size).filter(([name, value]) => node.attrs[name] !== value)
    if (view.isDestroyed || pos === undefined || changes.length === 0) return
    const { tr } = view.state
    // The steps gather in the same tr, and pos stays valid because attributes don't change the
    // length of the document.
    for (const [name, value] of changes) tr.setNodeAttribute(pos, name, value)
    view.dispatch(tr)
  }
}

/**
 * The width left for content, as clientWidth counts the padding in: 700 with 24 on either side
 * gives 652. resize uses it as the room for clamp.
 */
function innerWidthOf(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element)
  return element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
}
