import type { Plugin } from 'prosemirror-state'
import { awaitedPlacesPlugin } from '../files/awaited-places'
import { attachmentsPlugin } from './attachments-plugin'
import { imageCopyPlugin } from './image-copy'
import { pendingImagesPlugin } from './pending-images'

// Pictures are stored with an item: a page without one takes none.
export function imagePlugins(
  itemId: string,
  getScrollContainer: () => HTMLElement | null,
): Plugin[] {
  return [
    awaitedPlacesPlugin(),
    attachmentsPlugin(itemId, getScrollContainer),
    imageCopyPlugin(),
    pendingImagesPlugin(itemId),
  ]
}
