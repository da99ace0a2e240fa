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

// What was typed since it was sent stays.
export function clearComposerDraftIfUnchanged(key: string, sent: string): void {
  if (useDrafts.getState().drafts[key] === sent) setComposerDraft(key, '')
}

function setComposerDraft(key: string, text: string): void {
  const { [key]: _old, ...others } = useDrafts.getState().drafts
  useDrafts.setState({ drafts: text === '' ? others : { ...others, [key]: text } })
}
