import { create } from 'zustand'
import { DRAFT_PLACES } from '../../shared/channels/session'
import { keepPlace, onPlacesRead, places } from './places'

// What was begun in a field for something new. It outlives the field, a lock and the power.

const KEEP_AFTER_MS = 1000

// Marks such a field that goes when it is left: over a lock it stays, or nobody would see that his
// words are still there.
export const COMPOSER_ATTR = 'data-composer'

type Drafts = Readonly<Record<string, string>>

// What was typed in this window. What was kept earlier is known to `places`.
const useDrafts = create<{ drafts: Drafts }>(() => ({ drafts: {} }))
let kept = useDrafts.getState().drafts
// The fields are drawn anew with what was kept.
onPlacesRead(() => {
  const { drafts } = useDrafts.getState()
  const same = { ...drafts }
  if (kept === drafts) kept = same
  useDrafts.setState({ drafts: same })
})

// Each has a place of its own: another window keeps what it holds at the same time.
const placeOf = (key: string) => DRAFT_PLACES + key

function draftIn(drafts: Drafts, key: string): string {
  return drafts[key] ?? places.getItem(placeOf(key)) ?? ''
}

// While one types, before the window goes and before the store is locked. What can't be stored, as
// on a full disk, doesn't count as kept.
export function keepComposerDrafts(): void {
  const { drafts } = useDrafts.getState()
  if (drafts === kept) return
  const changed = Object.entries(drafts).filter(([key, text]) => text !== kept[key])
  Promise.all(changed.map(([key, text]) => keepPlace(placeOf(key), text))).then(
    () => {
      kept = drafts
    },
    error => console.error('What was begun could not be kept:', error),
  )
}

export function areComposerDraftsKept(): boolean {
  return useDrafts.getState().drafts === kept
}

export function useComposerDraft(key: string) {
  const draft = useDrafts(state => draftIn(state.drafts, key))
  return {
    draft,
    setDraft: (text: string) => setComposerDraft(key, text),
    clearDraft: () => setComposerDraft(key, ''),
  }
}

// What could not be made comes back, before what was begun since.
export function restoreComposerDraft(key: string, sent: string): void {
  const begun = draftIn(useDrafts.getState().drafts, key)
  setComposerDraft(key, begun ? `${sent}\n${begun}` : sent)
}

// What was typed in this window, for a place that is gone.
export function moveComposerDraft(from: string, to: string): void {
  const text = useDrafts.getState().drafts[from]
  if (!text) return
  setComposerDraft(from, '')
  restoreComposerDraft(to, text)
}

export function addToComposerDraft(key: string, letters: string): void {
  setComposerDraft(key, draftIn(useDrafts.getState().drafts, key) + letters)
}

function setComposerDraft(key: string, text: string): void {
  useDrafts.setState(({ drafts }) => ({ drafts: { ...drafts, [key]: text } }))
  if (!isKeeping) setTimeout(keepTyped, KEEP_AFTER_MS)
  isKeeping = true
}

let isKeeping = false

function keepTyped(): void {
  isKeeping = false
  keepComposerDrafts()
}
