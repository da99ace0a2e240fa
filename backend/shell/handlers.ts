import { open, realpath, stat } from 'node:fs/promises'
import type { shellChannels } from '../../shared/channels/shell'
import { MAX_URL_CHARS } from '../../shared/limits'
import type { Context, HandlersOf } from '../context'
import {
  hasRunnableName,
  hasRunnableStart,
  pathsOfFileLink,
  RUNNABLE_START_BYTES,
} from './file-link'

// Addresses come from page text, which may be foreign: nothing the page has
// checked is taken for granted.
export const shellHandlers: HandlersOf<typeof shellChannels> = {
  'shell:open-external': async ({ url }, { host, log }) => {
    if (url.length > MAX_URL_CHARS) return { opened: false, reason: 'too-long' }
    const address = URL.canParse(url) ? new URL(url) : null
    if (!address || !['http:', 'https:'].includes(address.protocol)) {
      return { opened: false, reason: 'invalid' }
    }
    const opened = await attempt(log, () => host.desktop.openUrl(address.href))
    return opened ? { opened } : { opened: false, reason: 'os-failure' }
  },

  'shell:open-path': async ({ href }, { host, log }) => {
    const paths = pathsOfFileLink(href, process.platform)
    if (paths.length === 0) return { ok: false, error: 'Это не ссылка на файл' }
    const path = await firstExisting(paths)
    if (!path) return { ok: false, error: `Файл не найден: ${paths[0]}` }
    const opened = await attempt(log, async () =>
      (await isRunnable(path)) ? host.desktop.showInFolder(path) : host.desktop.openPath(path),
    )
    return opened ? { ok: true } : { ok: false, error: `Не удалось открыть: ${path}` }
  },
}

async function attempt(log: Context['log'], act: () => Promise<boolean>): Promise<boolean> {
  try {
    return await act()
  } catch (error) {
    log.error('shell', error)
    return false
  }
}

async function firstExisting(paths: string[]): Promise<string | null> {
  for (const path of paths) {
    const isThere = await stat(path).then(
      () => true,
      () => false,
    )
    if (isThere) return path
  }
  return null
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
