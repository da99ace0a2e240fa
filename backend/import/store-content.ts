import { createHash } from 'node:crypto'
import { closeSync, fsyncSync, writeSync } from 'node:fs'
import { join } from 'node:path'
import { attachmentMimeOf } from '../../shared/attachments/names'
import { RASTER_MIME, sniffRasterFormat } from '../../shared/attachments/raster'
import { LARGE_FILE_COPY_CEILING_BYTES } from '../../shared/limits'
import type { Incoming } from '../blobs/blob-files'
import { HEAD_BYTES, Sealer } from '../blobs/sealed'
import { mkdirSync, openSync, rmSync } from '../disk/own-files'
import { randomId } from '../ids'
import type { ReadFile } from './source'

export interface StoredContent {
  hash: string
  // By which some programs name their files.
  md5: string
  size: number
  // Null: no picture that browsers show.
  pictureMime: string | null
}

const SNIFFED_BYTES = 64

// The contents of pictures and files that importers find. Each is written whole into the incoming
// folder of the attachments, once a run; `takeParts` hands over what is new there.
export class ContentStore {
  private readonly known = new Set<string>()
  private parts = new Map<string, string>()

  constructor(private readonly incoming: Incoming) {
    mkdirSync(incoming.folder, { recursive: true, mode: 0o700 })
  }

  begin(): ContentSink {
    return new ContentSink(this.incoming, (hash, part) => {
      if (this.known.has(hash)) return false
      this.known.add(hash)
      this.parts.set(hash, part)
      return true
    })
  }

  async add(content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): Promise<StoredContent> {
    const sink = this.begin()
    try {
      for await (const bytes of content) sink.push(bytes)
      return sink.end()
    } catch (error) {
      sink.discard()
      throw error
    }
  }

  takeParts(): Map<string, string> {
    const { parts } = this
    this.parts = new Map()
    return parts
  }
}

export class ContentTooLarge extends Error {}

// Written piece by piece, without waiting: whoever reads XML can't wait in the middle of it.
export class ContentSink {
  private readonly path: string
  private readonly file: number
  private readonly hash = createHash('sha256')
  private readonly md5 = createHash('md5')
  private readonly sealer: Sealer | null
  private head = new Uint8Array()
  private size = 0

  constructor(
    { folder, key }: Incoming,
    private readonly keep: (hash: string, path: string) => boolean,
  ) {
    this.path = join(folder, randomId(16))
    this.file = openSync(this.path, 'wx', 0o600)
    this.sealer = key && new Sealer(key)
    if (this.sealer) this.write(Buffer.alloc(HEAD_BYTES))
  }

  push(bytes: Uint8Array): void {
    this.size += bytes.length
    if (this.size > LARGE_FILE_COPY_CEILING_BYTES) throw new ContentTooLarge()
    if (this.head.length < SNIFFED_BYTES) {
      this.head = Buffer.concat([this.head, bytes.slice(0, SNIFFED_BYTES)])
    }
    this.hash.update(bytes)
    this.md5.update(bytes)
    this.write(this.sealer ? this.sealer.push(bytes) : bytes)
  }

  end(): StoredContent {
    const hash = this.hash.digest('hex')
    if (this.sealer) {
      const { head, rest } = this.sealer.end(hash)
      this.write(rest)
      writeSync(this.file, head, 0, HEAD_BYTES, 0)
    }
    fsyncSync(this.file)
    closeSync(this.file)
    if (!this.keep(hash, this.path)) rmSync(this.path, { force: true })
    const format = sniffRasterFormat(this.head)
    const pictureMime = format && RASTER_MIME[format]
    return { hash, md5: this.md5.digest('hex'), size: this.size, pictureMime }
  }

  discard(): void {
    closeSync(this.file)
    rmSync(this.path, { force: true })
  }

  private write(bytes: Uint8Array): void {
    for (let at = 0; at < bytes.length; ) at += writeSync(this.file, bytes, at)
  }
}

// The type that its first bytes tell counts more than a name. E-mails bring "Счёт 12/45.pdf", of which
// a disk would keep "45.pdf".
export function fileOf(given: string, content: StoredContent, told = ''): ReadFile {
  const name = given.replace(/[\\/]/g, '-')
  const { hash, pictureMime, size } = content
  const mime = pictureMime ?? (told || attachmentMimeOf(name))
  return { id: `a_${randomId(16)}`, name, mime, size, hash }
}
