import { createHash } from 'node:crypto'
import { dirname } from 'node:path'
import type { Basis } from '../basis'
import { mkdirSync, readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'
import {
  type PrivateSettings,
  privateOf,
  readPrivate,
  storePrivate,
} from '../settings/private-settings'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
import { exchangePlace } from '../sync/service/chosen-storage'

// Who gets what is written here: the server of the language model, the programs that read by MCP, and
// the storage for sync. A backup can be anybody's, so it chooses none of them. What the machine
// remembers as chosen on it stays.

const parts = ['model', 'readers', 'storage'] as const
type Choices = Partial<Record<(typeof parts)[number], string>>

export class ChosenHere implements StoreFollower {
  private isOpen = false

  constructor(private readonly context: Pick<Basis, 'home' | 'log' | 'settings' | 'store'>) {}

  storeOpened(): void {
    this.isOpen = true
    this.remember()
  }

  storeCloses(): void {
    if (this.isOpen) this.remember()
    this.isOpen = false
  }

  private remember(): void {
    const { home, log, settings, store } = this.context
    const { chosen } = home.machine
    try {
      const text = JSON.stringify(choicesIn(store, privateOf(settings.onDevice())))
      if (text === JSON.stringify(remembered(home))) return
      mkdirSync(dirname(chosen), { mode: 0o700 })
      replaceFile(chosen, text)
    } catch (error) {
      // A restored store then asks for them again.
      log.error('chosen here', error)
    }
  }
}

export function remembered({ machine }: Home): Choices {
  try {
    return JSON.parse(readFileSync(machine.chosen, 'utf8'))
  } catch {
    return {}
  }
}

export function choicesIn(store: Store, settings = readPrivate(store) ?? {}): Choices {
  const { apiKey, keys, modelServer, clients, grantAll, grantedProjectIds } = settings
  const all = {
    model: { apiKey, keys, modelServer },
    readers: { clients, grantAll, grantedProjectIds },
    storage: exchangePlace(store),
  }
  // Whoever reads this file learns nothing of them.
  const hashOf = (value: unknown) =>
    createHash('sha256').update(JSON.stringify(value)).digest('hex')
  return Object.fromEntries(parts.map(part => [part, hashOf(all[part])]))
}

// For a store that comes from a backup.
export function keepChosen(store: Store, chosen: Choices): void {
  const given = choicesIn(store)
  const isChosen = (part: keyof Choices) => given[part] === chosen[part]
  const settings = readPrivate(store)
  if (settings) {
    const kept: PrivateSettings = { ...settings }
    if (!isChosen('model'))
      for (const name of ['apiKey', 'keys', 'modelServer'] as const) delete kept[name]
    if (!isChosen('readers'))
      for (const name of ['clients', 'grantAll', 'grantedProjectIds'] as const) delete kept[name]
    storePrivate(store, kept)
  }
  if (!isChosen('storage')) store.run('DELETE FROM sync_storage')
}
