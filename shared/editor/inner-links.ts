import { ANCHOR_ID_RE } from '../items/uri'
import { ANCHOR_ATTR } from './anchors'
import { decodePercent } from './markdown/link-targets'

const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, table'

// Other programs lead within a page by the ids of its elements, as Word does to headings and
// footnotes. Here only blocks have a name, and one of their own kind. `newName`: for what comes into a
// page, where another document can have used the same ids.
export function nameLinkedBlocks(root: Element, newName?: () => string): void {
  const places = new Map<string, Element>()
  for (const place of root.querySelectorAll('[id], a[name]')) {
    for (const id of [place.id, place.getAttribute('name')]) if (id) places.set(id, place)
  }
  for (const link of root.querySelectorAll('a[href^="#"]')) {
    const id = decodePercent(link.getAttribute('href')?.slice(1) ?? '')
    const place = places.get(id)
    const block = place && (place.closest(BLOCKS) ?? place.querySelector(BLOCKS) ?? below(place))
    if (!block) continue
    const letters = newName?.() ?? id.toLowerCase().replace(/[^a-z0-9]/g, '')
    const fresh = ANCHOR_ID_RE.test(letters) ? letters : `place${[...places.keys()].indexOf(id)}`
    const name = block.getAttribute(ANCHOR_ATTR) ?? fresh
    block.setAttribute(ANCHOR_ATTR, name)
    link.setAttribute('href', `#${name}`)
  }
}

// Of a mark that stands between blocks, as Word has one above each comment.
function below(mark: Element): Element | null {
  let place: Element | null = mark
  while (place && !place.textContent?.trim()) {
    const next = place.nextElementSibling
    if (next) return next.matches(BLOCKS) ? next : null
    place = place.parentElement
  }
  return null
}
