// The long work of a backup, beside the main thread. Plain JavaScript, for Node runs this file as
// it stands when the program is started from its sources.
import { createHash } from 'node:crypto'
import { closeSync, createReadStream, fsyncSync, openSync } from 'node:fs'
import { open, stat, writeFile } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { parentPort, workerData } from 'node:worker_threads'
import Database from 'better-sqlite3-multiple-ciphers'
import { openPromise } from 'yauzl'
import { ZipFile } from 'yazl'
import { readRange } from '../blobs/sealed.js'

const STEP_PAGES = 1000
const READ_BYTES = 1024 * 1024
const READING = { highWaterMark: READ_BYTES }
// Texts get hardly smaller by more, and it takes three times as long.
const COMPRESSION_LEVEL = 2

const jobs = {
  // Copies a database while the program goes on writing to it.
  async copy({ from, to }) {
    const source = connect(from, { readonly: true, fileMustExist: true })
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
    return jobs.check({ path: to, cipher: from.cipher })
  },

  // Copies a database as above, into one that another key opens, or none.
  async recode({ from, to }) {
    await jobs.copy({ from, to: to.path })
    const database = connect({ path: to.path, cipher: from.cipher })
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
  check({ path, cipher }) {
    const database = connect({ path, cipher }, { fileMustExist: true })
    try {
      database.pragma('journal_mode = DELETE')
      if (database.pragma('quick_check(1)', { simple: true }) !== 'ok') return null
      return database
        .prepare('SELECT hash FROM blobs UNION SELECT hash FROM named_blobs')
        .pluck()
        .all()
    } finally {
      database.close()
    }
  },

  // Writes files into a new archive, with a manifest at its end that tells what they are, and
  // reads all of it again.
  async pack({ target, files, manifest }) {
    const hashes = new Map()
    const zip = new ZipFile()
    zip.on('error', error => zip.outputStream.destroy(error))
    const add = (name, options, content) =>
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
  async unpack({ archive, files }) {
    const paths = new Map(files.map(({ name, path }) => [name, path]))
    const hashes = new Map()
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

async function* unsealed(path, content) {
  const file = await open(path)
  try {
    for (let at = 0; at < content.size; at += READ_BYTES) {
      yield readRange(file.fd, content, at, Math.min(at + READ_BYTES, content.size))
    }
  } finally {
    await file.close()
  }
}

// `cipher`: how the file is encrypted; absent: not at all.
function connect({ path, cipher }, options) {
  const database = new Database(path, options)
  if (cipher) {
    database.pragma(`cipher = '${cipher.name}'`)
    database.key(Buffer.from(cipher.key))
  }
  return database
}

async function* hashed(content, tell) {
  const hash = createHash('sha256')
  for await (const part of content) {
    hash.update(part)
    yield part
  }
  tell(hash.digest('hex'))
}

async function readAgain(path, hashes) {
  const zip = await openPromise(path)
  let count = 0
  for await (const entry of zip.eachEntry()) {
    const expected = hashes.get(entry.fileName)
    if (!expected) continue
    count += 1
    let actual
    const content = await zip.openReadStreamPromise(entry)
    for await (const _ of hashed(content, hash => (actual = hash)));
    if (actual !== expected) throw new Error(`The archive holds another ${entry.fileName}`)
  }
  if (count !== hashes.size) throw new Error('The archive is not whole')
}

const { job, ...order } = workerData
try {
  parentPort.postMessage(await jobs[job](order))
} catch (error) {
  // Those of the database would arrive as plain objects.
  throw Object.assign(new Error(error.message), { code: error.code })
}
