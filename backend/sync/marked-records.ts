import type { Store } from '../store/store'
import { waitsForBlobs } from './blobs/named'
import { inTurns } from './in-turns'
import { recordLine } from './packed'
import { sealedForOthers } from './records/locked-pages'
import type { Local } from './records/news'
import { stampRecord } from './records/stamp-changes'
import { recordState } from './records/state'
import { ownNode } from './self'
import { isUnwritten } from './unwritten'

const MAX_SEGMENT_BYTES = 4 * 1024 * 1024
const ROWS_AT_ONCE = 100

export interface MarkedSegment {
  // Its memory is used again for the next one.
  content: Buffer
  records: { id: string; mark: number; length: number }[]
}

interface MarkedRow {
  id: string
  mark: number
  // Where its old state lies.
  segment: string | null
}

// What is marked up to the mark `last`, in as many segments as it takes. `onWaiting` is told where
// the old state lies of what can't go up yet.
export async function* markedSegments(
  local: Local,
  last: number,
  onWaiting: (segment: string) => void,
): AsyncGenerator<MarkedSegment> {
  const { store } = local
  const own = ownNode(store)
  const rows = markedRows(store, last)
  let next = rows.next()
  let memory = Buffer.allocUnsafeSlow(MAX_SEGMENT_BYTES)
  while (!next.done) {
    const records: MarkedSegment['records'] = []
    let length = 0
    await inTurns(store, () => {
      if (next.done) return false
      const { id, mark, segment } = next.value
      const line = lineOf(local, id)
      if (line !== null) {
        const bytes = Buffer.byteLength(line)
        if (records.length > 0 && length + bytes > MAX_SEGMENT_BYTES) return false
        if (bytes > memory.length) memory = Buffer.allocUnsafeSlow(bytes)
        length += memory.write(line, length)
        records.push({ id, mark, length: bytes })
        // Others may rely on it as soon as the head is out, also if this device is killed then (W2).
        store.run('UPDATE sync_records SET home = ? WHERE id = ? AND home IS NOT ?', own, id, own)
      } else if (segment !== null) onWaiting(segment)
      next = rows.next()
      return true
    })
    if (records.length > 0) yield { content: memory.subarray(0, length), records }
  }
}

function* markedRows(store: Store, last: number): Generator<MarkedRow> {
  for (let after = 0; ; ) {
    const rows = store.all<MarkedRow>(
      `SELECT id, mark, segment FROM sync_records
       WHERE mark > ? AND mark <= ? ORDER BY mark LIMIT ${ROWS_AT_ONCE}`,
      after,
      last,
    )
    yield* rows
    const newest = rows.at(-1)
    if (!newest) return
    after = newest.mark
  }
}

// null: it goes up another time. It changed a moment ago and has a newer mark now, has to wait for
// an attachment that it names, or is a page that nobody has written in.
function lineOf(local: Local, id: string): string | null {
  const { store } = local
  if (store.get('SELECT 1 FROM sync_changes WHERE record = ?', id)) {
    stampRecord(local, id)
    return null
  }
  const state = recordState(store, id)
  if (state && waitsForBlobs(store, state)) return null
  const title = state?.live?.fields.title?.value as { title?: unknown } | undefined
  if (isUnwritten(store, id, title?.title)) return null
  return state && recordLine(id, sealedForOthers(store, local.protection, id, state))
}
