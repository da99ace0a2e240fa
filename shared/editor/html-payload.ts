import { parseZelkoraItemUri, ZELKORA_URI_SCHEME } from '../items/uri'

// Reading HTML from the clipboard: what does it hold beside the one thing expected?

// Elements without content of their own. Word processors put "o:p" around everything.
const NEUTRAL_WRAPPERS: ReadonlySet<string> = new Set(
  'div p span b i u em strong font section article br o:p'.split(' '),
)

const NON_CONTENT = 'style, script, meta, link, title'

// The parser makes an inert document: nothing in it runs or loads.
export function parseHtmlPayload(html: string, parser: DOMParser): Document {
  const payload = parser.parseFromString(html, 'text/html')
  for (const element of payload.body.querySelectorAll(NON_CONTENT)) element.remove()
  return payload
}

export function hasSignificantContent(root: Element): boolean {
  return !isNeutral(root) || collapsedText(root) !== ''
}

export function collapsedText(element: Element): string {
  return (element.textContent ?? '').replaceAll('\u00a0', ' ').trim()
}

export type ItemLinkInHtml =
  | { state: 'none' }
  | { state: 'ref'; ref: string }
  // An item link, but not alone or not whole.
  | { state: 'dirty' }

export function zelkoraRefFromHtmlPayload(html: string, parser: DOMParser): ItemLinkInHtml {
  if (!ITEM_ADDRESS.test(html)) return { state: 'none' }
  const { body } = parseHtmlPayload(html, parser)
  const links = [...body.querySelectorAll('a[href]')].filter(link =>
    ITEM_ADDRESS_START.test(link.getAttribute('href') ?? ''),
  )
  const [link] = links
  if (!link) return { state: 'none' }
  const ref = link.getAttribute('href') ?? ''
  const isWhole = parseZelkoraItemUri(ref) && collapsedText(link) !== '' && isNeutral(link)
  if (links.length > 1 || !isWhole) return { state: 'dirty' }
  link.remove()
  return hasSignificantContent(body) ? { state: 'dirty' } : { state: 'ref', ref }
}

// The scheme may be written with character references.
const ITEM_ADDRESS = new RegExp(`${ZELKORA_URI_SCHEME}://|&(?:#|colon;|sol;)`, 'i')
const ITEM_ADDRESS_START = new RegExp(`^${ZELKORA_URI_SCHEME}://`, 'i')

function isNeutral(root: Element): boolean {
  return [...root.querySelectorAll('*')].every(element =>
    NEUTRAL_WRAPPERS.has(element.tagName.toLowerCase()),
  )
}
