import { link, mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { answerFrom, hasAnswered } from '../../disk/answers'
import { randomId } from '../../ids'
import { codeOf, folderFailure } from './failure'
import { leaveTurns, takeTurn } from './folder-turns'
import { FILE_BYTES, isSame, type StoredFile, type SyncStorage } from './storage'
import { PART, watchFolder } from './watch-folder'

export function folderStorage(root: string): SyncStorage {
  const storage = plainStorage(root)
  // What this program writes itself is no news to it.
  const ownPaths = new Set<string>()
  let answeredAt = Number.NEGATIVE_INFINITY
  const answered = async <Found>(work: () => Promise<Found>) => {
    try {
      // An exchange asks for one file after the other.
      if (performance.now() - answeredAt > 100) await hasAnswered(root)
      const found = await answerFrom(root, work)
      answeredAt = performance.now()
      return found
    } catch (error) {
      throw folderFailure(error, root)
    }
  }
  // Attachments have turns of their own, as a cloud can take half a minute to bring a part of one.
  const inWords = <Found>(work: () => Promise<Found>, path = '') =>
    takeTurn(resolve(root, path.startsWith('blobs/') ? 'blobs' : ''), storage, () => answered(work))
  return {
    list: folder => inWords(() => storage.list(folder)),
    read: (path, mostBytes) => inWords(() => storage.read(path, mostBytes), path),
    write(path, content) {
      ownPaths.add(path)
      return inWords(() => storage.write(path, content), path)
    },
    writeIfAbsent(path, content) {
      ownPaths.add(path)
      return inWords(() => storage.writeIfAbsent(path, content))
    },
    remove(path) {
      ownPaths.add(path)
      return inWords(() => storage.remove(path))
    },
    isThere: () => inWords(async () => (await orElse(null, stat(dirname(root)))) !== null),
    watch: onChange =>
      watchFolder(root, inWords, paths => {
        if (paths.some(path => !ownPaths.has(path))) onChange()
      }),
    close: () => leaveTurns(storage),
  }
}

function plainStorage(root: string): SyncStorage {
  return {
    async list(folder) {
      const entries = await orElse([], readdir(join(root, folder), { withFileTypes: true }))
      const found: StoredFile[] = []
      // One after the other: a disk that hangs would keep all threads.
      for (const entry of entries) {
        const stats = entry.isFile() && (await orElse(null, stat(join(root, folder, entry.name))))
        if (stats) found.push({ name: entry.name, length: stats.size })
      }
      return found
    },

    read: (path, mostBytes = FILE_BYTES) => orElse(null, readUpTo(join(root, path), mostBytes)),

    write: (path, content) =>
      throughPart(join(root, path), content, async (part, whole) => {
        await rename(part, whole)
      }),

    async writeIfAbsent(path, content) {
      let isNew = true
      await throughPart(join(root, path), content, async (part, whole) => {
        try {
          await link(part, whole)
        } catch (error) {
          if (codeOf(error) === 'EEXIST') isNew = false
          // A file system without links: what others write in this very moment is seen too late.
          else if (await orElse(null, stat(whole))) isNew = false
          else await rename(part, whole)
        }
      })
      return isNew || isSame(await this.read(path), content)
    },

    remove: path => rm(join(root, path), { force: true }),
  }
}

async function throughPart(
  path: string,
  content: Uint8Array,
  publish: (part: string, whole: string) => Promise<void>,
): Promise<void> {
  // Left by a kill in a log, it is removed like every file there that no head names.
  const part = `${path}.${randomId(8)}${PART}`
  await mkdir(dirname(path), { recursive: true })
  try {
    await writeFile(part, content, { flag: 'wx', flush: true })
    await publish(part, path)
  } finally {
    await rm(part, { force: true }).catch(() => {})
  }
}

async function readUpTo(path: string, mostBytes: number): Promise<Uint8Array> {
  const found = await stat(path)
  // A pipe would never end.
  if (!found.isFile()) throw new Error(`No file: ${path}`)
  return found.size > mostBytes ? Buffer.alloc(0) : readFile(path)
}

// Only "there is no such file" is an answer. Everything else is a failure of the storage.
async function orElse<Found, Absent>(
  absent: Absent,
  found: Promise<Found>,
): Promise<Found | Absent> {
  try {
    return await found
  } catch (error) {
    if (codeOf(error) === 'ENOENT') return absent
    throw error
  }
}
