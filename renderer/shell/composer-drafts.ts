import { create } from 'zustand'
import { onPlacesRead, places } from './places'

// What was begun in a field for something new. It outlives the field, and a lock.

type Drafts = Readonly<Record<string, string>>

const PLACE = 'composer-drafts'

const useDrafts = create<{ drafts: Drafts }>(() => ({ drafts: readKept() }))
let kept = useDrafts.getState().drafts
onPlacesRead(() => {
  kept = readKept()
  // What was typed since comes first.
  useDrafts.setState(({ drafts }) => ({
    drafts: Object.keys(drafts).length > 0 ? { ...kept, ...drafts } : kept,
  }))
})

function readKept(): Drafts {
  // Nothing but `keepComposerDrafts` writes them.
  return JSON.parse(places.getItem(PLACE) || '{}') as Drafts
}

// Before the window goes, or the store is locked.
export function keepComposerDrafts(): void {
  kept = useDrafts.getState().drafts
  places.setItem(PLACE, JSON.stringify(kept))
}

export function areComposerDraftsKept(): boolean {
  return useDrafts.getState().drafts === kept
}

export function useComposerDraft(key: string) {
  const draft = useDrafts(state => state.drafts[key] ?? '')
  return {
    draft,
    setDraft: (text: string) => setComposerDraft(key, text),
    clearDraft: () => setComposerDraft(key, ''),
  }
}

// What could not be made comes back, before what was begun since.
export function restoreComposerDraft(key: string, sent: string): void {
  const begun = useDrafts.getState().drafts[key]
  setComposerDraft(key, begun ? `${sent}\n${begun}` : sent)
}

export function addToComposerDraft(key: string, letters: string): void {
  setComposerDraft(key, (useDrafts.getState().drafts[key] ?? '') + letters)
}

function setComposerDraft(key: string, text: string): void {
  const { [key]: _old, ...others } = useDrafts.getState().drafts
  useDrafts.setState({ drafts: text === '' ? others : { ...others, [key]: text } })
}
