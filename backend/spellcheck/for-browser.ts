import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { resolveEditorSpellcheckSettings } from '../../shared/channels/spellcheck'
import type { Home } from '../home'
import { OwnWords } from './own-words'

// What the browser is to underline by.
export interface BrowserSpelling {
  languages: readonly string[]
  ownWords: readonly string[]
}

const SavedLanguages = z.object({
  editor: z.object({ spellcheckLanguages: z.array(z.string()) }),
})

// Read from the files alone: the browser starts before the settings are loaded.
export function spellingForBrowser(home: Home): BrowserSpelling {
  return { languages: languagesOf(home), ownWords: wordsOf(home) }
}

function languagesOf({ settings }: Home): string[] {
  let saved: unknown
  try {
    saved = JSON.parse(readFileSync(settings, 'utf8'))
  } catch {
    // None yet, or damaged, which is told when they are loaded.
  }
  return resolveEditorSpellcheckSettings(SavedLanguages.safeParse(saved).data?.editor).languages
}

function wordsOf(home: Home): string[] {
  try {
    return new OwnWords(home).list()
  } catch (error) {
    console.error('[spellcheck]', error)
    return []
  }
}
