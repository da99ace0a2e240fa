import type { AttributeSpec, DOMOutputSpec, Node, NodeSpec } from 'prosemirror-model'
import { ANCHOR_ID_RE } from '../items/uri'
import { textMark } from '../text/text-mark'
import { decodePercent } from './markdown/link-targets'

// A block can carry an id, so that a link can point into a page.

export const ANCHOR_ATTR = 'data-anchor-id'

function readAnchorId(element: Element): string | null {
  return element.getAttribute(ANCHOR_ATTR) || null
}

export function findAnchorPos(doc: Node, anchorId: string): number | null {
  let found: number | null = null
  doc.descendants((node, pos) => {
    if (found === null && node.attrs.anchorId === anchorId) found = pos
    return found === null && !node.isTextblock
  })
  return found
}

// Markdown leads to a heading by its words, with hyphens between them and a number behind those that
// came before. To be asked for each heading of a page in turn.
export function headingNames(): (heading: string) => string {
  const known = new Map<string, number>()
  return heading => {
    const words = hyphened(heading)
    const count = known.get(words) ?? 0
    known.set(words, count + 1)
    return count > 0 ? `${words}-${count}` : words
  }
}

function hyphened(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\s_-]/gu, '')
    .trim()
    .replace(/\s/g, '-')
}

// For the address of another page, which has no room for words.
export function headingAnchor(heading: string): string {
  const words = hyphened(heading)
  return ANCHOR_ID_RE.test(words) ? words : `h${textMark(words).replace('-', '')}`
}

// As Markdown calls it, or as the address of its page does.
export function isNamed(heading: string, name: string): boolean {
  return hyphened(heading) === hyphened(name) || headingAnchor(heading) === name
}

// Browsers and PDF know a place by its id alone: here a heading has both names that links call it by,
// and links call it by these, whatever they had for capitals and blanks.
export function withHeadingIds(html: string): string {
  const nameOf = headingNames()
  return html
    .replace(/(<a\b[^>]* href="#)([^"]+)/g, (_, start: string, place: string) => {
      return start + hyphened(plainText(decodePercent(place)))
    })
    .replace(/<h[1-6]\b[^>]*>(?=(.*?)<\/h[1-6]>)/gs, (tag, content: string) => {
      return tag + placesNamed(nameOf(plainText(content)))
    })
}

// For what leads to the title of a page by its words: it was the first heading of a note from another
// program. A heading of the text that has them goes first.
export function titlePlaces(title: string, html: string): string {
  const places = placesNamed(hyphened(title))
  return html.includes(places) ? '' : places
}

function placesNamed(name: string): string {
  const ids = name ? new Set([name, headingAnchor(name)]) : []
  return [...ids].map(id => `<span id="${id}"></span>`).join('')
}

function plainText(html: string): string {
  return html.replace(/<[^>]*>|&(?!nbsp;)\w+;/g, '').replaceAll('&nbsp;', ' ')
}

export function withAnchorAttr(spec: NodeSpec): NodeSpec {
  const { toDOM, parseDOM = [] } = spec
  const anchorId: AttributeSpec = { default: null }
  return {
    ...spec,
    attrs: { ...spec.attrs, anchorId },
    parseDOM: parseDOM.map(rule => {
      if (!rule.tag || rule.ignore) return rule
      return {
        ...rule,
        getAttrs(element: HTMLElement) {
          const own = rule.getAttrs ? rule.getAttrs(element) : rule.attrs
          if (own === false) return false
          const anchorId = readAnchorId(element)
          return anchorId ? { ...own, anchorId } : (own ?? null)
        },
      }
    }),
    ...(toDOM && { toDOM: (node: Node) => injectAnchorAttr(toDOM(node), node.attrs.anchorId) }),
  }
}

// On the outermost element, which the node is read from. The given form may be shared
// and is never changed.
function injectAnchorAttr(form: DOMOutputSpec, anchorId: string | null): DOMOutputSpec {
  if (!anchorId || !Array.isArray(form)) return form
  const [tag, second, ...rest] = form
  return hasAttributes(second)
    ? [tag, { ...second, [ANCHOR_ATTR]: anchorId }, ...rest]
    : [tag, { [ANCHOR_ATTR]: anchorId }, ...form.slice(1)]
}

export function hasAttributes(part: unknown): part is Record<string, unknown> {
  return typeof part === 'object' && part !== null && !Array.isArray(part) && !('nodeType' in part)
}
