import { join } from 'node:path'
import { isSpellcheckWord } from '../../shared/channels/spellcheck'
import { readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'

// The words that the user taught the spell check: a plain list, one a line, which other
// programs can read and which outlives the store.
export class OwnWords {
  private readonly path: string
  private words: Set<string> | null = null

  constructor(home: Home) {
    this.path = join(home.root, 'dictionary.txt')
  }

  list(): string[] {
    return [...this.read()].sort((a, b) => a.localeCompare(b, 'ru'))
  }

  // A word also counts with a capital at the start of a sentence, and all in capitals.
  has(word: string): boolean {
    const words = this.read()
    if (words.has(word) || words.has(word.toLowerCase())) return true
    return word === word.toUpperCase() && [...words].some(own => own.toUpperCase() === word)
  }

  add(raw: string): void {
    const word = plainWord(raw)
    const words = this.read()
    if (isSpellcheckWord(word) && !words.has(word)) this.write(new Set([...words, word]))
  }

  remove(raw: string): void {
    const words = new Set(this.read())
    if (words.delete(plainWord(raw))) this.write(words)
  }

  private read(): ReadonlySet<string> {
    this.words ??= new Set(readLines(this.path).map(plainWord).filter(isSpellcheckWord))
    return this.words
  }

  private write(words: Set<string>): void {
    replaceFile(this.path, [...words, ''].join('\n'))
    this.words = words
  }
}

// Without the accents and soft hyphens that a text may carry inside a word.
export function plainWord(word: string): string {
  return word
    .normalize('NFC')
    .replace(/[\u0301\u00AD]/g, '')
    .trim()
}

// Only a file that isn't there is an empty list: another one would be written over.
function readLines(path: string): string[] {
  try {
    return readFileSync(path, 'utf8')
      .replace(/^\uFEFF/, '')
      .split(/\r?\n/)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
}
