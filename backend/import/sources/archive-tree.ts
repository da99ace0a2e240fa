/*
 * Turns a zip archive into a tree of files whose contents are unpacked only when they are read.
 * The outer archive is listed first; inner ones that are named like parts of an export are copied
 * to scratch files and listed in turn, one level deep. They all draw on one budget of entries and
 * bytes. The archives stay open until the tree is closed, since reading a file goes back to them.
 */
import { basename, join } from 'node:path'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { type Entry, type Options, open, validateFileName, type ZipFile } from 'yauzl'
import type { Locale } from '../../../shared/settings/record'
import { type MessageKey, t } from '../../../shared/translate'
import { rmSync, writeFile } from '../../disk/own-files'
import { randomId } from '../../ids'
import { ImportRefusal } from '../refusal'
import { type FileTree, isLitter, MAX_ENTRIES, readName, type TreeFile } from './file-tree'

const MAX_UNPACKED_BYTES = 20 * 1024 ** 3
// Texts shrink to a tenth, tables to a hundredth. What a few bytes blow up to gigabytes is meant to
// do harm.
const MAX_GROWTH = 1000
/**
 * Small archives may hold this much whatever their growth: by the factor of 1000 alone, one of 10
 * KB could hold only about 10 MB.
 */
const ALWAYS_ALLOWED_BYTES = 64 * 1024 * 1024

// Large exports hold archives of their own, one for each part.
const INNER_ARCHIVE = /^[^/]*Part-\d+\.zip$/i

// Its entries are read one by one, and never written under names of their own.
export async function archiveTree(
  path: string,
  locale: Locale,
  scratch: string,
): Promise<FileTree> {
  const tree: FileTree = {
    name: basename(path).replace(/\.zip$/i, ''),
    files: [],
    skipped: [],
    close() {
      for (const close of closers) close()
    },
  }
  const closers: (() => void)[] = []
  const budget = { entries: MAX_ENTRIES, bytes: MAX_UNPACKED_BYTES }
  try {
    const found = await readArchive(path, budget, locale)
    closers.push(found.close)
    tree.skipped.push(...found.skipped)
    for (const file of found.files) {
      if (!INNER_ARCHIVE.test(file.path)) {
        tree.files.push(file)
        continue
      }
      const inner = join(scratch, randomId(16))
      // Registered before the file is written, so that a half-written one goes as well. With
      // `force`, one that never came to be is no error.
      closers.push(() => rmSync(inner, { force: true }))
      await writeFile(inner, await file.read())
      const part = await readArchive(inner, budget, locale)
      // Goes to the front, so that the part is closed before its scratch file is deleted, which
      // Windows can refuse for an open file. With one part the order is: part, outer archive,
      // deletion.
      closers.unshift(part.close)
      tree.files.push(...part.files)
      tree.skipped.push(...part.skipped)
    }
    return tree
  } catch (error) {
    tree.close()
    throw error
  }
}

async function readArchive(
  path: string,
  budget: { entries: number; bytes: number },
  locale: Locale,
): Promise<Omit<FileTree, 'name'>> {
  const zip = await openZip(path)
  const files: TreeFile[] = []
  const skipped: FileTree['skipped'] = []
  const allowedBytes = Math.max(ALWAYS_ALLOWED_BYTES, zip.fileSize * MAX_GROWTH)
  let bytes = 0
  const take = (entry: Entry) => {
    const name = nameOf(entry)
    if (name.endsWith('/')) return
    const fault = faultOf(entry, name)
    if (fault) skipped.push({ path: name, reason: t(locale, fault) })
    if (fault || isLitter(name)) return
    // Counted by the sizes that the archive states, before anything is unpacked. Skipped files and
    // litter don't count here, though they do use up the budget of entries.
    bytes += entry.uncompressedSize
    budget.bytes -= entry.uncompressedSize
    if (bytes > allowedBytes || budget.bytes < 0) throw new ImportRefusal('import.archiveTooLarge')
    const read = () => promisify<Entry, Readable>(zip.openReadStream.bind(zip))(entry)
    files.push({ path: name, size: entry.uncompressedSize, read })
  }
  try {
    await new Promise<void>((resolve, reject) => {
      zip.on('entry', (entry: Entry) => {
        try {
          budget.entries -= 1
          if (budget.entries < 0) throw new ImportRefusal('import.tooManyFiles')
          take(entry)
          // The next entry comes only when it is asked for, so a throw above ends the walk.
          zip.readEntry()
        } catch (error) {
          reject(error)
        }
      })
      zip.on('end', resolve)
      zip.on('error', () => reject(new ImportRefusal('import.notArchive')))
      zip.readEntry()
    })
  } catch (error) {
    // No tree knows of this archive yet, so nobody else would close it.
    zip.close()
    throw error
  }
  return { files, skipped, close: () => zip.close() }
}

async function openZip(path: string): Promise<ZipFile> {
  // Stays open after the listing, as contents are streamed from it later. Names stay bytes, so
  // that their encoding can be chosen here.
  const options = { lazyEntries: true, autoClose: false, decodeStrings: false }
  try {
    const zip = await promisify<string, Options, ZipFile | undefined>(open)(path, options)
    if (zip) return zip
  } catch {}
  throw new ImportRefusal('import.notArchive')
}

// The library would refuse the whole archive for one bad name. Some programs leave out the mark
// that says that a name is UTF-8, and some write it as Windows does.
function nameOf(entry: Entry): string {
  return readName(entry.fileName as unknown as Uint8Array, 'ibm866')
    .replaceAll('\\', '/')
    .normalize()
}

function faultOf(entry: Entry, name: string): MessageKey | null {
  if (validateFileName(name) !== null || name.includes('\0')) return 'import.leadsOut'
  // The upper 16 bits hold the Unix mode, and this type in it means a symbolic link.
  if (((entry.externalFileAttributes >>> 16) & 0o170000) === 0o120000) return 'import.isLink'
  return entry.isEncrypted() ? 'import.isEncrypted' : null
}
