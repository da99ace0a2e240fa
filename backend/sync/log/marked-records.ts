import { inTurns } from '../../store/in-turns'
import type { Store } from '../../store/store'
import { wantsBlobs } from '../blobs/named'
import { kindOf } from '../records/kinds'
import { sealedForOthers } from '../records/locked-pages'
import type { Local } from '../records/news'
import { recordState, WHOLE_RECORDS, WHOLE_STATE } from '../records/state'
import { ownNode } from '../self'
import { recordLine } from './packed'
import { isUnwritten } from './unwritten'

const MAX_SEGMENT_BYTES = 4 * 1024 * 1024
// Less than a millisecond of work.
const BYTES_AT_ONCE = 64 * 1024

export interface MarkedSegment {
  // Its memory is used again for the next one.
  content: Buffer
  records: { id: string; mark: number; length: number }[]
}

interface MarkedRow {
  id: string
  mark: number
  home: string | null
  // Where its old state lies.
  segment: string | null
  is_changed: number
  title: string | null
  locked: number | null
  // As it stands in a segment.
  line: Buffer
}

// What is marked up to the mark `last` but for `resting`, in as many segments as it takes. `onWaiting` is
// told where the old state lies of what can't go up yet.
export async function* markedSegments(
  local: Local,
  last: number,
  resting: readonly string[],
  onWaiting: (segment: string) => void,
): AsyncGenerator<MarkedSegment> {
  const { store } = local
  const own = ownNode(store)
  let memory = Buffer.allocUnsafeSlow(MAX_SEGMENT_BYTES)
  let after = 0
  for (let isMore = true; isMore; ) {
    const records: MarkedSegment['records'] = []
    let length = 0
    await inTurns(store, () => {
      const rows = markedRows(store, after, last, resting)
      isMore = rows.length > 0
      for (const row of rows) {
        const { home, id, mark, segment } = row
        const line = lineOf(local, row)
        if (line) {
          if (records.length > 0 && length + line.length > MAX_SEGMENT_BYTES) return false
          if (line.length > memory.length) memory = Buffer.allocUnsafeSlow(line.length)
          length += line.copy(memory, length)
          records.push({ id, mark, length: line.length })
          // Others may rely on it as soon as the head is out, also if this device is killed then (W2).
          if (home !== own) store.run('UPDATE sync_records SET home = ? WHERE id = ?', own, id)
        } else if (segment !== null) onWaiting(segment)
        after = mark
      }
      return isMore
    })
    if (records.length > 0) yield { content: memory.subarray(0, length), records }
  }
}

const MARKED_ROWS = `SELECT sync_records.id, mark, home, segment, title, locked,
    EXISTS (SELECT 1 FROM sync_changes WHERE record = sync_records.id) AS is_changed,
    CAST('[' || json_quote(sync_records.id) || ',' || ${WHOLE_STATE} || ']' || char(10) AS BLOB)
      AS line
  FROM ${WHOLE_RECORDS} WHERE mark > ? AND mark <= ?
    AND sync_records.id NOT IN (SELECT value FROM json_each(?)) ORDER BY mark`

// The next ones, but not several long ones.
function markedRows(
  store: Store,
  after: number,
  last: number,
  resting: readonly string[],
): MarkedRow[] {
  const rows: MarkedRow[] = []
  let length = 0
  const marked = store.sql(MARKED_ROWS).iterate(after, last, JSON.stringify(resting))
  for (const row of marked as Iterable<MarkedRow>) {
    rows.push(row)
    length += row.line.length
    if (length > BYTES_AT_ONCE) break
  }
  return rows
}

// null: it goes up another time. It changed a moment ago, is a file whose content hasn't gone up yet,
// or a page that nobody has written in.
function lineOf(local: Local, { id, is_changed, line, locked, title }: MarkedRow): Buffer | null {
  const { protection, store } = local
  if (is_changed) return null
  if (isUnwritten(store, id, title)) return null
  // Nearly all pages end here: what names an attachment does so by an address.
  if (kindOf(id) === 'item' && !locked && !line.includes('://')) return line
  const state = recordState(store, id)
  if (!state) return null
  // Words don't wait for the pictures between them.
  if (wantsBlobs(store, state) && kindOf(id) === 'file') return null
  const sealed = sealedForOthers(store, protection, id, state)
  return sealed === state ? line : Buffer.from(recordLine(id, sealed))
}
