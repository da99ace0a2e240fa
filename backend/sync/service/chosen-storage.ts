import { isDeepStrictEqual } from 'node:util'
import type { StorageChoice } from '../../../shared/channels/sync'
import type { Store } from '../../store/store'

// Which storage this device exchanges through. It stands in the store, whose password also protects
// what proves who asks there.

export interface ChosenStorage {
  choice: StorageChoice
  // It refuses to create what is there already.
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

export function chosenStorage(store: Store): ChosenStorage | null {
  const row = store.get<Row>(
    'SELECT choice, conditional_writes, pushed_at, pulled_at FROM sync_storage',
  )
  return (
    (row && {
      choice: JSON.parse(row.choice) as StorageChoice,
      conditionalWrites: row.conditional_writes === 1,
      pushedAt: row.pushed_at,
      pulledAt: row.pulled_at,
    }) ??
    null
  )
}

// What lies there is looked at anew.
export function chooseStorage(
  store: Store,
  choice: StorageChoice,
  conditionalWrites: boolean,
): void {
  store.write(() => {
    store.run("UPDATE sync_blobs SET state = 'wanted', parts_left = NULL")
    store.run('DELETE FROM sync_unnamed_blobs')
    store.run(
      'REPLACE INTO sync_storage (id, choice, conditional_writes) VALUES (1, ?, ?)',
      JSON.stringify(choice),
      conditionalWrites ? 1 : 0,
    )
  })
}

// Who asks there, and how he proves it. The place and what is known of it stay.
export function changeAccess(store: Store, choice: StorageChoice): void {
  store.run('UPDATE sync_storage SET choice = ?', JSON.stringify(choice))
}

// The same place, whoever asks there.
export function isSamePlace(one: StorageChoice, other: StorageChoice): boolean {
  return isDeepStrictEqual(placeOf(one), placeOf(other))
}

function placeOf({ backendType, folderPath, descriptor }: StorageChoice): string[] {
  if (backendType === 'folder' || !descriptor) return [backendType, folderPath]
  const { prefix = '' } = descriptor
  return descriptor.type === 's3'
    ? [backendType, descriptor.endpoint, descriptor.bucket, prefix]
    : [backendType, descriptor.url, descriptor.username ?? '', prefix]
}
