import { invertedEffects } from '@codemirror/commands'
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
