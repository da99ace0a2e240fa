// Checks words beside the main thread: a dictionary takes a quarter of a second to load,
// and suggestions for one word up to a tenth. Plain JavaScript, for Node runs this file
// as it stands when the program is started from its sources.
import { parentPort } from 'node:worker_threads'
import { loadModule } from 'hunspell-asm'

const packages = {
  ru: () => import('dictionary-ru'),
  'en-US': () => import('dictionary-en'),
}

const factory = loadModule()
const dictionaries = new Map()

async function load(language) {
  const { aff, dic } = (await packages[language]()).default
  const { create, mountBuffer } = await factory
  return create(mountBuffer(aff), mountBuffer(dic))
}

function dictionaryOf(language) {
  if (!dictionaries.has(language)) dictionaries.set(language, load(language))
  return dictionaries.get(language)
}

parentPort.on('message', async ({ id, word, languages }) => {
  const loaded = await Promise.all(languages.map(dictionaryOf))
  const isCorrect = loaded.some(dictionary => dictionary.spell(word))
  const suggestions = isCorrect ? [] : loaded.flatMap(dictionary => dictionary.suggest(word))
  parentPort.postMessage({ id, isCorrect, suggestions })
})
