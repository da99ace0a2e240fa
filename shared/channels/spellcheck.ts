import { z } from 'zod'
import type { AppSettings } from '../settings/record'
import { request } from './channel'

export const SPELLCHECK_LANGUAGES = [
  { code: 'ru', label: 'Русский' },
  { code: 'en-US', label: 'English' },
  { code: 'it', label: 'Italiano' },
  { code: 'de', label: 'Deutsch' },
  { code: 'fr', label: 'Français' },
  { code: 'es', label: 'Español' },
  { code: 'pl', label: 'Polski' },
] as const
const DEFAULT_SPELLCHECK_LANGUAGES: readonly string[] = ['ru', 'en-US']
const MAX_SPELLCHECK_WORD_LENGTH = 64
export const MAX_SPELLING_SUGGESTIONS = 5

export interface DictionaryStatus {
  // The system checks the spelling and chooses the languages.
  managedByOs: boolean
  languages: { code: string; state: 'ready' | 'downloading' | 'failed' }[]
  // Whether added words go to the system's dictionary; absent: not known yet.
  osDictionary?: boolean
}

export const spellcheckChannels = {
  'spellcheck:dictionary-status': request().answers<DictionaryStatus>(),
  // The user's own words, in the order shown.
  'spellcheck:list-words': request().answers<string[]>(),
  'spellcheck:remove-word': request(z.object({ word: z.string() })).answers<{
    outcome: 'removed' | 'declined' | 'failed'
  }>(),
}

export interface SpellcheckEvents {
  'spellcheck:dictionary-status-changed': DictionaryStatus
}

export function spellcheckLanguageLabel(code: string): string {
  return SPELLCHECK_LANGUAGES.find(language => language.code === code)?.label ?? code
}

// Known languages only, each once, in the given order.
function normalizeSpellcheckLanguages(codes: readonly string[]): string[] {
  const known = codes
    .map(code => LEGACY_ALIASES.get(code) ?? code)
    .filter(code => SPELLCHECK_LANGUAGES.some(language => language.code === code))
  return [...new Set(known)]
}

// The language of the interface doesn't choose them: people write in several.
function resolveSpellcheckLanguages(): string[] {
  return [...DEFAULT_SPELLCHECK_LANGUAGES]
}

export function resolveEditorSpellcheckSettings(
  editor: Partial<EditorSettings> | null | undefined,
) {
  const languages = normalizeSpellcheckLanguages(editor?.spellcheckLanguages ?? [])
  return {
    enabled: editor?.spellcheckEnabled ?? true,
    languages: languages.length > 0 ? languages : resolveSpellcheckLanguages(),
  }
}

// Elsewhere an added word goes to the program's own dictionary.
export function writesToOsDictionary(platform: string): boolean {
  return platform === 'win32' || platform === 'darwin'
}

export function isSpellcheckWord(word: string): boolean {
  return word.length > 0 && word.length <= MAX_SPELLCHECK_WORD_LENGTH
}

type EditorSettings = NonNullable<AppSettings['editor']>

const LEGACY_ALIASES = new Map([['en-GB', 'en-US']])
