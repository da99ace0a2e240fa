/*
 * Draws the card of a page or file as one button and keeps its name up to date. Each change of the
 * item store or of the cache of bodies draws the name again, and a name still unknown makes the
 * card ask for its item, whose arrival in the cache leads back here. Both subscriptions last until
 * `destroy`.
 */
import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'
import {
  ensureItemBody,
  itemById,
  peekItemBody,
  subscribeItemBodyCache,
  useItemsStore,
} from '../../items'
import { useAppStore } from '../../shell'
import { translateCached } from '../../ui'

// A page or a file that stands in a page, by its name. A press opens a page.
export class CardView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly name = document.createElement('button')
  private readonly stops: (() => void)[]

  constructor(private readonly node: Node) {
    this.dom.className = 'note-card'
    this.dom.contentEditable = 'false'
    this.dom.dataset.kind = node.type.name
    this.name.type = 'button'
    this.name.addEventListener('click', () => {
      const id = itemIdOf(this.node)
      if (id) useAppStore.getState().openItem(id)
    })
    this.dom.append(this.name)
    this.show()
    const show = () => this.show()
    this.stops = [useItemsStore.subscribe(show), subscribeItemBodyCache(show)]
  }

  stopEvent(event: Event): boolean {
    // The button handles its own presses, but a drag is left to ProseMirror, so that the card can
    // be moved by its name.
    return event.target === this.name && event.type !== 'dragstart'
  }

  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    for (const stop of this.stops) stop()
  }

  private show(): void {
    const id = itemIdOf(this.node)
    const name = cardName(this.node)
    // Only undefined asks for the item: an empty title is loaded already and just shows as
    // untitled.
    if (id && name === undefined) ensureItemBody(id)
    this.name.textContent = name || translateCached('pageHeader.untitled')
  }
}

// Undefined until its item is loaded.
export function cardName(node: Node): string | undefined {
  const id = itemIdOf(node)
  // The list holds only the items of the current project.
  const item = itemById(useItemsStore.getState().items, id) ?? peekItemBody(id)
  return node.attrs.filename ?? item?.title
}

/**
 * Empty for a card that names neither a page nor a diagram: a press on it opens nothing.
 */
export function itemIdOf({ attrs }: Node): string {
  return attrs.pageId ?? attrs.diagramId ?? ''
}
