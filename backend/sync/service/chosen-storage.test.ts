/*
 * Checks how a chosen storage is kept and read back when the system's place for secrets is there,
 * shut for a while, and there again. One store in memory and one map of secrets outlive each fresh
 * opening of the settings, so every step reads what an earlier one left behind.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { StorageChoice } from '../../../shared/channels/sync'
import { openHome } from '../../home'
import type { KeyStorePort } from '../../ports'
import { openSettings } from '../../settings/settings'
import { openStore } from '../../store/open'
import { chooseStorage, chosenStorage } from './chosen-storage'

const descriptors: StorageChoice['descriptor'][] = [
  { type: 'webdav', url: 'https://dav.example.org/', username: 'anna', password: 'geheim' },
  {
    ...{ type: 's3', endpoint: 'https://s3.example.org', bucket: 'notes', forcePathStyle: true },
    ...{ accessKeyId: 'anna', secretAccessKey: 'geheim' },
  },
]

it('leaves no password in a store that anybody can read, where the system keeps secrets', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelkora-test-'))
  const home = openHome(folder)
  const store = openStore(':memory:')
  const secrets = new Map<string, string>()
  let isClosed = false
  const keyStore: KeyStorePort = {
    read: async name => (isClosed ? null : (secrets.get(name) ?? null)),
    // `set` returns the map itself, so `has` finds the name just written and the answer is true.
    write: async (name, secret) => secrets.set(name, secret).has(name),
    remove: async name => void secrets.delete(name),
  }
  // Settings opened anew hold no key from before: `find` has to get it from the key store, as
  // after a restart.
  const start = async (isInUse: boolean) => {
    const settings = openSettings(home, store, { error: () => {} }, keyStore)
    await settings.keySeal.find(isInUse)
    return { settings, store }
  }
  for (const descriptor of descriptors) {
    const choice: StorageChoice = {
      backendType: descriptor?.type ?? 'folder',
      folderPath: '',
      descriptor,
    }
    chooseStorage(await start(false), choice, true)
    // For webdav the word stands in `password`, for s3 in `secretAccessKey`, so both branches that
    // strip secrets are covered.
    expect(JSON.stringify(store.all('SELECT * FROM sync_storage'))).not.toContain('geheim')
    expect(chosenStorage(await start(true))).toMatchObject({ choice, access: 'sealed' })
    // Another secret must not take the place of one that is not given out now.
    isClosed = true
    expect(chosenStorage(await start(true))).toMatchObject({ access: 'shut' })
    isClosed = false
    expect(chosenStorage(await start(true))).toMatchObject({ choice, access: 'sealed' })
  }
  store.close()
  rmSync(folder, { recursive: true })
})
