import { dirname, join } from 'node:path'
import { openContent } from '../../blobs/blob-content'
import type { BlobFiles } from '../../blobs/blob-files'
import { keyIdOf } from '../../blobs/sealed'
import { rewriteContent } from '../../blobs/write-content'
import { existsSync, readdir, rm } from '../../disk/own-files'
import type { WrappedKeys } from '../../keys/key-file'
import type { Keyring } from '../../keys/keyring'
import type { Store } from '../../store/store'
import { type PackedFile, recodeDatabase, unpackFiles } from '../archive-work'
import { holdBlobs } from '../image'
import { copyWhole, findKept, KEPT_NAME, keepFile, makeFolders, ownFolder } from '../kept-files'
import { BLOB_NAME, DATABASE, type Kept, type OpenBackup } from '../manifest'
import { isDamaged } from '../refusal'
import { rewriteArchive } from './rewrite-archive'

// The folder whose images all lie under the present password and phrase, and how these wrap the key
// of the store.
export const IMAGES_PROTECTED = 'images-protected'

interface Needs {
  blobs: BlobFiles
  keyring: Keyring
  store: Store
}

// Puts in the place of an image that anybody can read, or that a former password of the present
// store opens, one that only its present password opens. Attachments that lay open beside it go
// afterwards, or the next time.
export async function protectImage(
  context: Needs,
  backup: OpenBackup,
  workshop: string,
): Promise<void> {
  const { path } = backup
  const { attachments, keys: former } = backup.manifest
  let kept = attachments
  await rewriteArchive(backup, workshop, async work => {
    await removeOthers(path, attachments)
    const keys = context.keyring.forBackup()
    if (!keys || (former && !opensTooMuch(former, keys))) return null
    await unpackFiles(backup, work, [DATABASE])
    let database = join(work, DATABASE)
    if (!former) {
      const open = { path: database, key: null }
      database = join(work, 'encrypted.db')
      await recodeDatabase(open, { path: database, key: context.store.key })
    }
    const blobs = await sealedBlobs(context, backup, work)
    if (attachments && !former) kept = await sealKept(context, backup, attachments)
    return {
      files: [{ name: DATABASE, path: database }, ...blobs],
      manifest: { ...backup.manifest, ...(kept && { attachments: kept }), keys },
    }
  })
  if (kept !== attachments) await removeOthers(path, kept)
}

async function removeOthers(path: string, kept: Kept | undefined): Promise<void> {
  if (!kept?.names.length) return
  const own = ownFolder(dirname(path))
  if (!existsSync(own)) return
  const hashOf = (name: string) => KEPT_NAME.exec(name)?.[1]
  const names = new Set(kept.names)
  const hashes = new Set(kept.names.map(hashOf))
  for (const name of await readdir(own)) {
    // Where somebody moved the archive, the folder beside it can be another one.
    if (!names.has(name) && hashes.has(hashOf(name) ?? '')) await rm(join(own, name))
  }
}

// Makes sealed ones beside those that lie open. Most of them lie sealed in the store, too.
async function sealKept(
  { blobs, keyring }: Needs,
  backup: OpenBackup,
  { mark, names }: Kept,
): Promise<Kept> {
  const key = keyring.key('attachments')
  if (!key) throw new Error('The attachments have no key')
  const sealed: string[] = []
  for (const hash of names) {
    const open = findKept(backup, hash)
    if (!open) continue
    const folders = await makeFolders(dirname(backup.path), mark)
    const name = `${hash}.${keyIdOf(key)}`
    await keepFile(folders, name, async part =>
      blobs.isSealed(hash)
        ? copyWhole(blobs.pathOf(hash), part)
        : rewriteContent(await openContent(open), part, hash, key),
    )
    sealed.push(name)
  }
  return { mark, names: sealed }
}

// They hold the key of the present store for somebody who may not open that any more.
function opensTooMuch(former: WrappedKeys, present: WrappedKeys): boolean {
  const wraps = wrapsIn(present)
  return former.database === present.database && wrapsIn(former).some(each => !wraps.includes(each))
}

// Under passwords and phrases, whichever there are.
export function wrapsIn(keys: WrappedKeys): string[] {
  return Object.values(keys).flatMap(each =>
    each !== null && typeof each === 'object' ? [each.sealed] : [],
  )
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
  const present = new Set(packed.map(({ name }) => name))
  for (const hash of hashes) {
    const name = `attachments/${hash}`
    if (present.has(name)) continue
    try {
      await unpackFiles(backup, work, [name])
    } catch (error) {
      if (!isDamaged(error)) throw error
      continue
    }
    const open = join(work, hash)
    if (backup.manifest.keys) {
      packed.push({ name, path: open, isPacked: true })
      continue
    }
    const path = `${open}.sealed`
    await rewriteContent(await openContent(open), path, hash, keyring.key('attachments'))
    await rm(open)
    packed.push({ name, path, isPacked: true })
  }
  return packed
}
