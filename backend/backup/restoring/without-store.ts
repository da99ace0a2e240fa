import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { z } from 'zod'
import { consoleLog } from '../../basis'
import { BlobFiles } from '../../blobs/blob-files'
import { canBePasted, commandLine } from '../../capture/command-line'
import {
  existsSync,
  mkdir,
  readdirSync,
  readFileSync,
  realPath,
  renameSync,
  rm,
  rmSync,
  statSync,
} from '../../disk/own-files'
import { syncFolder } from '../../disk/replace-file'
import { UserError } from '../../errors'
import type { Home } from '../../home'
import { randomId } from '../../ids'
import { formerName, isEncrypted, opens } from '../../keys/key-file'
import { Keyring } from '../../keys/keyring'
import { forgetAddress } from '../../keys/known-address'
import { unprotected } from '../../keys/protection'
import { readBackupSettings } from '../../settings/backup-settings'
import { keepFile, openStore, StoreError } from '../../store/open'
import { unpackFiles } from '../archive-work'
import { partsOf, pathAside, workshopOf } from '../backup-names'
import { writeImage } from '../image'
import { knownMarks, namesMade, newestFirst, OwnImages } from '../making/own-images'
import { DATABASE, openBackup } from '../manifest'
import { Refusal } from '../refusal'
import { fetchBlobs, lackingBlobs, prepare, takeInBlobs } from './restore-image'
import { takeOver } from './take-over'

// For a store that can't be opened any more, so that nothing in the program can bring a backup back.

// Says of a damaged store where its last backup lies, and by which command it comes back. `isRestored`:
// it came from a backup itself and was never open, so what it took the place of comes back.
export function withWayBack(error: unknown, home: Home, isRestored = false): unknown {
  if (!(error instanceof StoreError) || error.kind !== 'damaged') return error
  const { former, own } = imagesOf(home)
  const found = (isRestored && former[0]) || own[0]
  if (!found) return error
  return new UserError('storeTrouble.damagedWithBackup', {
    // It can be that of the keys.
    ...{ path: error.path, time: found.time },
    command: restoreCommand(home, found.path),
  })
}

export function restoreCommand({ name }: Home, path: string): string {
  const isUsual = name === join(homedir(), 'Zelkora')
  return commandLine([
    'npm',
    'start',
    '--',
    ...(isUsual ? [] : ['--home', name]),
    '--restore',
    path,
  ])
}

// For a store whose file is gone, the newest first.
export function backupsOfLost(home: Home): Image[] {
  const { own, others } = imagesOf(home)
  // It may have been lost before, and an empty one begun.
  return own.length > 0 ? own : others
}

// An empty store may take the place of the lost one. What that left stays its own.
export function beginAnew(home: Home): void {
  new OwnImages(home, consoleLog).expectNew()
  // The last pages of the lost one can stand in its log.
  setAside(home)
  forgetAddress(home)
}

const SavedSettings = z.object({ backup: z.object({ dir: z.string() }) })

export interface Image {
  path: string
  time: string
}

// Other stores can have theirs there. `former`: of what restores replaced.
function imagesOf(home: Home): Record<'own' | 'former' | 'others', Image[]> {
  const known = readBackupSettings(home) ?? readSaved(home.settings, SavedSettings)?.backup
  const chosen = known?.dir
  const images = [home.backups, ...(chosen ? [realPath(chosen)] : [])].flatMap(folder => {
    const [own, ...others] = knownMarks(home, folder)
    return namesIn(folder).flatMap(name => {
      const parts = partsOf(name)
      if (!parts) return []
      const { kind, mark, time } = parts
      const isFormer = kind === 'formerStore' && (own === mark || others.includes(mark))
      if (kind !== 'backup' && !isFormer) return []
      const path = join(folder, name)
      // The folder may stand in a file that anybody can have written.
      if (!existsSync(path) || !canBePasted(path)) return []
      const of = isFormer ? 'former' : !own || mark === own ? 'own' : 'others'
      return [{ name, path, time, of }]
    })
  })
  const inOrder = newestFirst(images, namesMade(home))
  const only = (wanted: string) => inOrder.filter(({ of }) => of === wanted)
  return { own: only('own'), former: only('former'), others: only('others') }
}

function readSaved<Content>(path: string, schema: z.ZodType<Content>): Content | null {
  try {
    return schema.parse(JSON.parse(readFileSync(path, 'utf8')))
  } catch {
    return null
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

// The archive that somebody means by it, or by its folder, whatever that is called now.
function archiveAt(path: string): string | null {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found?.isDirectory()) return found ? path : null
  // In a folder of many images nobody could tell which.
  const [name, ...others] = readdirSync(path).filter(each => /^zelkora-|\.zip$/.test(each))
  return name?.endsWith('.zip') && others.length === 0 ? join(path, name) : null
}

// Puts an image, given by its folder or archive, in the place of the closed store. That goes on as a
// backup, or, when nobody can read it now, under another name beside it; this name can be given
// here, too. Killed at any moment, the one or the other is there. Answers where the former one lies,
// if there was any.
export async function bringBack(home: Home, given: string): Promise<string | null> {
  const path = realPath(given)
  if (isSetAside(home, path)) {
    new OwnImages(home, consoleLog).remember({ putBackAt: new Date().toISOString() })
    const former = setAside(home)
    // Before its log: another database would take that for its own.
    renameSync(path, home.database)
    for (const end of LOG_ENDS) {
      if (existsSync(path + end)) renameSync(path + end, home.database + end)
    }
    syncFolder(home.root)
    return former && asBackup(home, former)
  }

  const archive = archiveAt(path)
  const backup = archive === null ? null : await openBackup(archive)
  const work = join(workshopOf(home), randomId(12))
  try {
    if (backup?.manifest.format !== 'zelkora-image') {
      throw new Refusal('captureBackup.notAZelkoraBackup')
    }
    await mkdir(work, { recursive: true, mode: 0o700 })
    await unpackFiles(backup, work, [DATABASE])
    const database = join(work, DATABASE)
    const { keys } = backup.manifest
    if (!keys) await makeOwn(database, home)
    else if (!opens(keys, database)) throw new Refusal('backupRestore.damaged')

    const blobs = new BlobFiles(home.attachments, unprotected)
    const missing = await lackingBlobs(blobs, backup)
    // The texts come back in any case.
    const lost = await fetchBlobs(backup, work, missing)
    const found = missing.filter(hash => !lost.has(hash))
    await takeInBlobs(blobs, work, found)

    if (keys) new Keyring(home).announce({ ...keys, isRestored: true })
    const former = setAside(home)
    renameSync(database, home.database)
    syncFolder(home.root)
    const kept = former && (await asBackup(home, former))
    new OwnImages(home, consoleLog).expect(backup)
    return kept
  } finally {
    backup?.archive.close()
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

// One that its password opens is looked at when that is given.
async function makeOwn(database: string, home: Home): Promise<void> {
  const empty = openStore(':memory:')
  try {
    await prepare(database, empty)
  } finally {
    empty.close()
  }
  const next = openStore(database)
  try {
    takeOver(next, home)
  } finally {
    next.close()
  }
}

const LOG_ENDS = ['-wal', '-shm']

function isSetAside(home: Home, path: string): boolean {
  const isNamedSo = basename(path).startsWith(formerName(home)) && /\d$/.test(path)
  return dirname(path) === home.root && isNamedSo && existsSync(path)
}

// Whatever lies in the place of the store, with its log.
export function setAside(home: Home): string | null {
  const { database } = home
  const aside = pathAside(home)
  const isThere = existsSync(database)
  // First: by its second name the next start finds the log, if this one ends here (`takeBackLog`).
  if (isThere) keepFile(database, aside)
  // Another database must not take them for its own.
  for (const end of LOG_ENDS) {
    if (existsSync(database + end)) renameSync(database + end, aside + end)
  }
  return isThere ? aside : null
}

// With its attachments, and under the password that the store may have from now on.
async function asBackup(home: Home, former: string): Promise<string> {
  if (isEncrypted(former)) return former
  try {
    const images = new OwnImages(home, consoleLog)
    const { path: target, mark } = await images.begin('formerStore', home.backups, new Date())
    await writeImage({
      database: { live: former, key: null },
      keys: null,
      blobs: new BlobFiles(home.attachments, unprotected),
      workshop: workshopOf(home),
      target,
      mark,
      // The program waits for it.
      isHasty: true,
      goOn() {},
      appVersion: '',
      now: new Date(),
    })
    for (const end of ['', ...LOG_ENDS]) rmSync(former + end, { force: true })
    return target
  } catch {
    // It is damaged, or the disk is full. Somebody may read more of it one day.
    return former
  }
}
