// What a preview's frame and the page around it tell each other. Each document of the
// frame has a generation, and every message names the one it belongs to: messages outlive
// the document that they were meant for.

export const PREVIEW_SEARCH_REQUEST = 'zelkora:preview-search'
export const PREVIEW_SCROLL_REQUEST = 'zelkora:preview-scroll'
export const PREVIEW_UPDATE_REQUEST = 'zelkora:preview-update'
export const PREVIEW_SPY_REQUEST = 'zelkora:preview-spy'

export const PREVIEW_SEARCH_READY = 'zelkora:preview-search-ready'
export const PREVIEW_SEARCH_RESULT = 'zelkora:preview-search-result'
export const PREVIEW_SEARCH_KEY = 'zelkora:preview-search-key'
export const PREVIEW_VIEW_REPORT = 'zelkora:preview-view'
export const PREVIEW_INTERACT = 'zelkora:preview-interact'
export const PREVIEW_HOTKEY = 'zelkora:preview-hotkey'
// Somebody is there: said every now and then, to the bridge.
export const PREVIEW_INPUT = 'zelkora:preview-input'

// Both ways: where the frame is scrolled to, and where it is to be.
export const PREVIEW_PLACE = 'zelkora:preview-place'

// Who counts matches in the source to find the active one stops at the same number.
export const PREVIEW_SEARCH_CAP = 5000

// What only a user brings about. Words that are dictated come without a key.
export const USER_INPUT = ['keydown', 'beforeinput', 'pointerdown', 'pointermove', 'wheel']

// To the frame. Offsets count characters of the source with LF line ends.

export type PreviewActiveMatch =
  | { kind: 'index'; index: number }
  | { kind: 'ordinal'; ordinal: number }
  // The first match in the block that stands at the offset.
  | { kind: 'block'; offset: number; ordinal: number }

export interface PreviewSearchRequest {
  type: typeof PREVIEW_SEARCH_REQUEST
  gen: string
  seq: number
  query: string
  caseSensitive: boolean
  regexp: boolean
  wholeWord: boolean
  active: PreviewActiveMatch | null
  // Bring the active match into view.
  scroll: boolean
}

export interface PreviewScrollRequest {
  type: typeof PREVIEW_SCROLL_REQUEST
  gen: string
  offset: number
  length: number
  // Pixels to stay clear of the top edge.
  margin?: number
  flash?: boolean
}

export interface PreviewUpdateRequest {
  type: typeof PREVIEW_UPDATE_REQUEST
  gen: string
  html: string
  // Null where the view stays as it is.
  offset: number | null
  length: number | null
}

export interface PreviewSpyRequest {
  type: typeof PREVIEW_SPY_REQUEST
  gen: string
  enabled: boolean
  // Pixels from the top edge to the line of reading.
  margin: number
}

// From the frame. Whatever runs there may post anything: only what these readers give
// back is to be used.

export interface PreviewSearchReady {
  type: typeof PREVIEW_SEARCH_READY
  gen: string
}

export interface PreviewSearchResult {
  type: typeof PREVIEW_SEARCH_RESULT
  gen: string
  seq: number
  count: number
  capped: boolean
  activeIndex: number
}

export interface PreviewSearchKey {
  type: typeof PREVIEW_SEARCH_KEY
  gen: string
  key: 'find' | 'escape' | 'outline'
}

export interface PreviewViewReport {
  type: typeof PREVIEW_VIEW_REPORT
  gen: string
  offset: number
  atEnd: boolean
}

export interface PreviewInteract {
  type: typeof PREVIEW_INTERACT
  gen: string
  kind: 'pointerdown' | 'mouseup'
}

// A key that means something to the window around.
export interface PreviewHotkey {
  type: typeof PREVIEW_HOTKEY
  gen: string
  press: PreviewKeyPress
}

export interface PreviewKeyPress {
  key: string
  code: string
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
  altKey: boolean
}

export interface PreviewPlace {
  type: typeof PREVIEW_PLACE
  gen: string
  // Pixels.
  top: number
}

export function parsePreviewSearchReady(received: unknown): PreviewSearchReady | null {
  const message = messageOf(received, PREVIEW_SEARCH_READY)
  return message && { type: PREVIEW_SEARCH_READY, gen: message.gen }
}

export function parsePreviewSearchResult(received: unknown): PreviewSearchResult | null {
  const message = messageOf(received, PREVIEW_SEARCH_RESULT)
  if (!message) return null
  const { gen, seq, count, capped, activeIndex } = message
  if (typeof seq !== 'number' || typeof count !== 'number') return null
  if (typeof activeIndex !== 'number' || typeof capped !== 'boolean') return null
  return { type: PREVIEW_SEARCH_RESULT, gen, seq, count, capped, activeIndex }
}

export function parsePreviewSearchKey(received: unknown): PreviewSearchKey | null {
  const message = messageOf(received, PREVIEW_SEARCH_KEY)
  if (!message) return null
  const { gen, key } = message
  if (key !== 'find' && key !== 'escape' && key !== 'outline') return null
  return { type: PREVIEW_SEARCH_KEY, gen, key }
}

export function parsePreviewViewReport(received: unknown): PreviewViewReport | null {
  const message = messageOf(received, PREVIEW_VIEW_REPORT)
  if (!message) return null
  const { gen, offset, atEnd } = message
  if (typeof offset !== 'number' || !Number.isFinite(offset) || offset < 0) return null
  return typeof atEnd === 'boolean' ? { type: PREVIEW_VIEW_REPORT, gen, offset, atEnd } : null
}

export function parsePreviewInteract(received: unknown): PreviewInteract | null {
  const message = messageOf(received, PREVIEW_INTERACT)
  if (message?.kind !== 'pointerdown' && message?.kind !== 'mouseup') return null
  return { type: PREVIEW_INTERACT, gen: message.gen, kind: message.kind }
}

export function parsePreviewHotkey(received: unknown): PreviewHotkey | null {
  const message = messageOf(received, PREVIEW_HOTKEY)
  if (!message) return null
  const { gen, key, code, ctrlKey, metaKey, shiftKey, altKey } = message
  if (typeof key !== 'string' || typeof code !== 'string') return null
  const press = {
    key,
    code,
    ctrlKey: ctrlKey === true,
    metaKey: metaKey === true,
    shiftKey: shiftKey === true,
    altKey: altKey === true,
  }
  return { type: PREVIEW_HOTKEY, gen, press }
}

export function parsePreviewPlace(received: unknown): PreviewPlace | null {
  const message = messageOf(received, PREVIEW_PLACE)
  if (!message) return null
  const { gen, top } = message
  return Number.isFinite(top) ? { type: PREVIEW_PLACE, gen, top: top as number } : null
}

type Received = Readonly<Record<string, unknown>> & { readonly gen: string }

function messageOf(received: unknown, type: string): Received | null {
  if (typeof received !== 'object' || received === null) return null
  const message = received as Readonly<Record<string, unknown>>
  // The cast holds: `gen` has just been looked at.
  return message.type === type && typeof message.gen === 'string' ? (message as Received) : null
}
