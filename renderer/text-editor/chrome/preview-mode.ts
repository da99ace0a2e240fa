import { create } from 'zustand'
import type { CodePreviewKind } from '../editor/capabilities'

export type CodePreviewMode = 'source' | 'split' | 'preview'

interface CodePreviewStore {
  mode: CodePreviewMode
  // The share of the source.
  ratio: number
  orientation: 'horizontal' | 'vertical'
  // How the next text page opens.
  pendingMode: CodePreviewMode | null
  setMode(mode: CodePreviewMode): void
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
  ratio: 0.5,
  orientation: 'horizontal',
  pendingMode: null,
  setMode: mode => set({ mode }),
  cycle: () => set(({ mode }) => ({ mode: next[mode] })),
  reset: () => set({ mode: 'source' }),
  setRatio: ratio => set({ ratio: Math.min(0.75, Math.max(0.25, ratio)) }),
  toggleOrientation: () =>
    set(({ orientation }) => ({
      orientation: orientation === 'horizontal' ? 'vertical' : 'horizontal',
    })),
  requestPendingMode: pendingMode => set({ pendingMode }),
  consumePendingMode() {
    const { pendingMode } = get()
    set({ pendingMode: null })
    return pendingMode
  },
}))

export function resolveCodePreviewMode(page: {
  kind: CodePreviewKind
  overCap: boolean
  pending: CodePreviewMode | null
  saved: CodePreviewMode | null | undefined
}): CodePreviewMode {
  if (page.overCap) return 'source'
  return page.pending ?? page.saved ?? (page.kind === 'diagram' ? 'split' : 'source')
}
