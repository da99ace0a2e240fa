import type { Extension } from '@codemirror/state'
import { create } from 'zustand'

export type LintLanguage = 'json' | 'xml' | 'yaml'

export interface CodeDiagnostic {
  from: number
  to: number
  message: string
}

export interface CodeLintStatus {
  language: LintLanguage
  diagnostics: readonly CodeDiagnostic[]
}

// Null: the text isn't checked, or its editor has gone.
export type OnLintStatus = (status: CodeLintStatus | null) => void

export function lintableLanguage(language: string): LintLanguage | null {
  return language === 'json' || language === 'xml' || language === 'yaml' ? language : null
}

export function codeLintExtension(_language: LintLanguage, _onStatus?: OnLintStatus): Extension {
  return []
}

// The status of each open text page.
export const useCodeLintStore = create<{
  byItem: ReadonlyMap<string, CodeLintStatus>
  setStatus(itemId: string, status: CodeLintStatus | null): void
}>()((set, get) => ({
  byItem: new Map(),
  setStatus(itemId, status) {
    const byItem = new Map(get().byItem)
    if (status) byItem.set(itemId, status)
    else if (!byItem.delete(itemId)) return
    set({ byItem })
  },
}))
