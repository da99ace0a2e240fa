import type { Exchange } from '../fleet'
import { ownNode } from '../self'
import { logFolder } from './head'
import { markSegment } from './write-log'

const WEEK_MS = 7 * 24 * 60 * 60 * 1000

// Of a segment, or of what a kill or a cloud program has made of one. In a folder anybody may have led
// the log to other files.
const SEGMENT_NAME = /^[0-9a-z]{16}(?![0-9a-z])/

interface OwnSegment {
  name: string
  length: number
  unnamed_since: number | null
  // Another device can't read it (F5).
  is_spoiled: number
}

// W4, F4: the one look at everything. What was lost in the storage goes up again, and what no
// head has named for a week is removed.
export async function lookAfterLog({ store, storage, now }: Exchange): Promise<void> {
  const node = ownNode(store)
  const all = await storage.list(logFolder(node))
  const files = all.filter(({ name }) => SEGMENT_NAME.test(name))
  const lengths = new Map(files.map(({ name, length }) => [name, length]))
  const removable = store.write(() => {
    const segments = store.all<OwnSegment>(
      'SELECT name, length, unnamed_since, is_spoiled FROM sync_own_segments',
    )
    for (const { name, length, is_spoiled } of segments) {
      if (is_spoiled || lengths.get(name) !== length) markSegment(store, node, name)
    }
    const known = new Set(segments.map(({ name }) => name))
    for (const { name, length } of files) {
      if (!known.has(name)) noteUnnamed(name, length)
    }
    store.run('UPDATE sync_self SET looked_at = ?', now())
    return segments.filter(
      ({ name, unnamed_since }) =>
        SEGMENT_NAME.test(name) && (unnamed_since ?? now()) <= now() - WEEK_MS,
    )
  })
  for (const { name } of removable) {
    await storage.remove(`${logFolder(node)}/${name}`)
    store.run('DELETE FROM sync_own_segments WHERE name = ?', name)
  }

  // Left by a device that was killed before it wrote its head.
  function noteUnnamed(name: string, length: number): void {
    store.run(
      `INSERT INTO sync_own_segments (name, length, hash, content_length, unnamed_since)
       VALUES (?, ?, '', 0, ?)`,
      name,
      length,
      now(),
    )
  }
}
