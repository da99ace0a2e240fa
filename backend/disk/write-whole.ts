import { chmod, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Readable } from 'node:stream'
import { isDiskFull, UserError } from '../errors'
import { randomId } from '../ids'

// Writes a file that the user asked for where he wants it: whole, or not at all.
export async function writeWhole(
  path: string,
  content: string | Uint8Array | Readable | AsyncIterable<string>,
): Promise<void> {
  const part = `${path}.${randomId(8)}.part`
  try {
    await writeFile(part, content, { flag: 'wx', flush: true })
    await shareAs(dirname(path), part)
    await rename(part, path)
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw isDiskFull(error)
      ? new UserError('refusal.fileDiskFull')
      : new UserError('refusal.fileFailed', { path }, { cause: error })
  }
}

// What the program makes is for its user alone. What he wants elsewhere is for all who can read there.
export async function shareAs(folder: string, path: string): Promise<void> {
  try {
    const [{ mode }, made] = await Promise.all([stat(folder), stat(path)])
    await chmod(path, made.mode | (mode & (made.isDirectory() ? 0o055 : 0o044)))
  } catch {
    // Some disks know no rights.
  }
}
