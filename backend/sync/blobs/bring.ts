import type { BlobContent } from '../../blobs/blob-content'
import type { BlobFiles } from '../../blobs/blob-files'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import { BlobUnreadable, blobNamer, PART_BYTES, readParts } from './parts'

type Blobs = BlobFiles

// Brings one attachment. When that is cut off, what has come so far is kept as a content of its own,
// that nothing names: the next try goes on from there, or it goes after a week like all of these.
export async function bringBlob(exchange: Exchange, blobs: Blobs, hash: string): Promise<void> {
  const { store } = exchange
  const begun = await openBeginning(store, blobs, hash)
  let size = 0
  let cutOff: unknown = null
  let isBegunUsed = false

  async function* content() {
    const parts = readParts(exchange, blobNamer(store)(hash), begun?.content.size)
    // As long as nothing new comes, nothing is copied.
    let next = await parts.next()
    if (begun) {
      isBegunUsed = true
      for (; size < begun.content.size; size += PART_BYTES) {
        yield await begun.content.read(size, size + PART_BYTES)
      }
    }
    while (!next.done) {
      yield next.value
      size += next.value.length
      try {
        next = await parts.next()
      } catch (error) {
        cutOff = error
        return
      }
    }
  }

  try {
    await blobs.add(content(), found => {
      if (cutOff) keepBeginning(exchange, hash, found)
      else if (found !== hash) throw new BlobUnreadable()
      else enter(store, hash, size)
    })
  } catch (error) {
    // Should the beginning be damaged, the next try does without it.
    if (isBegunUsed) forgetBeginning(store, hash)
    throw error
  } finally {
    await begun?.content.close()
    if (begun) removeUsed(store, blobs, begun)
  }
  if (cutOff) throw cutOff
}

function enter(store: Store, hash: string, size: number): void {
  store.write(() => {
    store.run('INSERT OR REPLACE INTO blobs (hash) VALUES (?)', hash)
    store.run("REPLACE INTO sync_blobs (hash, state, size) VALUES (?, 'stored', ?)", hash, size)
    store.run('DELETE FROM sync_unreadable_blobs WHERE hash = ?', hash)
    forgetBeginning(store, hash)
  })
}

function forgetBeginning(store: Store, hash: string): void {
  store.run('DELETE FROM sync_begun_blobs WHERE hash = ?', hash)
}

interface Beginning {
  // The hash of the part that was brought so far.
  start: string
  kept_at: string
}

async function openBeginning(
  store: Store,
  blobs: Blobs,
  hash: string,
): Promise<(Beginning & { content: BlobContent }) | null> {
  const sql = 'SELECT start, kept_at FROM sync_begun_blobs WHERE hash = ?'
  const beginning = store.get<Beginning>(sql, hash)
  const content = beginning && (await blobs.open(beginning.start).catch(() => null))
  return content ? { ...beginning, content } : null
}

function keepBeginning({ store, now }: Exchange, hash: string, start: string): void {
  const time = new Date(now()).toISOString()
  store.write(() => {
    store.run('INSERT OR IGNORE INTO blobs (hash, unnamed_since) VALUES (?, ?)', start, time)
    const sql = 'REPLACE INTO sync_begun_blobs (hash, start, kept_at) VALUES (?, ?, ?)'
    store.run(sql, hash, start, time)
  })
}

// If somebody attached the same content meanwhile, it has another time, or none.
function removeUsed(store: Store, blobs: Blobs, { start, kept_at }: Beginning): void {
  const sql = `DELETE FROM blobs WHERE hash = ? AND unnamed_since = ?
    AND hash NOT IN (SELECT start FROM sync_begun_blobs)`
  try {
    store.write(() => {
      if (store.run(sql, start, kept_at) > 0) blobs.remove(start)
    })
  } catch {
    // Another program holds the file: it goes after its week.
  }
}
