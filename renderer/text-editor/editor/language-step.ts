/*
 * Ties the language of a page to the undo history of its text. A change dispatched with
 * withLanguage puts the language read at that moment beside its undo step, and undo and redo give
 * it back through choose. Loading the module also replaces toJSON and fromJSON of the library's
 * history field, for all editors, so that a stored history keeps these languages.
 */
import { historyField, invertedEffects } from '@codemirror/commands'
import { type Extension, StateEffect } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { TextPageLanguage } from '../../../shared/code/languages'

export interface ChosenLanguage {
  // Null: the page's text tells it.
  read(): TextPageLanguage | null
  choose(language: TextPageLanguage | null): void
}

const languageOf = StateEffect.define<TextPageLanguage | null>()

// For a change after which the page has another language: both are undone together.
export const withLanguage = languageOf.of(null)

/**
 * read() is asked while the change is being applied and must still give the language before it. On
 * undo it runs before the listener calls choose, so redo gets the language that undo takes away.
 */
export function undoneWithLanguage({ read, choose }: ChosenLanguage): Extension {
  return [
    invertedEffects.of(({ effects }) =>
      effects.some(effect => effect.is(languageOf)) ? [languageOf.of(read())] : [],
    ),
    EditorView.updateListener.of(({ transactions }) => {
      for (const transaction of transactions) {
        if (!transaction.isUserEvent('undo') && !transaction.isUserEvent('redo')) continue
        for (const effect of transaction.effects) if (effect.is(languageOf)) choose(effect.value)
      }
    }),
  ]
}

// The library stores no effects with its history. The language stands beside its step.
interface Step {
  effects: readonly StateEffect<unknown>[]
}
type Steps<Each> = Record<'done' | 'undone', readonly Each[]>
type StoredSteps = Steps<{ language?: TextPageLanguage | null }>

const { spec } = historyField as unknown as {
  spec: { toJSON(steps: Steps<Step>): StoredSteps; fromJSON(stored: StoredSteps): Steps<Step> }
}
const { toJSON, fromJSON } = spec
const BRANCHES = ['done', 'undone'] as const

spec.toJSON = steps => {
  const stored = toJSON(steps)
  for (const branch of BRANCHES) {
    for (const [at, step] of stored[branch].entries()) {
      const language = steps[branch][at]?.effects.find(effect => effect.is(languageOf))
      if (language) step.language = language.value
    }
  }
  return stored
}

spec.fromJSON = stored => {
  const steps = fromJSON(stored)
  for (const branch of BRANCHES) {
    for (const [at, step] of steps[branch].entries()) {
      const language = stored[branch][at]?.language
      // Null is a stored choice; undefined marks a step without a language.
      if (language !== undefined) step.effects = [languageOf.of(language)]
    }
  }
  return steps
}
