import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { ZipFile } from 'yazl'

export interface ArchivePart {
  name: string
  // What is packed already gains nothing by it.
  isPacked?: boolean
  size?: number
  // Asked for when its turn comes.
  content(): Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>
}

// Writes a new file, safe on the disk when it resolves. Half of one stays after a failure.
export async function writeArchive(path: string, parts: Iterable<ArchivePart>): Promise<void> {
  const zip = new ZipFile()
  // The library gives a plain stream, typed as any kind of one.
  const output = zip.outputStream as Readable
  zip.on('error', error => output.destroy(error))
  for (const { name, isPacked = false, size, content } of parts) {
    const options = {
      compress: !isPacked,
      mode: 0o100600,
      // One of unknown length can pass the limit of the older form.
      ...(size === undefined ? { forceZip64Format: true } : { size }),
    }
    zip.addReadStreamLazy(name, options, give => {
      const stream = Readable.from(content(), { objectMode: false })
      // Its failure ends the whole, once.
      stream.on('error', error => zip.emit('error', error))
      give(null, stream)
    })
  }
  zip.end()
  await writeFile(path, output, { flag: 'wx', mode: 0o600, flush: true })
}

// The content of a file, whose SHA-256 is told at its end.
export async function* readHashed(
  path: string,
  tell: (hash: string) => void,
): AsyncGenerator<Uint8Array> {
  const hash = createHash('sha256')
  for await (const part of createReadStream(path)) {
    hash.update(part)
    yield part
  }
  tell(hash.digest('hex'))
}
