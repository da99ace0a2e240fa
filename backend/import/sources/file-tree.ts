import { constants, lstatSync, openSync, readdirSync } from 'node:fs'
import { createReadStream } from 'node:fs'
import { basename, join } from 'node:path'
import { type Locale } from '../../../shared/settings/record'
import { t } from '../../../shared/translate'
import { ImportRefusal } from '../refusal'

// The files of a folder or an archive, by their paths in it.

export interface TreeFile {
  // With "/" between its names.
  path: string
  size: number
  read(): AsyncIterable<Uint8Array> | Promise<AsyncIterable<Uint8Array>>
}

export interface FileTree {
  name: string
  files: TreeFile[]
  skipped: { path: string; reason: string }[]
  close(): void
}

export const MAX_ENTRIES = 100_000

const SYSTEM_FILES: ReadonlySet<string> = new Set(['.ds_store', 'thumbs.db', 'desktop.ini'])

// What systems and programs keep for themselves.
export function isLitter(path: string): boolean {
  const names = path.split('/')
  const file = names.pop()?.toLowerCase() ?? ''
  return SYSTEM_FILES.has(file) || names.some(name => name.startsWith('.') || name === '__MACOSX')
}

export function folderTree(root: string, locale: Locale): FileTree {
  const files: TreeFile[] = []
  const skipped: FileTree['skipped'] = []
  const waiting = ['']
  // The list grows while it is walked: folders can lie very deep in each other.
  for (const folder of waiting) {
    const entries = readFolder(join(root, folder))
    if (!entries && folder === '') throw new ImportRefusal('import.readFolderFailed')
    if (!entries) skipped.push({ path: folder, reason: t(locale, 'import.unreadable') })
    for (const entry of entries ?? []) {
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (isLitter(entry.isDirectory() ? `${path}/` : path)) continue
      const skip = (reason: string) => skipped.push({ path, reason })
      // A link can lead anywhere, and back into this folder.
      if (entry.isSymbolicLink()) skip(t(locale, 'import.isLink'))
      else if (entry.isDirectory()) waiting.push(path)
      else if (!entry.isFile()) skip(t(locale, 'import.unreadable'))
      else {
        const fullPath = join(root, path)
        const size = lstatSync(fullPath, { throwIfNoEntry: false })?.size
        if (size === undefined) continue
        files.push({ path, size, read: () => readFile(fullPath) })
      }
      if (files.length + skipped.length + waiting.length > MAX_ENTRIES) {
        throw new ImportRefusal('import.tooManyFiles')
      }
    }
  }
  return { name: basename(root), files, skipped, close() {} }
}

function readFolder(path: string) {
  try {
    return readdirSync(path, { withFileTypes: true })
  } catch {
    return null
  }
}

// Something else can have taken its place since it was found.
function readFile(path: string): AsyncIterable<Uint8Array> {
  const fd = openSync(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0))
  return createReadStream(path, { fd, highWaterMark: 1024 * 1024 })
}
