import type { Node } from 'prosemirror-model'
import { itemById, peekItemBody, useItemsStore } from '../../../items'

// The diagram or page that a block shows.
export function itemIdOf({ attrs }: Node): string {
  return attrs.pageId ?? attrs.diagramId ?? ''
}

// Undefined until it is loaded.
export function embeddedTitle(node: Node): string | undefined {
  const id = itemIdOf(node)
  // The list holds only the items of the current project.
  return (itemById(useItemsStore.getState().items, id) ?? peekItemBody(id))?.title
}
