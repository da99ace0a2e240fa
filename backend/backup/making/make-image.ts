import { basename } from 'node:path'
import type { Basis } from '../../basis'
import type { BlobFiles } from '../../blobs/blob-files'
import type { Keyring } from '../../keys/keyring'
import type { Kind } from '../backup-names'
import { archiveOf, BackupError, type ImageOrder, writeImage } from '../image'
import type { ImageFolders } from './image-folders'
import type { WorkTurns } from './work-turns'

export interface Making extends Basis {
  blobs: BlobFiles
  folders: ImageFolders
  keyring: Keyring
  turns: WorkTurns
  // Where half-done work lies.
  workshop: string
}

// One more image in the chosen folder, for whoever has the store to himself. Answers its archive.
// `isHasty`: the last one was cut off, and this run may be as short. `id`: of the store that it holds,
// if that isn't the present one.
export async function makeImage(
  { blobs, folders, host, keyring, now, store, turns, workshop }: Making,
  kind: Kind,
  database: { live: string } | { closed: string },
  { id = null, isHasty = false }: { id?: string | null; isHasty?: boolean } = {},
): Promise<string> {
  const folder = await folders.make()
  await folders.removeHalves(folder)
  await folders.noteChosen()
  const { path: target, mark } = await folders.own.begin(kind, folder, now(), id)
  const order: ImageOrder = {
    database: { ...database, key: store.key },
    keys: keyring.forBackup(),
    ...{ blobs, workshop, target, mark, isHasty },
    goOn: () => turns.goOn(),
    appVersion: host.build.appVersion,
    now: now(),
  }
  try {
    await writeImage(order)
  } catch (error) {
    folders.own.forget([basename(target)])
    throw error
  }
  return archiveOf(folder, basename(target))
}

// The image of a store with a password holds nothing that can be read without it.
export async function requireSealed(blobs: BlobFiles): Promise<void> {
  const count = await blobs.countOpen().catch(error => {
    throw new BackupError('attachments-scan-failed', error)
  })
  if (count > 0) throw new BackupError('attachments-not-encrypted', undefined, count)
}
