import { open, realpath, stat } from 'node:fs/promises'
import type { Basis } from '../basis'
import { hasRunnableName, hasRunnableStart, RUNNABLE_START_BYTES } from './file-link'

// Opens a file or folder in its program. What the system would run is only shown in its folder.
export async function openOnDesktop(
  { host, log }: Pick<Basis, 'host' | 'log'>,
  path: string,
): Promise<boolean> {
  try {
    const { openPath, showInFolder } = host.desktop
    return await ((await isRunnable(path)) ? showInFolder(path) : openPath(path))
  } catch (error) {
    log.error('shell', error)
    return false
  }
}

// A harmless name can be a link to a program.
async function isRunnable(path: string): Promise<boolean> {
  const target = await realpath(path)
  if (hasRunnableName(path) || hasRunnableName(target)) return true
  // Reading a pipe or a device could wait for ever.
  if (!(await stat(target)).isFile()) return false
  const file = await open(target)
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(RUNNABLE_START_BYTES) })
    return hasRunnableStart(buffer.subarray(0, bytesRead))
  } finally {
    await file.close()
  }
}
