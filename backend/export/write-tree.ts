import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { access, lstat, mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { shareAs } from '../disk/write-whole'
import { isDiskFull, UserError } from '../errors'
import type { Home } from '../home'
import { Workshop } from './workshop'

export interface TreeFile {
  // See `relPath` in shared/channels/export.ts.
  relPath: string
  // Null: there is none after all.
  content(): Promise<string | Uint8Array | Readable | null>
}

// Writes many files below a folder: all of them or none. They are whole beside their places before
// the first one gets its name.
export class TreeWriter {
  private readonly workshop: Workshop
  private readonly parts: { relPath: string; part: string }[] = []
  // The paths of those that had no content.
  readonly missing = new Set<string>()

  constructor(
    home: Home,
    readonly root: string,
  ) {
    this.workshop = new Workshop(home, root)
  }

  get written(): number {
    return this.parts.length
  }

  add(files: readonly TreeFile[]): Promise<void> {
    return this.orNothing(async () => {
      const { folder } = this.workshop
      await this.workshop.open()
      for (const { relPath, content } of files) {
        const written = await content()
        const part = join(folder, String(this.parts.length))
        if (written === null) this.missing.add(relPath)
        else {
          this.parts.push({ relPath, part })
          await writeFile(part, written, { flag: 'wx' })
        }
      }
    })
  }

  // `choose` is asked where files would lose their content: the folder to write in, which can be a new
  // one. Answers where they are. Null: nowhere.
  async finish(
    choose: (lost: readonly string[]) => Promise<string | null>,
  ): Promise<string | null> {
    const { parts } = this
    const root = await this.orNothing(async () => {
      const folders = new Set<string>()
      const lost: string[] = []
      for (const { part, relPath } of parts) {
        await checkPlace(this.root, relPath, folders)
        if (!(await keepsContent(join(this.root, relPath), part))) lost.push(relPath)
      }
      const chosen = lost.length > 0 ? await choose(lost) : this.root
      if (chosen === null) return null
      // Of a disk that was pulled out meanwhile no folder is made anew.
      await access(this.workshop.folder)
      // Outer ones first.
      for (const folder of ['.', ...[...folders].sort()]) await makeFolder(join(chosen, folder))
      for (const { relPath, part } of parts) {
        await shareAs(dirname(join(chosen, relPath)), part)
        await rename(part, join(chosen, relPath))
      }
      return chosen
    })
    await this.abandon()
    return root
  }

  async abandon(): Promise<void> {
    await this.workshop.remove()
  }

  private async orNothing<Result>(work: () => Promise<Result>): Promise<Result> {
    try {
      return await work()
    } catch (error) {
      await this.abandon()
      if (error instanceof UserError) throw error
      throw isDiskFull(error)
        ? new UserError('refusal.exportDiskFull')
        : new UserError('refusal.exportFailed', { folder: this.root }, { cause: error })
    }
  }
}

async function makeFolder(path: string): Promise<void> {
  const isNew = await mkdir(path, { recursive: true })
  if (isNew) await shareAs(dirname(path), path)
}

// A link could lead anywhere, so none is followed. Collects the folders on the way.
async function checkPlace(root: string, relPath: string, folders: Set<string>): Promise<void> {
  const target = await lstat(join(root, relPath)).catch(() => null)
  if (target?.isDirectory()) throw new UserError('refusal.folderInPlace', { path: relPath })
  for (let folder = dirname(relPath); folder !== '.'; folder = dirname(folder)) {
    if (folders.has(folder)) return
    folders.add(folder)
    const there = await lstat(join(root, folder)).catch(() => null)
    if (there && !there.isDirectory()) throw new UserError('refusal.fileInPlace', { path: folder })
  }
}

// Whether nothing is lost when `part` takes the place of what is there.
async function keepsContent(path: string, part: string): Promise<boolean> {
  const there = await lstat(path).catch(() => null)
  if (!there) return true
  const { size } = await lstat(part)
  if (!there.isFile() || there.size !== size) return false
  // Nobody may read it.
  const hash = await hashOf(path).catch(() => null)
  return hash === (await hashOf(part))
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256')
  for await (const bytes of createReadStream(path)) hash.update(bytes)
  return hash.digest('hex')
}
