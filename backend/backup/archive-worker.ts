import { createHash } from 'node:crypto'
import { closeSync, createReadStream, fsyncSync, openSync } from 'node:fs'
import { open, stat, writeFile } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { parentPort, workerData } from 'node:worker_threads'
import { openPromise } from 'yauzl'
import { type ReadStreamOptions, ZipFile } from 'yazl'
import { readRange, type SealedContent } from '../blobs/sealed'
import { connectInWorker, type WorkerDatabase } from '../store/connect'
import type { ArchiveJob } from './archive-work'

// The long work of a backup, beside the main thread.

const STEP_PAGES = 1000
const READ_BYTES = 1024 * 1024
const READING = { highWaterMark: READ_BYTES }
// Texts get hardly smaller by more, and it takes three times as long.
const COMPRESSION_LEVEL = 2

type Hashes = Map<string, string>
type Order<Job> = Extract<ArchiveJob, { job: Job }>

const jobs = {
  // Copies a database while the program goes on writing to it.
  async copy({ from, to }: Omit<Order<'copy'>, 'job'>): Promise<string[] | null> {
    const source = connectInWorker(from, { readonly: true, fileMustExist: true })
    try {
      if (from.cipher) {
        // Copying pages is only possible without a key. The copy has the same one.
        source.prepare('VACUUM INTO ?').run(to)
      } else {
        // Holds on to one moment: later writes stay out, and none has to wait.
        source.exec('BEGIN')
        source.prepare('SELECT COUNT(*) FROM sqlite_schema').get()
        await source.backup(to, { progress: () => STEP_PAGES })
      }
    } finally {
      source.close()
    }
    return jobs.check({ ...from, path: to })
  },

  // Copies a database as above, into one that another key opens, or none.
  async recode({ from, to }: Order<'recode'>): Promise<string[] | null> {
    await jobs.copy({ from, to: to.path })
    const database = connectInWorker({ ...from, path: to.path })
    try {
      // Nothing of it counts until all is done.
      database.pragma('journal_mode = OFF')
      database.pragma('synchronous = OFF')
      if (to.cipher) database.pragma(`cipher = '${to.cipher.name}'`)
      database.rekey(Buffer.from(to.cipher?.key ?? ''))
    } finally {
      database.close()
    }
    const file = openSync(to.path, 'r+')
    try {
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    return jobs.check(to)
  },

  // Makes one file of a database, without a log beside it. Answers the attachments that it knows;
  // null: it is damaged.
  check(file: WorkerDatabase): string[] | null {
    const database = connectInWorker(file, { fileMustExist: true })
    try {
      database.pragma('journal_mode = DELETE')
      if (database.pragma('quick_check(1)', { simple: true }) !== 'ok') return null
      return database
        .prepare<[], string>('SELECT hash FROM blobs UNION SELECT hash FROM named_blobs')
        .pluck()
        .all()
    } finally {
      database.close()
    }
  },

  // Writes files into a new archive, with a manifest at its end that tells what they are, and
  // reads all of it again.
  async pack({ target, files, manifest }: Order<'pack'>): Promise<void> {
    const hashes: Hashes = new Map()
    const zip = new ZipFile()
    zip.on('error', error => (zip.outputStream as Readable).destroy(error))
    const add = (
      name: string,
      options: Partial<ReadStreamOptions>,
      content: () => Iterable<string> | AsyncIterable<Buffer>,
    ) =>
      zip.addReadStreamLazy(name, { mode: 0o100600, ...options }, give => {
        const stream = Readable.from(content(), { objectMode: false })
        stream.on('error', error => zip.emit('error', error))
        give(null, stream)
      })
    for (const { name, path, isPacked, sealed } of files) {
      const { size } = sealed ?? (await stat(path))
      add(name, { size, compressionLevel: isPacked ? 0 : COMPRESSION_LEVEL }, () =>
        hashed(sealed ? unsealed(path, sealed) : createReadStream(path, READING), hash =>
          hashes.set(name, hash),
        ),
      )
    }
    add('manifest.json', {}, function* () {
      yield JSON.stringify({ ...manifest, files: Object.fromEntries(hashes) })
    })
    zip.end()
    await writeFile(target, zip.outputStream, { flag: 'wx', mode: 0o600, flush: true })
    await readAgain(target, hashes)
  },

  // Writes entries into new files and answers the SHA-256 of each.
  async unpack({ archive, files }: Order<'unpack'>): Promise<Hashes> {
    const paths = new Map(files.map(({ name, path }) => [name, path]))
    const hashes: Hashes = new Map()
    const zip = await openPromise(archive)
    for await (const entry of zip.eachEntry()) {
      const path = paths.get(entry.fileName)
      if (!path) continue
      const content = hashed(await zip.openReadStreamPromise(entry), hash =>
        hashes.set(entry.fileName, hash),
      )
      await writeFile(path, content, { flag: 'wx', mode: 0o600, flush: true })
    }
    return hashes
  },
}

async function* unsealed(path: string, content: SealedContent): AsyncGenerator<Buffer> {
  const file = await open(path)
  try {
    for (let at = 0; at < content.size; at += READ_BYTES) {
      yield readRange(file.fd, content, at, Math.min(at + READ_BYTES, content.size))
    }
  } finally {
    await file.close()
  }
}

async function* hashed(
  content: AsyncIterable<Buffer>,
  tell: (hash: string) => void,
): AsyncGenerator<Buffer> {
  const hash = createHash('sha256')
  for await (const part of content) {
    hash.update(part)
    yield part
  }
  tell(hash.digest('hex'))
}

async function readAgain(path: string, hashes: Hashes): Promise<void> {
  const zip = await openPromise(path)
  let count = 0
  for await (const entry of zip.eachEntry()) {
    const expected = hashes.get(entry.fileName)
    if (!expected) continue
    count += 1
    let actual: string | undefined
    const content = await zip.openReadStreamPromise(entry)
    for await (const _ of hashed(content, hash => (actual = hash)));
    if (actual !== expected) throw new Error(`The archive holds another ${entry.fileName}`)
  }
  if (count !== hashes.size) throw new Error('The archive is not whole')
}

const order: ArchiveJob = workerData
try {
  // Each job gets its own order.
  parentPort?.postMessage(await jobs[order.job](order as never))
} catch (error) {
  // Those of the database would arrive as plain objects.
  const { message, code } = error as NodeJS.ErrnoException
  throw Object.assign(new Error(message), { code })
}
