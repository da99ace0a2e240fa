/*
 * Keeps a decode result for each page id. Both actions build a new Map instead of changing the old
 * one, since subscribers notice a change by reference.
 */
import { create } from 'zustand'
import type { DecodeResult } from '../../../shared/code/decode-text'

// What the decoded pane of each text page shows.
export const useCodeDecodeStore = create<{
  views: ReadonlyMap<string, DecodeResult>
  show(itemId: string, result: DecodeResult): void
  close(itemId: string): void
}>(set => ({
  views: new Map(),
  show: (itemId, result) => set(({ views }) => ({ views: new Map(views).set(itemId, result) })),
  close: itemId =>
    set(({ views }) => ({ views: new Map([...views].filter(([id]) => id !== itemId)) })),
}))
