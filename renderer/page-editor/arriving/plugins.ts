import type { Plugin } from 'prosemirror-state'
import { imageCopyPlugin } from '../images/image-copy'
import { attachmentsPlugin } from './pasted-and-dropped'
import { pendingImagesPlugin } from './pictures-in-html'
import { awaitedPlacesPlugin } from './places'

// Pictures and files that come into a page, by whatever way. They take their time, and the user goes
// on meanwhile:
//
//  1. `pasted-and-dropped`, `pictures-in-html`, `pasted-shapes` and `linked-files` take them.
//  2. A sign stands in the text for what is on its way: for a picture its placeholder (`pictures`),
//     which has a size and is stored with the page, for anything else a place that moves with the
//     text (`places`).
//  3. What has arrived takes the place of its sign, or is written into the page that was left
//     meanwhile (`left-pages`).
//
// They are stored with an item: a page without one takes none.
export function arrivalPlugins(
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
