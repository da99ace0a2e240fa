import { createHash } from 'node:crypto'
import type { BlobFiles } from '../../backend/blobs/blob-files'
import { BlobArrivals } from '../../backend/sync/blobs/arrivals'
import { lookAfterBlobs } from '../../backend/sync/blobs/look'
import { BlobUploads } from '../../backend/sync/blobs/uploads'
import type { Exchange } from '../../backend/sync/fleet'

// By their hashes. Images and copies of a device share the contents, which never change.
export type Attachments = Map<string, Uint8Array>

export const FILM = 100

// By chance most are small, some hold nothing, some go up in two parts.
export function makeAttachment(name: string, kind: number): Uint8Array {
  if (kind === 0) return new Uint8Array()
  const sizes: Record<number, number> = { 1: 5_000_000, [FILM]: 13_000_000 }
  return Buffer.alloc(sizes[kind] ?? 100, name)
}

export function hashOf(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

// What the program does after each exchange, as far as it comes before the next one. Answers whether
// there was anything to do.
export async function exchangeAttachments(
  exchange: Exchange,
  attachments: Attachments,
  rounds: number,
): Promise<void> {
  const { emit, now, store } = exchange
  const blobs = inMemory(attachments)
  const looked = store.get<{ at: number }>('SELECT blobs_looked_at AS at FROM sync_storage')
  if (Math.abs(now() - (looked?.at ?? 0)) >= 24 * 60 * 60 * 1000) await lookAfterBlobs(exchange)
  const uploads = new BlobUploads(exchange, blobs, () => {})
  const arrivals = new BlobArrivals(exchange, { blobs, emit, store })
  for (let round = 0; round < rounds; round++) {
    for (const lanes of [uploads, arrivals]) {
      lanes.start()
      await lanes.close()
      if (lanes.failure) throw lanes.failure
    }
  }
}

function inMemory(attachments: Attachments): BlobFiles {
  const blobs: Pick<BlobFiles, 'add' | 'remove'> & {
    open(hash: string): Promise<unknown>
  } = {
    async add(content, enter) {
      const parts: Uint8Array[] = []
      for await (const part of content) parts.push(part as Uint8Array)
      const whole = Buffer.concat(parts)
      const hash = hashOf(whole)
      enter(hash)
      attachments.set(hash, whole)
      return hash
    },
    remove: hash => attachments.delete(hash),
    open: async hash => {
      const content = attachments.get(hash)
      if (!content) return null
      const read = async (from: number, to: number) => Buffer.from(content.subarray(from, to))
      return { size: content.length, read, close: async () => {} }
    },
  }
  // No more than this is asked for.
  return blobs as unknown as BlobFiles
}
