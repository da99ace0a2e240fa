import { create } from 'zustand'

// What was begun in a field for something new. It outlives the field, not the window.

const useDrafts = create<{ drafts: Readonly<Record<string, string>> }>(() => ({ drafts: {} }))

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
