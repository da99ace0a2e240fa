import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { crc32 } from 'node:zlib'
import { type Entry, type Options, open, type ZipFile } from 'yauzl'
import { Refusal } from './refusal'

// Archives come from anywhere. One is read only as a whole that makes sense: nothing in it has a
// name of its own choice, leads elsewhere, or grows beyond all measure when it is unpacked.

const MAX_ENTRIES = 1_000_000
// Texts shrink to a tenth, a database with room in it to less. What a few bytes blow up to
// gigabytes is meant to fill the disk.
const MAX_GROWTH = 200
const ALWAYS_ALLOWED_BYTES = 256 * 1024 * 1024

export interface Archive {
  names: readonly string[]
  // Why nothing but its list may be trusted.
  fault: Refusal | null
  has(name: string): boolean
  sizeOf(name: string): number
  read(name: string): AsyncIterable<Uint8Array>
  // Up to `maxBytes`, for what is needed in memory.
  readText(name: string, maxBytes: number): Promise<string>
  close(): void
}

// Null: the file is no archive at all.
export async function openArchive(path: string): Promise<Archive | null> {
  const zip = await openZip(path)
  if (!zip) return null
  try {
    return archiveOf(zip, await listEntries(zip))
  } catch (error) {
    zip.close()
    throw error
  }
}

async function openZip(path: string): Promise<ZipFile | null> {
  try {
    return (
      (await promisify<string, Options, ZipFile | undefined>(open)(path, {
        lazyEntries: true,
        autoClose: false,
        // Names stay as they are: whoever opens a backup knows them all.
        decodeStrings: false,
      })) ?? null
    )
  } catch (error) {
    // The system's own failures are none of the file.
    if (error instanceof Error && 'code' in error) throw error
    return null
  }
}

interface Listed {
  entries: ReadonlyMap<string, Entry>
  fault: Refusal | null
}

function listEntries(zip: ZipFile): Promise<Listed> {
  if (zip.entryCount > MAX_ENTRIES) throw new Refusal('backupRestore.tooLarge')
  const entries = new Map<string, Entry>()
  const allowedBytes = Math.max(ALWAYS_ALLOWED_BYTES, zip.fileSize * MAX_GROWTH)
  let bytes = 0
  let fault: Refusal | null = null
  return new Promise((resolve, reject) => {
    zip.on('entry', (entry: Entry) => {
      const name = String(entry.fileName)
      bytes += entry.uncompressedSize
      if (bytes > allowedBytes) fault ??= new Refusal('backupRestore.tooLarge')
      if (entries.has(name) || isLink(entry) || entry.isEncrypted()) fault ??= foreignFile(name)
      entries.set(name, entry)
      zip.readEntry()
    })
    zip.on('end', () => resolve({ entries, fault }))
    zip.on('error', error => reject(new Refusal('backupRestore.damaged', {}, error)))
    zip.readEntry()
  })
}

export function foreignFile(name: string): Refusal {
  return new Refusal('backupRestore.foreignFile', { name: name.slice(0, 200) })
}

function isLink(entry: Entry): boolean {
  return ((entry.externalFileAttributes >>> 16) & 0o170000) === 0o120000
}

function archiveOf(zip: ZipFile, { entries, fault }: Listed): Archive {
  const entryOf = (name: string) => {
    const entry = entries.get(name)
    if (!entry) throw new Refusal('backupRestore.damaged')
    return entry
  }
  const openStream = promisify<Entry, Readable>(zip.openReadStream.bind(zip))
  // The library holds an entry to the length that it names, but not to its checksum.
  async function* read(name: string): AsyncGenerator<Uint8Array> {
    const entry = entryOf(name)
    let sum = 0
    try {
      // Opened by the one who reads: else nobody would hear of its failure.
      for await (const part of await openStream(entry)) {
        sum = crc32(part, sum)
        yield part
      }
    } catch (error) {
      throw new Refusal('backupRestore.damaged', {}, error)
    }
    if (sum !== entry.crc32) throw new Refusal('backupRestore.damaged')
  }
  return {
    names: [...entries.keys()],
    fault,
    has: name => entries.has(name),
    sizeOf: name => entryOf(name).uncompressedSize,
    read,
    async readText(name, maxBytes) {
      if (entryOf(name).uncompressedSize > maxBytes) throw new Refusal('backupRestore.tooLarge')
      const all: Uint8Array[] = []
      for await (const part of read(name)) all.push(part)
      return Buffer.concat(all).toString()
    },
    close: () => zip.close(),
  }
}
