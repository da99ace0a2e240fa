import { dirname, join } from 'node:path'
import { sanitizeFileName } from '../../shared/text/file-names'
import { leaveSpace } from '../disk/disk-space'
import { existsSync, mkdir, open, readdir, renameSync, rmSync, statSync } from '../disk/own-files'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { Protection } from '../keys/protection'
import { type BlobContent, keyIdAt, openContent } from './blob-content'
import { DamagedContent, keyIdOf } from './sealed'
import { type Content, rewriteContent, writeContent } from './write-content'

// Where workers write new contents, and what seals them. Null: they lie open.
export interface Incoming {
  folder: string
  key: Uint8Array | null
}

// The id of the key that sealed it. Null: it lies open.
export interface BlobFile {
  hash: string
  keyId: string | null
}

// The contents of pictures and copied files, each once, in a file named by its SHA-256. In a store
// with a password they are sealed, and the id of the key ends the name: while a password comes or
// goes, or a restored store takes the place of this one, files of all kinds lie side by side.
// A file has its name only when it is whole and safe on the disk.
export class BlobFiles {
  // The password is being taken off: new contents lie open.
  isUnsealing = false
  // What lay open before the store got its password is being sealed.
  isSealing = false
  // Whatever lies open from now on was put there by somebody else.
  isAllSealed = false
  private readonly incomingFolder: string
  private readonly writing = new Set<Promise<unknown>>()

  constructor(
    private readonly folder: string,
    private readonly protection: Protection,
  ) {
    this.incomingFolder = join(folder, 'incoming')
    try {
      // What a run left that ended in the middle of writing.
      rmSync(this.incomingFolder, { recursive: true, force: true })
    } catch {
      // Another program holds a file there: the next start tries again.
    }
  }

  get incoming(): Incoming {
    return { folder: this.incomingFolder, key: this.sealingKey() }
  }

  // Resolves when the content survives a power cut. `enter` writes it down in the store,
  // in the same moment in which the file is there: nothing can remove it in between.
  add(content: Content, enter: (hash: string) => void): Promise<string> {
    return this.write(async () => {
      const key = this.sealingKey()
      const part = await this.newPart()
      try {
        const hash = await writeContent(part, content, key)
        this.name(part, hash, key)
        enter(hash)
        await syncFolder(this.folder)
        return hash
      } catch (error) {
        rmSync(part, { force: true })
        throw error
      }
    })
  }

  async makeFolder(): Promise<void> {
    if (await mkdir(this.incomingFolder, { recursive: true, mode: 0o700 })) {
      await syncFolder(dirname(this.folder))
    }
  }

  // Contents that were written whole beside the store, by their hashes; sealed, if there is a key.
  take(
    parts: ReadonlyMap<string, string>,
    key: Uint8Array | null,
    enter: () => void,
  ): Promise<void> {
    return this.write(async () => {
      const present = this.sealingKey()
      if (!key !== !present) {
        // The password came or went since then.
        for (const [hash, part] of parts) {
          const next = await this.newPart()
          await rewriteContent(await openContent(part, key && { hash, key }), next, hash, present)
          renameSync(next, part)
        }
      }
      for (const [hash, part] of parts) this.name(part, hash, present)
      enter()
      await syncFolder(this.folder)
    })
  }

  // From a backup. What is sealed waits for the store that has its key.
  async takeRestored(parts: ReadonlyMap<string, string>): Promise<void> {
    await this.makeFolder()
    const open = new Map<string, string>()
    for (const [hash, part] of parts) {
      const keyId = await keyIdAt(part, hash)
      if (keyId) renameSync(part, this.pathWith(hash, keyId))
      else open.set(hash, part)
    }
    await this.take(open, null, () => {})
  }

  // Null when there is none.
  async open(hash: string): Promise<BlobContent | null> {
    const { key, path } = this.find(hash)
    try {
      const content = await openContent(path, key && { hash, key })
      if (key || !this.isAllSealed || (await content.hash()) === hash) return content
      await content.close()
    } catch (error) {
      if (!isMissing(error)) throw error
      // The content may just have got its other form.
      return this.find(hash).path === path ? null : this.open(hash)
    }
    throw new DamagedContent(EXCHANGED)
  }

  has(hash: string): boolean {
    return existsSync(this.pathOf(hash))
  }

  // The file that this store reads.
  pathOf(hash: string): string {
    return this.find(hash).path
  }

  isSealed(hash: string): boolean {
    return this.find(hash).key !== null
  }

  // Whether a store with the key of this id could read it, too.
  hasFor(hash: string, keyId: string): boolean {
    return existsSync(this.pathWith(hash, keyId)) || existsSync(this.pathWith(hash, null))
  }

  remove(hash: string): void {
    this.removeFile({ hash, keyId: null })
    const { key } = this.find(hash)
    if (key) this.removeFile({ hash, keyId: keyIdOf(key) })
  }

  removeFile({ hash, keyId }: BlobFile): void {
    rmSync(this.pathWith(hash, keyId), { force: true })
  }

  async list(): Promise<string[]> {
    const key = this.protection.key('attachments')
    const present = key && keyIdOf(key)
    const own = (await this.files()).filter(({ keyId }) => !keyId || keyId === present)
    return [...new Set(own.map(({ hash }) => hash))]
  }

  // All there are, also those that only another store can read.
  async files(): Promise<BlobFile[]> {
    try {
      return (await readdir(this.folder)).flatMap(name => {
        const [, hash, keyId = null] = /^([0-9a-f]{64})(?:\.([0-9a-f]{16}))?$/.exec(name) ?? []
        return hash ? [{ hash, keyId }] : []
      })
    } catch (error) {
      if (isMissing(error)) return []
      throw error
    }
  }

  // How many of a store with a password still lie open.
  async countOpen(): Promise<number> {
    if (this.isAllSealed || !this.protection.isProtected()) return 0
    return (await this.files()).filter(({ keyId }) => !keyId).length
  }

  // Gives a content its other form: sealed with a key, or open. What is damaged stays as it is.
  async convert(
    hash: string,
    from: Uint8Array | null,
    to: Uint8Array | null,
    signal?: AbortSignal,
  ): Promise<void> {
    const former = this.pathWith(hash, from && keyIdOf(from))
    const next = this.pathWith(hash, to && keyIdOf(to))
    // What is sealed is the right one, whatever lies open beside it.
    if (!to || !existsSync(next)) {
      const part = await this.newPart()
      try {
        await leaveSpace(this.folder, sizeOf(former) ?? 0)
        const content = await openContent(former, from && { hash, key: from })
        const isWhole = await rewriteContent(content, part, hash, to, signal)
        if (!isWhole && this.isAllSealed) throw new DamagedContent(EXCHANGED)
        if (!existsSync(former)) return
        renameSync(part, next)
        await syncFolder(this.folder)
      } catch (error) {
        // Without its former form, the content was removed meanwhile.
        if (existsSync(former)) throw error
      } finally {
        rmSync(part, { force: true })
      }
    }
    rmSync(former, { force: true })
  }

  // Resolves when what is being written now has its name.
  async settle(): Promise<void> {
    await Promise.allSettled(this.writing)
  }

  private async write<T>(work: () => Promise<T>): Promise<T> {
    const done = work()
    this.writing.add(done)
    try {
      return await done
    } finally {
      this.writing.delete(done)
    }
  }

  private find(hash: string): { path: string; key: Uint8Array | null } {
    const key = this.protection.key('attachments')
    if (key) {
      const path = this.pathWith(hash, keyIdOf(key))
      if (existsSync(path)) return { path, key }
    }
    return { path: this.pathWith(hash, null), key: null }
  }

  // Records of other devices and restored stores can name anything as a hash: it stays in the folder.
  private pathWith(hash: string, keyId: string | null): string {
    const name = sanitizeFileName(hash, 'none')
    return join(this.folder, keyId ? `${name}.${keyId}` : name)
  }

  private sealingKey(): Uint8Array | null {
    if (this.isUnsealing || !this.protection.isProtected()) return null
    const key = this.protection.key('attachments')
    if (!key) throw new UserError('storage.locked')
    return key
  }

  private async newPart(): Promise<string> {
    await this.makeFolder()
    return join(this.incomingFolder, randomId(16))
  }

  private name(part: string, hash: string, key: Uint8Array | null): void {
    const path = this.pathWith(hash, key && keyIdOf(key))
    if (sizeOf(path) === sizeOf(part)) rmSync(part)
    else renameSync(part, path)
  }
}

const EXCHANGED = 'An attachment is not what was stored'

// In parts, so that other requests are not held up by a large one.
export function* inParts(bytes: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at < bytes.length; at += PART_BYTES) yield bytes.subarray(at, at + PART_BYTES)
}

const PART_BYTES = 1024 * 1024

function sizeOf(path: string): number | undefined {
  return statSync(path, { throwIfNoEntry: false })?.size
}

// Some systems can't sync a folder: the new name is there all the same.
async function syncFolder(path: string): Promise<void> {
  try {
    const folder = await open(path)
    await folder.sync().finally(() => folder.close())
  } catch {}
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT'
}
