import type { LlmSettings } from '../../shared/settings/record'
import type { Store } from '../store/store'

// The keys to language models cost money in other hands. They lie in the store when that is
// encrypted, and else in the settings' file.
export type ModelKeys = Pick<LlmSettings, 'apiKey' | 'keys'>

const ROW = 'model-keys'

export function readModelKeys(store: Store): ModelKeys {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `storeModelKeys` writes it.
  return row ? (JSON.parse(row.value) as ModelKeys) : {}
}

export function storeModelKeys(store: Store, keys: ModelKeys): void {
  const text = JSON.stringify(keys)
  if (text === JSON.stringify(readModelKeys(store))) return
  if (hasModelKeys(keys)) {
    store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, text)
  } else store.run('DELETE FROM meta WHERE key = ?', ROW)
}

export function hasModelKeys({ apiKey, keys = {} }: ModelKeys): boolean {
  return Boolean(apiKey) || Object.keys(keys).length > 0
}

export function withoutModelKeys({ apiKey: _, keys: __, ...llm }: LlmSettings): LlmSettings {
  return llm
}
