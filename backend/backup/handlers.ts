/*
 * Answers the backup requests: status, a backup by hand, the choice of folder, and restoring from
 * a picked archive. Restoring takes two steps, since a path must first be noted in
 * `backups.picked` before it can be inspected or restored. Both kinds of restore run through
 * `restoring`, which holds the turn of `backups`, checks the format and closes the archive.
 */
import { join } from 'node:path'
import type { backupChannels } from '../../shared/channels/backup'
import type { Basis, HandlersOf } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { mountOf } from '../disk/mount'
import { realPath, rm, writeFile } from '../disk/own-files'
import type { ReadGrants } from '../files/read-grants'
import { randomId } from '../ids'
import { isOpenedBy, type Keyring } from '../keys/keyring'
import type { StoreLock } from '../protection/store-lock'
import type { Search } from '../search/search'
import { openOnDesktop } from '../shell/open-path'
import type { Followers } from '../store/followers'
import type { Sync } from '../sync/service/sync'
import type { Backups } from './backups'
import { type Manifest, type OpenBackup, openBackup } from './manifest'
import { Refusal } from './refusal'
import { restoreImage } from './restoring/restore-image'
import { restorePortable } from './restoring/restore-portable'

type Needs = Basis & {
  backups: Backups
  blobs: BlobFiles
  followers: Followers
  keyring: Keyring
  readGrants: ReadGrants
  search: Search
  storeLock: StoreLock
  sync: Sync
}

export const backupHandlers: HandlersOf<typeof backupChannels, Needs> = {
  'backup:status': (_payload, { backups }) => backups.status(),

  'backup:run-now': async (_payload, { backups }) => ({ filePath: await backups.run() }),

  'backup:open-dir': async (_payload, context) => {
    const { backups } = context
    await openOnDesktop(context, await backups.folders.make())
  },

  'backup:pick-dir': async (_payload, { host, readGrants }) => {
    const dir = await host.dialogs.openFolder()
    return dir ? { token: readGrants.grant(dir), dir } : null
  },

  'backup:set-dir': async ({ token }, { backups, log, readGrants, settings }) => {
    // Three outcomes: a null token gives undefined and goes back to having no chosen folder; a
    // token that yields null is refused; otherwise `dir` is the granted folder.
    const dir = token === null ? undefined : readGrants.take(token)
    if (dir === null) return { ok: false }
    try {
      // Comes before anything is noted or saved, so a folder that can't be written to leaves the
      // former choice in the settings.
      if (dir !== undefined) await tryWriting(dir)
      await backups.folders.noteChosen()
      // Takes both old values out, so that a former mount is never saved beside a new folder, and
      // a null token leaves neither in the object.
      const { dir: _former, mount: _formerMount, ...backup } = settings.onDevice().backup
      const place = dir === undefined ? {} : { dir, mount: mountOf(dir) }
      settings.save({ backup: { ...backup, ...place } })
      return { ok: true }
    } catch (error) {
      log.error('backup:set-dir', error)
      return { ok: false }
    }
  },

  'backup:pick-restore': async (_payload, { backups, host }) => {
    const zipPath = await host.dialogs.openFile(['.zip'])
    if (!zipPath) return null
    backups.picked.add(zipPath)
    return { zipPath }
  },

  'backup:inspect': async ({ zipPath }, context) => {
    const backup = await openPicked(context, zipPath)
    // From here on only the manifest is needed, so the archive is closed before the kinds part
    // ways.
    backup?.archive.close()
    if (!backup) return { kind: 'unknown' }
    if (backup.manifest.format === 'zelkora-portable') return { kind: 'portable' }
    // An image without keys counts as not encrypted and without recovery; either of the two
    // phrases is enough for recovery.
    const { keys } = backup.manifest
    return {
      kind: 'image',
      encrypted: Boolean(keys),
      hasRecovery: Boolean(keys?.phrase ?? keys?.newPhrase),
    }
  },

  'backup:restore': ({ zipPath, mode }, context) =>
    restoring(context, zipPath, 'zelkora-portable', backup =>
      restorePortable(context, backup, mode),
    ),

  'backup:restore-image': ({ zipPath, secret }, context) =>
    restoring(context, zipPath, 'zelkora-image', async backup => {
      const { keys } = backup.manifest
      // Stands before `restoreImage`, so a wrong secret ends the request before the restore
      // begins.
      if (keys && secret !== undefined && !(await isOpenedBy(keys, secret))) {
        throw new Refusal('backupRestore.wrongSecret')
      }
      return restoreImage(context, backup)
    }),
}

async function openPicked(
  { backups }: Basis & { backups: Backups },
  path: string,
): Promise<OpenBackup | null> {
  if (!backups.picked.has(path)) throw new Refusal('backupRestore.notPicked')
  return openBackup(path)
}

// Nothing else is backed up or restored meanwhile.
async function restoring<T>(
  context: Basis & { backups: Backups },
  path: string,
  format: Manifest['format'],
  restore: (backup: OpenBackup) => Promise<T>,
): Promise<T> {
  const answer = await context.backups.alone(async () => {
    const backup = await openPicked(context, path)
    try {
      // An archive that gave no backup has an undefined format here, so it meets the same refusal
      // as one of the other kind.
      if (backup?.manifest.format !== format) throw new Refusal('captureBackup.notAZelkoraBackup')
      // The await matters: without it `finally` would close the archive while the restore still
      // reads from it.
      return await restore(backup)
    } finally {
      backup?.archive.close()
    }
  })
  // Reached only when the restore succeeded. It queues a turn of its own and isn't awaited, so the
  // answer doesn't wait for the packing.
  context.backups.keepFormerStores()
  endWelcome(context)
  return answer
}

// Whoever brings his store along needs no greeting, and no news about the version that he begins with.
function endWelcome({ host, settings }: Basis): void {
  // Someone already past the greeting keeps his `changelogSeenVersion` as it is.
  if (settings.onDevice().onboardingComplete) return
  settings.save({ onboardingComplete: true, changelogSeenVersion: host.build.appVersion })
}

async function tryWriting(folder: string): Promise<void> {
  // The random name keeps the trial from overwriting a file that is already there. A failure to
  // write or to remove it throws, which `backup:set-dir` turns into `ok: false`.
  const path = join(realPath(folder), `.zelkora-${randomId(12)}`)
  await writeFile(path, '')
  await rm(path)
}
