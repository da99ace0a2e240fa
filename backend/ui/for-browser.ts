import { z } from 'zod'
import { resolveEditorSpellcheckSettings } from '../../shared/channels/spellcheck'
import { sanitizeUiZoom } from '../../shared/settings/ui-zoom'
import { readFileSync } from '../disk/own-files'
import type { Home } from '../home'
import { OwnWords } from '../spellcheck/own-words'

// What the browser has to know when it starts.
export interface ForBrowser {
  isDark: boolean
  zoom: number
  // What it underlines by.
  spelling: {
    languages: readonly string[]
    ownWords: readonly string[]
  }
}

// Only what was ever chosen stands there.
const Saved = z.object({
  theme: z.unknown().optional(),
  uiZoom: z.unknown().optional(),
  editor: z
    .object({ spellcheckLanguages: z.array(z.string()) })
    .optional()
    .catch(undefined),
})

// Read from the files alone: the browser starts before the settings are loaded.
export function readForBrowser(home: Home): ForBrowser {
  const { theme, uiZoom, editor } = readSaved(home) ?? {}
  const { languages } = resolveEditorSpellcheckSettings(editor)
  return {
    // As chosen here. What the system prefers the browser knows.
    isDark: theme === 'dark',
    zoom: sanitizeUiZoom(uiZoom),
    spelling: { languages, ownWords: readOwnWords(home) },
  }
}

function readSaved({ settings }: Home) {
  try {
    return Saved.safeParse(JSON.parse(readFileSync(settings, 'utf8'))).data
  } catch {
    // None yet, or damaged, which is told when they are loaded.
    return undefined
  }
}

function readOwnWords(home: Home): string[] {
  try {
    return new OwnWords(home).list()
  } catch (error) {
    console.error('[spellcheck]', error)
    return []
  }
}
