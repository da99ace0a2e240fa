import { closeSync, constants, lstatSync, openSync, readdirSync, readSync } from 'node:fs'
import { basename, sep } from 'node:path'
import type { Locale } from '../../../shared/settings/record'
import { t } from '../../../shared/translate'
import { ImportRefusal } from '../refusal'

// The files of a folder or an archive, by their paths in it.

export interface TreeFile {
  // With "/" between its names.
  path: string
  size: number
  // Where the source tells it for each file.
  changedAt?: string
  read(): Iterable<Uint8Array> | Promise<AsyncIterable<Uint8Array>>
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

// Names are bytes, in UTF-8 or in what older systems used, which the program that wrote them tells.
export function readName(bytes: Uint8Array, olderEncoding: 'windows-1251' | 'ibm866'): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(olderEncoding).decode(bytes)
  }
}

export function folderTree(root: string, locale: Locale): FileTree {
  const files: TreeFile[] = []
  const skipped: FileTree['skipped'] = []
  const waiting = [{ folder: '', place: Buffer.from(root) }]
  // The list grows while it is walked: folders can lie very deep in each other.
  for (const { folder, place } of waiting) {
    const entries = readFolder(place)
    if (!entries && folder === '') throw new ImportRefusal('import.readFolderFailed')
    if (!entries) skipped.push({ path: folder, reason: t(locale, 'import.unreadable') })
    for (const entry of entries ?? []) {
      const name = readName(entry.name, 'windows-1251')
      const path = folder ? `${folder}/${name}` : name
      const fullPath = Buffer.concat([place, Buffer.from(sep), entry.name])
      if (isLitter(entry.isDirectory() ? `${path}/` : path)) continue
      const skip = (reason: string) => skipped.push({ path, reason })
      // A link can lead anywhere, and back into this folder.
      if (entry.isSymbolicLink()) skip(t(locale, 'import.isLink'))
      else if (entry.isDirectory()) waiting.push({ folder: path, place: fullPath })
      else if (!entry.isFile()) skip(t(locale, 'import.unreadable'))
      else {
        const file = lstatSync(fullPath, { throwIfNoEntry: false })
        if (!file) continue
        const changedAt = file.mtime.toISOString()
        files.push({ path, size: file.size, changedAt, read: () => readFile(fullPath, file.size) })
      }
      if (files.length + skipped.length + waiting.length > MAX_ENTRIES) {
        throw new ImportRefusal('import.tooManyFiles')
      }
    }
  }
  return { name: basename(root), files, skipped, close() {} }
}

function readFolder(path: Buffer) {
  try {
    return readdirSync(path, { withFileTypes: true, encoding: 'buffer' })
  } catch {
    return null
  }
}

// Without waiting: for thousands of small files that takes longer than the reading. Something else
// can have taken the file's place since it was found.
function* readFile(path: Buffer, size: number): Generator<Uint8Array> {
  const file = openSync(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0))
  try {
    for (;;) {
      // One byte more tells that this was all.
      const bytes = Buffer.allocUnsafe(Math.min(size + 1, READ_BYTES))
      const length = readSync(file, bytes)
      if (length === 0) return
      yield bytes.subarray(0, length)
      if (length < bytes.length) return
    }
  } finally {
    closeSync(file)
  }
}

const READ_BYTES = 1024 * 1024
