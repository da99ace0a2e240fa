import { isDeepStrictEqual } from 'node:util'
import type { StorageChoice } from '../../../shared/channels/sync'
import type { Basis } from '../../basis'
import type { WrappedKey } from '../../keys/wrapped-key'
import type { Store } from '../../store/store'

// Which storage this device exchanges through. It stands in the store. What proves there who asks is
// protected by the store's password, else by the system's place for secrets if there is one.

type Needs = Pick<Basis, 'settings' | 'store'>

export interface ChosenStorage {
  choice: StorageChoice
  // How its password lies in the store. Shut: nobody can read it now.
  access: 'open' | 'sealed' | 'shut'
  // The storage refuses to create what is there already.
  conditionalWrites: boolean
  // ISO texts. Null: never.
  pushedAt: string | null
  pulledAt: string | null
}

interface Row {
  choice: string
  conditional_writes: number
  pushed_at: string | null
  pulled_at: string | null
}

export function chosenStorage({ settings, store }: Needs): ChosenStorage | null {
  const row = store.get<Row>(
    'SELECT choice, conditional_writes, pushed_at, pulled_at FROM sync_storage',
  )
  if (!row) return null
  // Nothing but `textOf` writes it.
  const { sealed, ...choice } = JSON.parse(row.choice) as StorageChoice & { sealed?: WrappedKey }
  const descriptor = sealed && settings.keySeal.unseal(sealed)
  return {
    choice: descriptor ? { ...choice, descriptor: JSON.parse(descriptor) } : choice,
    access: !sealed ? 'open' : descriptor ? 'sealed' : 'shut',
    conditionalWrites: row.conditional_writes === 1,
    pushedAt: row.pushed_at,
    pulledAt: row.pulled_at,
  }
}

// What lies there is looked at anew.
export function chooseStorage(
  basis: Needs,
  choice: StorageChoice,
  conditionalWrites: boolean,
): void {
  const { store } = basis
  store.write(() => {
    store.run("UPDATE sync_blobs SET state = 'wanted', parts_left = NULL, spoiled_times = 0")
    store.run('DELETE FROM sync_unnamed_blobs')
    store.run('DELETE FROM sync_unreadable_blobs')
    store.run(
      'REPLACE INTO sync_storage (id, choice, conditional_writes) VALUES (1, ?, ?)',
      textOf(basis, choice),
      conditionalWrites ? 1 : 0,
    )
  })
}

// Who asks there, and how he proves it. The place and what is known of it stay.
export function changeAccess(basis: Needs, choice: StorageChoice): void {
  const text = textOf(basis, choice)
  basis.store.run('UPDATE sync_storage SET choice = ? WHERE choice <> ?', text, text)
}

// The password of the store came or went, or the system's place for secrets was found.
export function protectChoice(basis: Needs): void {
  const chosen = chosenStorage(basis)
  // In the open it may stand in an encrypted store alone.
  const isForeign = chosen?.access === (basis.store.key ? 'sealed' : 'open')
  if (isForeign && chosen.choice.descriptor) changeAccess(basis, chosen.choice)
}

// With the fleet that it is for. Null: none was chosen.
export function exchangePlace(store: Store): string[] | null {
  const row = store.get<Row & { fleet: string | null }>(
    'SELECT choice, (SELECT fleet FROM sync_fleet) AS fleet FROM sync_storage',
  )
  return row ? [row.fleet ?? '', ...placeOf(JSON.parse(row.choice) as StorageChoice)] : null
}

// The same place, whoever asks there.
export function isSamePlace(one: StorageChoice, other: StorageChoice): boolean {
  return isDeepStrictEqual(placeOf(one), placeOf(other))
}

function textOf({ settings, store }: Needs, choice: StorageChoice): string {
  const { descriptor } = choice
  const sealed = descriptor && !store.key && settings.keySeal.seal(JSON.stringify(descriptor))
  if (!sealed) return JSON.stringify(choice)
  return JSON.stringify({ ...choice, descriptor: withoutSecrets(descriptor), sealed })
}

function withoutSecrets(
  descriptor: NonNullable<StorageChoice['descriptor']>,
): StorageChoice['descriptor'] {
  if (descriptor.type === 's3') return { ...descriptor, secretAccessKey: '' }
  const { password: _, ...open } = descriptor
  return open
}

function placeOf({ backendType, folderPath, descriptor }: StorageChoice): string[] {
  if (backendType === 'folder' || !descriptor) return [backendType, folderPath]
  const { prefix = '' } = descriptor
  return descriptor.type === 's3'
    ? [backendType, descriptor.endpoint, descriptor.bucket, prefix]
    : [backendType, descriptor.url, descriptor.username ?? '', prefix]
}
