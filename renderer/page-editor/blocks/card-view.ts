import type { Node } from 'prosemirror-model'
import type { NodeView } from 'prosemirror-view'
import { itemById, useAppStore, useItemsStore } from '../../stores'
import { translateCached } from '../../ui'

// A page, a diagram or a file that stands in a page, by its name. A press opens an item.
export class CardView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly name = document.createElement('button')
  private readonly stop: () => void

  constructor(private readonly node: Node) {
    this.dom.className = 'note-card'
    this.dom.contentEditable = 'false'
    this.dom.dataset.kind = node.type.name
    this.name.type = 'button'
    this.name.addEventListener('click', () => {
      const id = this.itemId()
      if (id) useAppStore.getState().openItem(id)
    })
    this.dom.append(this.name)
    this.show()
    this.stop = useItemsStore.subscribe(() => this.show())
  }

  stopEvent(event: Event): boolean {
    return event.target === this.name && event.type !== 'dragstart'
  }

  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    this.stop()
  }

  private itemId(): string {
    return this.node.attrs.pageId ?? this.node.attrs.diagramId ?? ''
  }

  private show(): void {
    const item = itemById(useItemsStore.getState().items, this.itemId())
    const name = this.node.attrs.filename ?? item?.title
    this.name.textContent = name || translateCached('pageHeader.untitled')
  }
}
