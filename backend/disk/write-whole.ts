import { rename, rm, writeFile } from 'node:fs/promises'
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
    await rename(part, path)
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw isDiskFull(error)
      ? new UserError('refusal.fileDiskFull')
      : new UserError('refusal.fileFailed', { path }, { cause: error })
  }
}
