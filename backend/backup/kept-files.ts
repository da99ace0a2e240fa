import { constants } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { openContent } from '../blobs/blob-content'
import { leaveSpace } from '../disk/disk-space'
import { copyFile, link, mkdir, open, rename, rm, stat, statSync } from '../disk/own-files'
import type { Manifest, OpenBackup } from './manifest'

// The attachments of images. They never change, so in a folder of images each lies once, in a folder
// for all of them. Each image has second names for its own: so it is whole also where it is moved to
// alone. Disks that know no second names have the common ones only.

// By the hash of the content and, when it is sealed, the id of the key.
export const KEPT_NAME = /^([0-9a-f]{64})(?:\.([0-9a-f]{16}))?$/

export function commonFolder(images: string, mark: string): string {
  return join(images, `zelkora-attachments-${mark}`)
}

export const ATTACHMENTS = 'attachments'

export function ownFolder(image: string): string {
  return join(image, ATTACHMENTS)
}

export interface KeptFolders {
  common: string
  own: string
}

// Anybody may have taken them for superfluous.
export async function makeFolders(image: string, mark: string): Promise<KeptFolders> {
  const folders = { common: commonFolder(dirname(image), mark), own: ownFolder(image) }
  for (const folder of Object.values(folders)) {
    await mkdir(folder, { recursive: true, mode: 0o700 })
  }
  return folders
}

// `write` makes the file if it isn't there yet, or has lost its end.
export async function keepFile(
  { common, own }: KeptFolders,
  name: string,
  write: (part: string) => Promise<unknown>,
  size = 0,
): Promise<void> {
  const kept = join(common, name)
  if (sizeOf(kept) < size) {
    const part = `${kept}.part`
    await rm(part, { force: true })
    await write(part)
    await rename(part, kept)
  }
  await link(kept, join(own, name)).catch(() => {})
}

export async function copyWhole(source: string, target: string): Promise<void> {
  await leaveSpace(dirname(target), (await stat(source)).size)
  await copyFile(source, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
  const file = await open(target, 'r+')
  await file.sync().finally(() => file.close())
}

// Where an attachment of an image lies that isn't in its archive.
export function findKept({ manifest, path }: OpenBackup, name: string): string | null {
  const image = dirname(path)
  const places = [ownFolder(image)]
  if (manifest.attachments) places.push(commonFolder(dirname(image), manifest.attachments.mark))
  // One of them can have lost its end.
  const [best] = places
    .map(place => join(place, name))
    .filter(path => sizeOf(path) >= 0)
    .sort((one, other) => sizeOf(other) - sizeOf(one))
  return best ?? null
}

// -1: there is none.
function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? -1
}

export function keptContents({
  attachments,
}: Manifest): Map<string, { name: string; keyId: string | null }> {
  return new Map(
    (attachments?.names ?? []).map(name => {
      const [, hash = '', keyId = null] = KEPT_NAME.exec(name) ?? []
      return [hash, { name, keyId }]
    }),
  )
}

// Copies contents into `folder`, each under its hash. Answers those that are missing or damaged.
export async function takeKept(
  backup: OpenBackup,
  folder: string,
  hashes: readonly string[],
): Promise<ReadonlySet<string>> {
  const kept = keptContents(backup.manifest)
  const lost = new Set<string>()
  for (const hash of hashes) {
    const wanted = kept.get(hash)
    if (!wanted) continue
    const source = findKept(backup, wanted.name)
    const target = join(folder, hash)
    if (source) await copyWhole(source, target)
    // What is sealed tells by itself when it is read.
    const isWhole = source !== null && (wanted.keyId || (await hashAt(target)) === hash)
    if (!isWhole) lost.add(hash)
  }
  return lost
}

async function hashAt(path: string): Promise<string> {
  const content = await openContent(path)
  return content.hash().finally(() => content.close())
}
