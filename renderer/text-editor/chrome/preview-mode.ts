/*
 * Keeps one preview mode, split ratio and orientation for all code pages, and the page that the
 * mode belongs to. handOver changes owner and mode together, while setMode, cycle and reset change
 * the mode and leave the owner alone. A mode asked for in advance waits in pendingMode until
 * consumePendingMode takes it, and resolveCodePreviewMode ranks such a request against the saved
 * mode and the default.
 */
import { create } from 'zustand'
import type { CodePreviewKind } from '../editor/capabilities'

export type CodePreviewMode = 'source' | 'split' | 'preview'

// The page that the mode is of: the last one that had the focus.
interface PreviewOwner {
  itemId: string
  kind: CodePreviewKind | null
}

interface CodePreviewStore {
  mode: CodePreviewMode
  owner: PreviewOwner | null
  // The share of the source.
  ratio: number
  orientation: 'horizontal' | 'vertical'
  // How the next text page opens.
  pendingMode: CodePreviewMode | null
  setMode(mode: CodePreviewMode): void
  handOver(owner: PreviewOwner, mode: CodePreviewMode): void
  cycle(): void
  reset(): void
  setRatio(ratio: number): void
  toggleOrientation(): void
  requestPendingMode(mode: CodePreviewMode): void
  consumePendingMode(): CodePreviewMode | null
}

const next = { source: 'split', split: 'preview', preview: 'source' } as const

export const useCodePreviewStore = create<CodePreviewStore>((set, get) => ({
  mode: 'source',
  owner: null,
  ratio: 0.5,
  orientation: 'horizontal',
  pendingMode: null,
  setMode: mode => set({ mode }),
  // One set for both, so no subscriber sees the new owner with the mode of the page before.
  handOver: (owner, mode) => set({ owner, mode }),
  cycle: () => set(({ mode }) => ({ mode: next[mode] })),
  reset: () => set({ mode: 'source' }),
  // Neither side gets less than a quarter: 0.9 is kept as 0.75, and 0.1 as 0.25.
  setRatio: ratio => set({ ratio: Math.min(0.75, Math.max(0.25, ratio)) }),
  toggleOrientation: () =>
    set(({ orientation }) => ({
      orientation: orientation === 'horizontal' ? 'vertical' : 'horizontal',
    })),
  requestPendingMode: pendingMode => set({ pendingMode }),
  // Reading clears the request, so it counts for one page and a second call gives null.
  consumePendingMode() {
    const { pendingMode } = get()
    set({ pendingMode: null })
    return pendingMode
  },
}))

export function resolveCodePreviewMode(page: {
  kind: CodePreviewKind | null
  overCap: boolean
  pending: CodePreviewMode | null
  saved: CodePreviewMode | null | undefined
}): CodePreviewMode {
  if (page.overCap) return 'source'
  // Only null and undefined are passed over, so a saved 'source' holds against the 'split' that a
  // diagram gets by default.
  return page.pending ?? page.saved ?? (page.kind === 'diagram' ? 'split' : 'source')
}
