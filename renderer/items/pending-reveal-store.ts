import { create } from 'zustand'

export type RevealTarget = { kind: 'anchor'; anchorId: string } | { kind: 'query'; text: string }

export interface PendingReveal {
  itemId: string
  target: RevealTarget
}

interface PendingRevealStore {
  reveal: PendingReveal | null
  givenUp: PendingReveal | null
  request(itemId: string, target: RevealTarget): void
  invalidateForOther(itemId: string): void
  clearFor(itemId: string): void
  clearQueryTarget(): void
  clearQueryFor(itemId: string): void
}

// The one place inside a page that is to be shown as soon as the page is open.
export const usePendingRevealStore = create<PendingRevealStore>((set, get) => {
  const clearIf = (matches: (reveal: PendingReveal) => boolean) => {
    const { reveal } = get()
    if (reveal && matches(reveal)) set({ reveal: null })
  }
  // Whoever types before the place is shown goes on where he is: there the word has to end, too.
  const giveUp = () => set({ reveal: null, givenUp: get().reveal })
  return {
    reveal: null,
    givenUp: null,
    request(itemId, target) {
      set({ reveal: { itemId, target } })
      window.addEventListener('beforeinput', giveUp, { capture: true, once: true })
    },
    invalidateForOther: itemId => clearIf(reveal => reveal.itemId !== itemId),
    clearFor: itemId => clearIf(reveal => reveal.itemId === itemId),
    clearQueryTarget: () => clearIf(reveal => reveal.target.kind === 'query'),
    clearQueryFor: itemId =>
      clearIf(reveal => reveal.itemId === itemId && reveal.target.kind === 'query'),
  }
})

// Asked before a page goes back to its last caret and scroll place: an anchor wins.
export function peekPendingAnchorReveal(itemId: string | null): PendingReveal | null {
  const { reveal } = usePendingRevealStore.getState()
  return reveal?.itemId === itemId && reveal.target.kind === 'anchor' ? reveal : null
}
