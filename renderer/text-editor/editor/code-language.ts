/*
 * Builds what a language compartment holds: the grammar, linting where the language has a linter
 * and, on text pages, indent guides. Another language for an open page comes as a reconfiguration
 * of that compartment, so the text, the selection and the other extensions stay as they are.
 */
import type { Compartment, Extension } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { languageExtension, noteCodeBaseLanguage } from '../structure/grammars'
import { codeLintExtension, lintableLanguage, type OnLintStatus } from '../structure/lint'
import { indentGuides } from './indent-guides'

const WITHOUT_GUIDES = new Set(['log', 'plain', 'diff'])

// What the language compartment of a text page holds.
export function textPageLanguage(language: string, onLintStatus?: OnLintStatus): Extension {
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
  view.dispatch({ effects: compartment.reconfigure(textPageLanguage(language, onLintStatus)) })
}

// What that of a code block holds.
export function noteCodeLanguageExtension(
  language: string,
  { noLint = false }: { noLint?: boolean } = {},
): Extension {
  return [noteCodeBaseLanguage(language), noLint ? [] : lint(language)]
}

/**
 * A language that can't be linted gives an empty extension, so callers put the result in their
 * list without asking.
 */
function lint(language: string, onStatus?: OnLintStatus): Extension {
  const lintLanguage = lintableLanguage(language)
  return lintLanguage ? codeLintExtension(lintLanguage, onStatus) : []
}
