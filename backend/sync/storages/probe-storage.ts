/*
 * Examines a folder or a network storage by reading what lies there and then writing a check file
 * with a random name. Both ways share the reading and the clean-up of that file. A folder that
 * can't be read rejects the probe, and one that can't be written gives `writable: false`. On the
 * network a `StorageFailure` becomes text in the answer, and other errors are thrown on.
 */
import { randomBytes } from 'node:crypto'
import { mkdir, rmdir } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import type {
  FolderProbe,
  NetworkProbe,
  SyncBackendDescriptor,
} from '../../../shared/channels/sync'
import type { Locale } from '../../../shared/settings/record'
import { randomId } from '../../ids'
import { rejectionText } from '../../rejection-text'
import { readManifest } from '../log/manifest'
import { StorageFailure } from './failure'
import { openFolder, openNetwork } from './open-storage'
import { isSame, type NetworkStorage, type SyncStorage } from './storage'

// The user waits for the answer.
const PATIENCE_MS = 20_000

export async function probeFolder(path: string): Promise<FolderProbe> {
  const storage = openFolder(path)
  // Contents come first: if reading fails, no folder has been made yet. `resolve` drops a trailing
  // slash, as `removeEmpty` compares paths as text.
  return { ...(await contentsOf(storage)), writable: await isWritable(storage, resolve(path)) }
}

export async function probeNetwork(
  descriptor: SyncBackendDescriptor,
  locale: Locale,
  patienceMs = PATIENCE_MS,
): Promise<NetworkProbe> {
  // Declared outside, so that `finally` can close the connections after a failure too.
  let storage: NetworkStorage | undefined
  try {
    storage = openNetwork(descriptor, patienceMs)
    const contents = await contentsOf(storage)
    return { ok: true, ...contents, conditionalWrites: await refusesToReplace(storage) }
  } catch (error) {
    if (!(error instanceof StorageFailure)) throw error
    const unknown = { formatTooNew: false, manifestExists: false, hasOpenKey: false }
    return { ok: false, error: rejectionText(error, locale), ...unknown, conditionalWrites: false }
  } finally {
    storage?.close()
  }
}

async function contentsOf(storage: SyncStorage): Promise<Omit<FolderProbe, 'writable'>> {
  const manifest = await readManifest(storage)
  const keys = await storage.list('keys')
  return {
    formatTooNew: manifest.kind === 'newer',
    ...(manifest.kind === 'newer' && { manifestVersion: manifest.version }),
    manifestExists: manifest.kind !== 'missing',
    hasOpenKey: keys.some(({ name }) => name === 'open'),
  }
}

// Nothing stays behind, also no folder that wasn't there.
async function isWritable(storage: SyncStorage, folder: string): Promise<boolean> {
  let firstMade: string | undefined
  try {
    // Gives the topmost folder it had to make, or undefined if all were there. With only `/a`
    // present, `/a/b/c` gives `/a/b`; `removeEmpty` then removes `c` and `b` and stops before
    // `/a`.
    firstMade = await mkdir(folder, { recursive: true })
    await tryFile(storage, path => storage.write(path, randomBytes(64)))
    return true
  } catch {
    return false
  } finally {
    if (firstMade) await removeEmpty(folder, firstMade)
  }
}

async function removeEmpty(folder: string, last: string): Promise<void> {
  try {
    // `rmdir` refuses a folder that isn't empty, which also ends the climb to its parents.
    await rmdir(folder)
    if (folder !== last) await removeEmpty(dirname(folder), last)
  } catch {
    // Somebody has put something there meanwhile.
  }
}

// Whether the server refuses to create what is there already.
export function refusesToReplace(storage: NetworkStorage): Promise<boolean> {
  return tryFile(storage, async path => {
    const content = randomBytes(64)
    await storage.create(path, content)
    if (!isSame(await storage.read(path), content)) {
      throw new StorageFailure('syncStorage.forgetful')
    }
    // Different bytes under the same name: false from `create` means the server kept the first
    // file.
    return !(await storage.create(path, randomBytes(64)))
  })
}

async function tryFile<Found>(
  storage: SyncStorage,
  work: (path: string) => Promise<Found>,
): Promise<Found> {
  const path = `check-${randomId(12)}`
  let found: Found
  try {
    found = await work(path)
  } catch (error) {
    // A failed removal mustn't hide the first error. After success, below, it does count as a
    // failure.
    await storage.remove(path).catch(() => {})
    throw error
  }
  await storage.remove(path)
  return found
}
