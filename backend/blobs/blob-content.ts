import { createHash } from 'node:crypto'
import type { FileHandle } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { open } from '../disk/own-files'
import {
  HEAD_BYTES,
  openHead,
  openRange,
  type SealedContent,
  sealedRange,
  sealedWith,
} from './sealed'

const PART_BYTES = 512 * 1024

// The content behind an open file, whether it lies there sealed or as it is. Whoever got it
// closes it, or takes its stream and reads or destroys that.
export class BlobContent {
  constructor(
    readonly file: FileHandle,
    readonly size: number,
    private readonly sealed: SealedContent | null,
  ) {}

  async read(from: number, to: number): Promise<Buffer> {
    const end = Math.min(to, this.size)
    if (from >= end) return Buffer.alloc(0)
    if (!this.sealed) return readBytes(this.file, from, end - from)
    const { at, length } = sealedRange(this.size, from, end)
    return openRange(this.sealed, from, end, await readBytes(this.file, at, length))
  }

  stream(): Readable {
    return new ContentStream(this)
  }

  async hash(): Promise<string> {
    const hash = createHash('sha256')
    for await (const part of this.parts()) hash.update(part)
    return hash.digest('hex')
  }

  async *parts(signal?: AbortSignal): AsyncGenerator<Buffer> {
    for (let at = 0; at < this.size; at += PART_BYTES) {
      signal?.throwIfAborted()
      yield await this.read(at, at + PART_BYTES)
    }
  }

  // For a worker, which reads by itself from the file that this one keeps open.
  get forWorker(): { fd: number; sealed: SealedContent | null } {
    return { fd: this.file.fd, sealed: this.sealed }
  }

  // Damaged parts are read as zeros from now on: the rest is better than nothing.
  acceptDamage(): void {
    if (this.sealed) this.sealed.isLenient = true
  }

  close(): Promise<void> {
    return this.file.close()
  }
}

// `seal`: the name and the key under which it was sealed. Without one the file lies open.
export async function openContent(
  path: string,
  seal?: { hash: string; key: Uint8Array } | null,
): Promise<BlobContent> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    if (!seal) return new BlobContent(file, size, null)
    const sealed = openHead(seal.hash, await readBytes(file, 0, HEAD_BYTES), seal.key, size)
    return new BlobContent(file, sealed.size, sealed)
  } catch (error) {
    await file.close()
    throw error
  }
}

// Of a file that has left its place: the id of the key that sealed it.
export async function keyIdAt(path: string, hash: string): Promise<string | null> {
  const file = await open(path)
  return readBytes(file, 0, HEAD_BYTES)
    .then(head => sealedWith(hash, head))
    .finally(() => file.close())
}

class ContentStream extends Readable {
  private at = 0

  constructor(private readonly content: BlobContent) {
    super({ highWaterMark: PART_BYTES })
  }

  override _read(): void {
    this.content.read(this.at, this.at + PART_BYTES).then(
      part => {
        this.at += part.length
        this.push(part.length > 0 ? part : null)
      },
      error => this.destroy(error),
    )
  }

  override _destroy(error: Error | null, done: (error?: Error | null) => void): void {
    this.content.close().then(() => done(error), done)
  }
}

// Less when the file ends before.
async function readBytes(file: FileHandle, at: number, length: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(length)
  let filled = 0
  while (filled < length) {
    const { bytesRead } = await file.read(bytes, filled, length - filled, at + filled)
    if (bytesRead === 0) break
    filled += bytesRead
  }
  return bytes.subarray(0, filled)
}
