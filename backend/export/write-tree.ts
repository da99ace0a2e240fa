import { lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { isDiskFull, UserError } from '../errors'
import { randomId } from '../ids'

export interface TreeFile {
  // See `relPath` in shared/channels/export.ts.
  relPath: string
  // Null: there is none after all.
  content(): Promise<string | Uint8Array | Readable | null>
}

// Writes many files below a folder: all of them or none. They are whole beside their places before
// the first one gets its name.
export class TreeWriter {
  private readonly workshop: string
  private readonly parts: { relPath: string; part: string }[] = []
  // The paths of those that had no content.
  readonly missing = new Set<string>()

  constructor(private readonly root: string) {
    this.workshop = join(root, `.zelkora-${randomId(8)}.part`)
  }

  get written(): number {
    return this.parts.length
  }

  add(files: readonly TreeFile[]): Promise<void> {
    return this.orNothing(async () => {
      await mkdir(this.workshop, { recursive: true })
      for (const { relPath, content } of files) {
        const written = await content()
        const part = join(this.workshop, String(this.parts.length))
        if (written === null) this.missing.add(relPath)
        else {
          this.parts.push({ relPath, part })
          await writeFile(part, written, { flag: 'wx' })
        }
      }
    })
  }

  async finish(): Promise<void> {
    const { root, parts } = this
    await this.orNothing(async () => {
      const folders = new Set<string>()
      for (const { relPath } of parts) await checkPlace(root, relPath, folders)
      for (const folder of folders) await mkdir(join(root, folder), { recursive: true })
      for (const { relPath, part } of parts) await rename(part, join(root, relPath))
    })
    await this.abandon()
  }

  async abandon(): Promise<void> {
    await rm(this.workshop, { recursive: true, force: true }).catch(() => {})
  }

  private async orNothing(work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      await this.abandon()
      if (error instanceof UserError) throw error
      throw isDiskFull(error)
        ? new UserError('refusal.exportDiskFull')
        : new UserError('refusal.exportFailed', { folder: this.root }, { cause: error })
    }
  }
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
