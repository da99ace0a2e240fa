/*
 * Turns a backup archive whose manifest holds no keys into an encrypted one at the same path. The
 * database is unpacked into a scratch folder and recoded with the store's key, while sealedBlobs
 * gathers the attachments in sealed form. Both are packed into a neighbouring file, under the old
 * manifest plus the backup keys of the keyring, and that file is renamed over the archive at the
 * end.
 */
import { mkdir, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { openContent } from '../blobs/blob-content'
import type { BlobFiles } from '../blobs/blob-files'
import { rewriteContent } from '../blobs/write-content'
import { syncFolder } from '../disk/replace-file'
import { randomId } from '../ids'
import type { Keyring } from '../keys/keyring'
import type { Store } from '../store/store'
import { type PackedFile, packArchive, recodeDatabase, unpackFiles } from './archive-work'
import { holdBlobs } from './image'
import { BLOB_NAME, DATABASE, type OpenBackup, openBackup } from './manifest'

interface Needs {
  blobs: BlobFiles
  keyring: Keyring
  store: Store
}

// Puts in the place of an image that anybody can read one that only the password of the present
// store opens. Until the one rename the old one is there, whole.
export async function protectImage(context: Needs, path: string, workshop: string): Promise<void> {
  const backup = await openBackup(path)
  if (!backup) return
  const work = join(workshop, randomId(12))
  // Lies beside the archive because a rename works only within one file system, and the workshop
  // may be on another.
  const part = `${path}.part`
  try {
    const keys = context.keyring.forBackup()
    // An archive that already carries keys is left as it is, so a second run changes nothing. The
    // finally block still closes it.
    if (!keys || backup.manifest.keys) return
    await mkdir(work, { recursive: true, mode: 0o700 })
    await unpackFiles(backup, work, [DATABASE])
    const database = join(work, 'encrypted.db')
    await recodeDatabase(
      { path: join(work, DATABASE), key: null },
      { path: database, key: context.store.key },
    )
    const blobs = await sealedBlobs(context, backup, work)
    // A killed run skips its finally block and can leave this file behind.
    await rm(part, { force: true })
    await packArchive(part, [{ name: DATABASE, path: database }, ...blobs], {
      ...backup.manifest,
      keys,
    })
    await rename(part, path)
    syncFolder(dirname(path))
  } finally {
    backup.archive.close()
    await rm(part, { force: true })
    await rm(work, { recursive: true, force: true })
  }
}

// Most of them lie sealed in the store, too.
async function sealedBlobs(
  { blobs, keyring }: Needs,
  backup: OpenBackup,
  work: string,
): Promise<PackedFile[]> {
  const hashes = backup.archive.names.flatMap(name => BLOB_NAME.exec(name)?.[1] ?? [])
  const packed = await holdBlobs(
    blobs,
    work,
    hashes.filter(hash => blobs.isSealed(hash)),
  )
  // Hashes that holdBlobs did not deliver are unpacked from the archive and sealed here, one at a
  // time.
  const present = new Set(packed.map(({ name }) => name))
  for (const hash of hashes) {
    const name = `attachments/${hash}`
    if (present.has(name)) continue
    await unpackFiles(backup, work, [name])
    const open = join(work, hash)
    const path = `${open}.sealed`
    await rewriteContent(await openContent(open), path, hash, keyring.key('attachments'))
    // The readable copy goes at once, so no more than one lies in the folder.
    await rm(open)
    packed.push({ name, path, isPacked: true })
  }
  return packed
}
