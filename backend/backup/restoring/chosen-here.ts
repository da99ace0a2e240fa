import { createHash } from 'node:crypto'
import { dirname } from 'node:path'
import type { EventName } from '../../../shared/channels/index'
import type { Basis } from '../../basis'
import { mkdirSync, readFileSync } from '../../disk/own-files'
import { replaceFile } from '../../disk/replace-file'
import type { EventQueue } from '../../events'
import type { Home } from '../../home'
import {
  type PrivateSettings,
  privateOf,
  readPrivate,
  storePrivate,
} from '../../settings/private-settings'
import type { StoreFollower } from '../../store/follower'
import type { Store } from '../../store/store'
import { becomeStranger } from '../../sync/leave-fleet'
import { exchangePlace } from '../../sync/service/chosen-storage'

// Who gets what is written here: the server of the language model, the programs that read by MCP, and
// the devices of a fleet. A backup can be anybody's, so it chooses none of them. What the machine
// remembers as chosen on it stays.

const parts = ['model', 'readers', 'storage'] as const
interface Choices extends Partial<Record<(typeof parts)[number], string>> {
  // As which this machine has exchanged. A restored store becomes another one (N1 in docs/sync.md), and
  // can be restored once more.
  devices?: string[]
}

const MOST_DEVICES = 200

export class ChosenHere implements StoreFollower {
  private isOpen = false

  constructor(
    private readonly context: Pick<Basis, 'home' | 'log' | 'settings' | 'store'>,
    events: EventQueue,
  ) {
    // The program can run for weeks, and end by a power cut.
    events.listen(name => {
      if (name === ('sync:status' satisfies EventName) && this.isOpen) this.remember()
    })
  }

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
      const known = remembered(home)
      const text = JSON.stringify(choicesIn(store, known, privateOf(settings.onDevice())))
      if (text === JSON.stringify(known)) return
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

// `known`: what the machine remembers.
export function choicesIn(
  store: Store,
  known: Choices,
  settings = readPrivate(store) ?? {},
): Choices {
  const { apiKey, keys, modelServer, clients, grantAll, grantedProjectIds } = settings
  const all = {
    model: { apiKey, keys, modelServer },
    readers: { clients, grantAll, grantedProjectIds },
    storage: exchangePlace(store),
  }
  const own = deviceIn(store)
  const others = known.devices?.filter(device => device !== own) ?? []
  return {
    ...Object.fromEntries(parts.map(part => [part, hashOf(JSON.stringify(all[part]))])),
    devices: [...others, ...(own ? [own] : [])].slice(-MOST_DEVICES),
  }
}

// Null: it was never one of several.
function deviceIn(store: Store): string | null {
  const self = store.get<{ secret: Buffer }>('SELECT signing_key AS secret FROM sync_self')
  return self ? hashOf(self.secret) : null
}

// Whoever reads the machine's file learns nothing of what was chosen.
function hashOf(value: string | Buffer): string {
  return createHash('sha256').update(value).digest('hex')
}

// For a store that comes from a backup.
export function keepChosen(store: Store, chosen: Choices): void {
  const given = choicesIn(store, {})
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
  // Nobody else knows the secret of a device that this machine was. The id of its fleet and the storage
  // anybody can name.
  if (!given.devices?.some(device => chosen.devices?.includes(device))) becomeStranger(store)
  else if (!isChosen('storage')) store.run('DELETE FROM sync_storage')
}
