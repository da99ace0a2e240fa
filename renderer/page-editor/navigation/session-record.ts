import { places } from '../../shell'
import type { BlockCaret } from './block-caret'
import type { LettersAround } from './left-place'
import type { TopPlace } from './top-place'

// Where one was in a page, for the next time it opens.
export interface EditorSessionRecord extends Partial<SavedPosition> {
  scrollTop?: number
  // What `scrollTop` alone can't say. Null: one sees the beginning of the page.
  top?: (SavedPosition & TopPlace) | null
  // Right before `pos`, where one goes on.
  unstored?: string
  // Of a word in which `pos` stands, how many letters lie before and behind it.
  inWord?: LettersAround | null
  // Of the block before `pos`, when one wrote in that.
  inBlock?: BlockCaret | null
  maximizedCodeIndex?: number | null
}

export interface SavedPosition {
  pos: number
  // Before `pos`. The page comes back without them once it is read from the store.
  droppedSpaces?: number
  // How far `pos` stands in its line, and with what that begins.
  offset?: number
  words?: string
}

const KEY = 'zelkora-editor-sessions'
// All of them are read at each start. Whoever comes back to an older page begins at its top.
const MAX_PAGES = 300

export function loadSession(itemId: string): EditorSessionRecord | null {
  return readSessions()[itemId] ?? null
}

// Leaves what other parts keep there.
export function saveSession(itemId: string, fields: EditorSessionRecord): void {
  const { [itemId]: before, ...others } = readSessions()
  const latest = [...Object.entries(others), [itemId, { ...before, ...fields }]].slice(-MAX_PAGES)
  places.setItem(KEY, JSON.stringify(Object.fromEntries(latest)))
}

function readSessions(): Record<string, EditorSessionRecord> {
  // Nothing but `saveSession` writes them.
  return JSON.parse(places.getItem(KEY) || '{}') as Record<string, EditorSessionRecord>
}

// Save where one is in the pages that are open.
export const openPlaces = new Set<() => void>()

// Whoever closes the window has often just typed.
export function saveOpenPlaces(): void {
  for (const save of openPlaces) save()
}
