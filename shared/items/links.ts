import { parseDiagramItemBody, withoutPictures } from '../pages/diagram-body'
import { parseZelkoraItemUri, ZELKORA_URI_SCHEME } from './uri'

// Finds in a stored body what it refers to. The body is read as text, without building
// a document: this runs at every edit.

export interface ItemLinkRefs {
  // In lower case, as found.
  ids: string[]
  uris: string[]
}

const ID = '[tnmd]_[a-z0-9]+'
// A drawing that a page shows has only the second.
const DATA_ID_RE = new RegExp(`data-(?:zelkora-item|diagram)-id=(?:"(${ID})"|'(${ID})')`, 'gi')
const DIAGRAM_TOKEN_RE = /\[\[diagram:([a-z0-9_]+)(?::\d+)?(?::\d+)?\]\]/gi
const LEGACY_SCAN_RE = new RegExp(`\\[\\[(${ID})\\]\\]|#(${ID})`, 'gi')
const HAS_ITEM_ID_RE = /(?:^|\s)data-zelkora-item-id\s*=/i
const HREF_ATTR_RE = /(?:^|\s)href\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i

export function collectItemLinkRefs(
  type: string,
  bodyFormat: string | null | undefined,
  stored: string | null | undefined,
): ItemLinkRefs {
  const body = withoutPictures(stored ?? '')
  const text = withoutComments(body)
  if (text === '') return { ids: [], uris: [] }
  const links =
    type === 'diagram'
      ? diagramLinks(body)
      : isParsableItemBody(type, bodyFormat)
        ? hrefsInAnchors(text)
        : []
  const uris: string[] = []
  for (const link of links) {
    const uri = canonicalZelkoraUri(link)
    if (uri) uris.push(uri)
  }
  return { ids: readyIds(text), uris: dedupeBy(uris, uri => uri.toLowerCase()) }
}

export function itemLinkKeys(refs: ItemLinkRefs): string[] {
  return [...refs.ids, ...refs.uris]
}

// Null while either count is not known yet.
export function itemRefLinkTotalCount(
  outboundCount: number | null,
  backlinkCount: number | null,
): number | null {
  return outboundCount === null || backlinkCount === null ? null : outboundCount + backlinkCount
}

// The one form of an item's address, without its anchor; null for any other text.
export function canonicalZelkoraUri(raw: string): string | null {
  const parts = parseZelkoraItemUri(raw)
  if (!parts) return null
  return `${ZELKORA_URI_SCHEME}://${parts.projectSlug}/${parts.typeSegment}/${parts.itemSlug}`
}

function isParsableItemBody(type: string, bodyFormat: string | null | undefined): boolean {
  return type !== 'diagram' && (bodyFormat ?? 'html') === 'html'
}

const NAMED_ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
])

export function decodeHtmlEntities(raw: string): string {
  if (!raw.includes('&')) return raw
  return raw.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (whole, hex, decimal, name) => {
    if (name) return NAMED_ENTITIES.get(name.toLowerCase()) ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

// Keeps the first value of each key; values without a key are dropped.
function dedupeBy<Value>(values: readonly Value[], key: (value: Value) => string): Value[] {
  const seen = new Set([''])
  return values.filter(value => {
    const own = key(value)
    if (seen.has(own)) return false
    seen.add(own)
    return true
  })
}

function readyIds(text: string): string[] {
  const ids = new Set<string>()
  for (const pattern of [DATA_ID_RE, DIAGRAM_TOKEN_RE, LEGACY_SCAN_RE]) {
    for (const found of text.matchAll(pattern)) {
      ids.add((found[1] ?? found[2] ?? '').toLowerCase())
    }
  }
  return [...ids]
}

function diagramLinks(body: string): string[] {
  const scene = parseDiagramItemBody(body)
  if (scene.kind === 'legacy') return []
  return scene.payload.elements.flatMap(element => {
    if (typeof element !== 'object' || element === null) return []
    const { link, isDeleted } = element as { link?: unknown; isDeleted?: unknown }
    return isDeleted !== true && typeof link === 'string' ? [link] : []
  })
}

// By searching, not by one pattern over the whole: where a comment or a tag never
// ends, a pattern would walk to the end of the text from each of its beginnings.
export function withoutComments(text: string): string {
  let kept = ''
  let at = 0
  for (;;) {
    const open = text.indexOf('<!--', at)
    const close = open < 0 ? -1 : text.indexOf('-->', open + 4)
    if (close < 0) return at === 0 ? text : kept + text.slice(at)
    kept += text.slice(at, open)
    at = close + 3
  }
}

function* hrefsInAnchors(text: string): Generator<string> {
  const opening = /<a(?![\p{L}\p{N}_])/giu
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const close = text.indexOf('>', opening.lastIndex)
    if (close < 0) return
    const attributes = text.slice(opening.lastIndex, close)
    opening.lastIndex = close
    if (HAS_ITEM_ID_RE.test(attributes)) continue
    const href = HREF_ATTR_RE.exec(attributes)
    const value = href?.[1] ?? href?.[2] ?? href?.[3]
    if (value) yield decodeHtmlEntities(value).trim()
  }
}
