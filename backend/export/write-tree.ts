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
// the first one gets its name. Answers the paths of those that had no content.
export async function writeTree(root: string, files: readonly TreeFile[]): Promise<Set<string>> {
  const workshop = join(root, `.zelkora-${randomId(8)}.part`)
  const missing = new Set<string>()
  try {
    await mkdir(workshop)
    for (const [index, { relPath, content }] of files.entries()) {
      const written = await content()
      if (written === null) missing.add(relPath)
      else await writeFile(join(workshop, String(index)), written, { flag: 'wx' })
    }
    const there = files.map((file, index) => ({ ...file, part: join(workshop, String(index)) }))
    const places = there.filter(({ relPath }) => !missing.has(relPath))
    const folders = new Set<string>()
    for (const { relPath } of places) await checkPlace(root, relPath, folders)
    for (const folder of folders) await mkdir(join(root, folder), { recursive: true })
    for (const { relPath, part } of places) await rename(part, join(root, relPath))
    return missing
  } catch (error) {
    if (error instanceof UserError) throw error
    throw isDiskFull(error)
      ? new UserError('refusal.exportDiskFull')
      : new UserError('refusal.exportFailed', { folder: root }, { cause: error })
  } finally {
    await rm(workshop, { recursive: true, force: true }).catch(() => {})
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
