import type { Worker } from 'node:worker_threads'
import {
  type DictionaryStatus,
  MAX_SPELLING_SUGGESTIONS,
  resolveEditorSpellcheckSettings,
} from '../../shared/channels/spellcheck'
import type { Basis } from '../basis'
import { readdirSync } from '../disk/own-files'
import type { Home } from '../home'
import { startThread } from '../threads/start-thread'
import { likeliestFirst } from './likeliest'
import { OwnWords, plainWord } from './own-words'

export interface SpellingReport {
  isCorrect: boolean
  // Best first.
  suggestions: string[]
}

// Languages whose dictionary comes with the program.
const available: ReadonlySet<string> = new Set(['ru', 'en-US'])
// The page drops a menu that comes later than a second after the press.
const WAIT_MS = 600
// After that long a dictionary that the browser has begun to load would be there.
const LOADING_S = 60
const correct: SpellingReport = { isCorrect: true, suggestions: [] }

// The browser underlines by itself and tells nobody which words. So a word is looked up
// again when the user asks for its menu.
export class Spelling {
  readonly ownWords: OwnWords
  private worker: Worker | null = null
  private readonly waiting = new Map<number, (report: SpellingReport) => void>()
  private lastId = 0

  constructor(private readonly context: Pick<Basis, 'home' | 'settings' | 'log'>) {
    this.ownWords = new OwnWords(context.home)
  }

  status(): DictionaryStatus {
    const missing = process.uptime() < LOADING_S ? 'downloading' : 'failed'
    return {
      managedByOs: process.platform !== 'linux',
      osDictionary: false,
      languages: this.settings().languages.map(code => ({
        code,
        state: hasBrowserDictionary(this.context.home, code) ? 'ready' : missing,
      })),
    }
  }

  // Correct in doubt: while dictionaries load, and where the browser knows a language that the word
  // may belong to, but nobody here does. A menu without spelling is better than no menu.
  async check(raw: string): Promise<SpellingReport> {
    const word = plainWord(raw)
    const { enabled, languages } = this.settings()
    const possible = languages.filter(language => isWrittenIn(word, language))
    const candidates = possible.filter(language => available.has(language))
    const isKnown =
      candidates.length > 0 &&
      possible.every(language => available.has(language) || !this.isUnderlinedBy(language))
    if (!enabled || !isKnown) return correct
    try {
      if (this.ownWords.has(word)) return correct
      const { isCorrect, suggestions } = await this.ask(word, candidates)
      const best = likeliestFirst(word, [...new Set(suggestions)])
      return { isCorrect, suggestions: best.slice(0, MAX_SPELLING_SUGGESTIONS) }
    } catch (error) {
      this.context.log.error('spellcheck', error)
      return correct
    }
  }

  // Elsewhere than on Linux the system has the dictionaries.
  private isUnderlinedBy(language: string): boolean {
    return process.platform !== 'linux' || hasBrowserDictionary(this.context.home, language)
  }

  async close(): Promise<void> {
    await this.worker?.terminate()
  }

  private settings() {
    return resolveEditorSpellcheckSettings(this.context.settings.onDevice().editor)
  }

  private ask(word: string, languages: string[]): Promise<SpellingReport> {
    return new Promise(resolve => {
      const id = ++this.lastId
      const timer = setTimeout(() => settle(correct), WAIT_MS)
      const settle = (report: SpellingReport) => {
        clearTimeout(timer)
        this.waiting.delete(id)
        resolve(report)
      }
      this.waiting.set(id, settle)
      this.worker ??= this.start()
      this.worker.postMessage({ id, word, languages })
    })
  }

  private start(): Worker {
    const worker = startThread('spelling-worker')
    worker.on('message', ({ id, isCorrect, suggestions }) => {
      this.waiting.get(id)?.({ isCorrect, suggestions })
    })
    // The next word starts another one.
    worker.on('error', error => {
      this.context.log.error('spellcheck', error)
      this.worker = null
      for (const settle of [...this.waiting.values()]) settle(correct)
    })
    return worker
  }
}

// The browser loads the dictionaries that it underlines with by itself, one file a language.
function hasBrowserDictionary(home: Home, language: string): boolean {
  try {
    const files = readdirSync(home.machine.dictionaries)
    return files.some(file => file.startsWith(`${language.slice(0, 2)}-`))
  } catch {
    return false
  }
}

// Names with digits and words of mixed letters belong to no language.
function isWrittenIn(word: string, language: string): boolean {
  const letters = language === 'ru' ? /^[\p{Script=Cyrillic}'’-]+$/u : /^[\p{Script=Latin}'’-]+$/u
  return letters.test(word)
}
