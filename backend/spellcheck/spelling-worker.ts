import { parentPort } from 'node:worker_threads'
import { type Hunspell, loadModule } from 'hunspell-asm'

// Checks words beside the main thread: a dictionary takes a quarter of a second to load,
// and suggestions for one word up to a tenth.

interface SpellingQuestion {
  id: number
  word: string
  languages: DictionaryLanguage[]
}

const packages = {
  ru: () => import('dictionary-ru'),
  'en-US': () => import('dictionary-en'),
}
type DictionaryLanguage = keyof typeof packages

const factory = loadModule()
const dictionaries = new Map<DictionaryLanguage, Promise<Hunspell>>()

async function load(language: DictionaryLanguage): Promise<Hunspell> {
  const { aff, dic } = (await packages[language]()).default
  const { create, mountBuffer } = await factory
  return create(mountBuffer(aff), mountBuffer(dic))
}

function dictionaryOf(language: DictionaryLanguage): Promise<Hunspell> {
  const loaded = dictionaries.get(language) ?? load(language)
  dictionaries.set(language, loaded)
  return loaded
}

parentPort?.on('message', async ({ id, word, languages }: SpellingQuestion) => {
  const loaded = await Promise.all(languages.map(dictionaryOf))
  const isCorrect = loaded.some(dictionary => dictionary.spell(word))
  const suggestions = isCorrect ? [] : loaded.flatMap(dictionary => dictionary.suggest(word))
  parentPort?.postMessage({ id, isCorrect, suggestions })
})
