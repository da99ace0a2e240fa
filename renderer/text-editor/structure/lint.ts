import { type Extension, Facet } from '@codemirror/state'
import { ViewPlugin } from '@codemirror/view'
import { create } from 'zustand'
import { lazyExtension } from './lazy-extension'

// Marks broken JSON, XML and YAML. What finds it comes with the first text in such a language.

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

export function codeLintExtension(language: LintLanguage, onStatus?: OnLintStatus): Extension {
  return [linters[language](), onStatus ? statusReport(onStatus) : []]
}

const linterOf = (language: LintLanguage) =>
  lazyExtension(async () => (await import('./structure-lint')).structureLinter(language))

const linters = { json: linterOf('json'), xml: linterOf('xml'), yaml: linterOf('yaml') }

// Who is told. A check that ends after its editor or its language has gone finds none of them.
export const lintListeners = Facet.define<{ tell: OnLintStatus }>()

function statusReport(onStatus: OnLintStatus): Extension {
  const silent = () => {}
  const listener = { tell: silent as OnLintStatus }
  const life = ViewPlugin.define(() => {
    listener.tell = onStatus
    return {
      destroy() {
        listener.tell = silent
        onStatus(null)
      },
    }
  })
  return [lintListeners.of(listener), life]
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
