import type { Item } from '../records'

export const ZELKORA_URI_SCHEME = 'zelkora'
const START = `${ZELKORA_URI_SCHEME}://`

// Names a block inside a page. Begins with a letter, so that it is also an id of HTML.
export const ANCHOR_ID_RE = /^[a-z][a-z0-9]{3,23}$/

export function newAnchorId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(10))
  const letters = 'abcdefghijklmnopqrstuvwxyz012345'
  const id = [...bytes].map((byte, at) => letters[byte % (at === 0 ? 16 : 32)])
  return id.join('')
}

export interface ItemUriParts {
  // The project's id: projects have no other slug.
  projectSlug: string
  typeSegment: string
  itemSlug: string
  anchor?: string
}

// The last two are types of earlier times, pages today.
const TYPE_SEGMENTS = ['note', 'task', 'diagram', 'code', 'meeting']

export function buildZelkoraItemUri(parts: ItemUriParts): string {
  const { projectSlug, typeSegment, itemSlug, anchor } = parts
  const uri = `${START}${encodeURIComponent(projectSlug)}/${typeSegment}/${encodeURIComponent(itemSlug)}`
  return anchor && ANCHOR_ID_RE.test(anchor) ? `${uri}#${anchor}` : uri
}

export function uriOfItem(
  { project_id, type, slug }: Pick<Item, 'project_id' | 'type' | 'slug'>,
  anchor = '',
): string {
  return buildZelkoraItemUri({ projectSlug: project_id, typeSegment: type, itemSlug: slug, anchor })
}

// The scheme may be missing; a bad anchor is dropped.
export function parseZelkoraItemUri(raw: string): ItemUriParts | null {
  const text = raw.trim()
  const rest = hasScheme(text) ? text.slice(START.length) : text
  const hash = rest.indexOf('#')
  const path = hash < 0 ? rest : rest.slice(0, hash)
  const anchor = hash < 0 ? '' : rest.slice(hash + 1)
  const [project, typeSegment, item, ...more] = pieces(path)
  if (!project || !typeSegment || !item || more.length > 0) return null
  if (!TYPE_SEGMENTS.includes(typeSegment)) return null
  const projectSlug = decode(project)
  const itemSlug = decode(item)
  if (!projectSlug || !itemSlug) return null
  const parts: ItemUriParts = { projectSlug, typeSegment, itemSlug }
  if (ANCHOR_ID_RE.test(anchor)) parts.anchor = anchor
  return parts
}

export function parseProjectUri(raw: string): string | null {
  const text = raw.trim()
  if (!hasScheme(text)) return null
  const [word, id, ...more] = pieces(text.slice(START.length))
  if (word?.toLowerCase() !== 'project' || !id || more.length > 0) return null
  return decode(id)
}

function hasScheme(text: string): boolean {
  return text.slice(0, START.length).toLowerCase() === START
}

function pieces(path: string): string[] {
  // Nothing that long is an address; a text of megabytes need not be taken apart.
  return path.length > 8192 ? [] : path.split('/').filter(piece => piece !== '')
}

function decode(piece: string): string | null {
  try {
    return decodeURIComponent(piece)
  } catch {
    return null
  }
}
