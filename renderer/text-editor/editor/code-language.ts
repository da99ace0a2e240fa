import type { Compartment, Extension } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { indentationMarkers } from '@replit/codemirror-indentation-markers'
import { languageExtension, noteCodeBaseLanguage } from '../structure/grammars'
import { codeLintExtension, lintableLanguage, type OnLintStatus } from '../structure/lint'

const WITHOUT_GUIDES = new Set(['log', 'plain', 'diff'])

// What the language compartment of a text page holds.
export function codePageLanguage(language: string, onLintStatus?: OnLintStatus): Extension {
  return [
    languageExtension(language),
    WITHOUT_GUIDES.has(language) ? [] : indentGuides(),
    lint(language, onLintStatus),
  ]
}

export function reconfigureLanguage(
  view: EditorView,
  compartment: Compartment,
  language: string,
  onLintStatus?: OnLintStatus,
): void {
  view.dispatch({ effects: compartment.reconfigure(codePageLanguage(language, onLintStatus)) })
}

// What that of a code block holds.
export function noteCodeLanguageExtension(
  language: string,
  { noLint = false }: { noLint?: boolean } = {},
): Extension {
  return [noteCodeBaseLanguage(language), noLint ? [] : lint(language)]
}

function lint(language: string, onStatus?: OnLintStatus): Extension {
  const lintLanguage = lintableLanguage(language)
  return lintLanguage ? codeLintExtension(lintLanguage, onStatus) : []
}

const guide = (percent: number) => `color-mix(in srgb, var(--color-fg) ${percent}%, transparent)`

// One for all editors: each has a style sheet of its own, and with every new one the browser reads
// all of them again.
let guides: Extension | undefined

export function indentGuides(): Extension {
  const colors = {
    light: guide(12),
    dark: guide(12),
    activeLight: guide(30),
    activeDark: guide(30),
  }
  guides ??= indentationMarkers({ highlightActiveBlock: true, colors })
  return guides
}
