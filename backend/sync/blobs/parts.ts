import { createHmac } from 'node:crypto'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import { openFile, sealedLength, sealFile } from '../log/sealed-files'
import { fleetOf } from '../roster/knowledge'

// How an attachment lies in the storage: in parts, each a sealed file. The first one begins with
// the length of the whole, and is written last: where it is, the others are too.

export const BLOBS = 'blobs'
export const PART_BYTES = 4 * 1024 * 1024
const SIZE_BYTES = 8

export type Namer = (hash: string) => string

// By the fleet's first key, which every member has: the storage can't ask for a known file.
export function blobNamer(store: Store): Namer {
  const first = store.get<{ key: string }>(
    'SELECT key FROM sync_fleet_keys ORDER BY number, key LIMIT 1',
  )
  if (!first) throw new Error('The fleet has no key')
  const key = Buffer.from(first.key, 'base64')
  return hash => {
    const name = createHmac('sha256', key).update('zelkora blob name').update(hash)
    return name.digest('hex').slice(0, 40)
  }
}

export function partCount(size: number): number {
  return Math.max(1, Math.ceil(size / PART_BYTES))
}

export function partFile(name: string, part: number): string {
  return part === 0 ? name : `${name}-${part}`
}

export function storedPartLength(size: number, part: number): number {
  const length = Math.min(PART_BYTES, size - part * PART_BYTES)
  return sealedLength(length + (part === 0 ? SIZE_BYTES : 0))
}

export async function writePart(
  { store, storage }: Exchange,
  name: string,
  part: number,
  size: number,
  bytes: Uint8Array,
): Promise<void> {
  const path = `${BLOBS}/${partFile(name, part)}`
  const before = Buffer.alloc(part === 0 ? SIZE_BYTES : 0)
  if (part === 0) before.writeBigUInt64BE(BigInt(size))
  const content = Buffer.concat([before, bytes])
  await storage.write(path, sealFile(fleetOf(store), 'blob', path, content))
}

// It isn't there yet, or not whole.
export class BlobMissing extends Error {}
// Something else lies in its place, so it seems.
export class BlobUnreadable extends BlobMissing {}

// `from`: where the parts begin that are still wanted.
export async function* readParts(exchange: Exchange, name: string, from = 0) {
  const first = await readPart(exchange, name, 0)
  if (first.length < SIZE_BYTES) throw new BlobUnreadable()
  const size = Number(first.readBigUInt64BE())
  if (from === 0) yield first.subarray(SIZE_BYTES)
  for (let part = Math.max(1, from / PART_BYTES); part < partCount(size); part++) {
    yield await readPart(exchange, name, part)
  }
}

async function readPart({ store, storage }: Exchange, name: string, part: number): Promise<Buffer> {
  const path = `${BLOBS}/${partFile(name, part)}`
  const file = await storage.read(path)
  const opened = file && openFile(fleetOf(store), 'blob', path, file)
  if (opened?.kind === 'broken') throw new BlobUnreadable()
  if (opened?.kind !== 'whole') throw new BlobMissing()
  return opened.content
}
