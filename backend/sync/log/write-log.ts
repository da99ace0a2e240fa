/*
 * Puts marked records into sealed segments, uploads these, and then writes a head that names them
 * beside the older segments still in use. The head is read back, and only if it is the same are
 * the segments noted in the store and the marks cleared. Whatever stops the work before that
 * leaves the marks, so the records are taken up again later. Long records rest for a while after
 * they went up.
 */
import { inTurns } from '../../store/in-turns'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import { localOf } from '../records/news'
import { markRecords } from '../records/state'
import { fleetOf, knowledgeOf } from '../roster/knowledge'
import { lastMark, lastStamp, ownNode, ownSelf } from '../self'
import type { Stamp } from '../stamps'
import { HEADS_BEFORE, type Head, type HeadName, headPath, logFolder, sealHead } from './head'
import { type MarkedSegment, markedSegments } from './marked-records'
import { hashOf, sealLongFile } from './sealed-files'
import { unreadableFiles } from './unreadable'
import { countUnwritten } from './unwritten'

// Brings up what is marked (docs/sync.md: Writing).

const SMALL_SEGMENT_BYTES = 1024 * 1024
/**
 * With 51 small segments all the small ones are marked, so that their records go up together in
 * fewer.
 */
const MAX_SMALL_SEGMENTS = 50

// W7. Of a longer record, as a drawing with its pictures, no more goes up than so much.
const LONG_BYTES = 1024 * 1024
/**
 * At this rate a record of 5 MiB rests for 51.2 seconds.
 */
const LONG_BYTES_A_SECOND = 100 * 1024

interface Segment {
  name: string
  length: number
  hash: string
}

/**
 * `contentLength` counts the bytes before sealing, as the records' own lengths do, so
 * `markSparseSegments` can compare them. `length` is that of the sealed file.
 */
interface WrittenSegment extends Segment {
  contentLength: number
  records: MarkedSegment['records']
}

// `evenIfNothing`: the head is written anew although nothing is marked.
export async function writeLog(exchange: Exchange, evenIfNothing: boolean): Promise<void> {
  const { store, storage, randomId } = exchange
  if (!evenIfNothing && !hasMarks(store)) return
  const node = ownNode(store)
  const resting = [...exchange.resting].flatMap(([id, until]) =>
    until > performance.now() ? [id] : [],
  )
  // Sparse segments are marked first: `segmentsInUse` passes over marked records, so a segment
  // that is being replaced doesn't count as used on their account.
  const { last, stamp, used } = store.write(() => {
    markSparseSegments(store, node)
    return {
      last: lastMark(store),
      stamp: lastStamp(store),
      used: segmentsInUse(store, node, resting),
    }
  })

  const written: WrittenSegment[] = []
  // A record that can't go up yet still needs its old segment in the head. `used` therefore grows
  // during the loop and is complete only after it.
  const marked = markedSegments(localOf(exchange), last, resting, segment => used.add(segment))
  let writing = Promise.resolve()
  try {
    for await (const { content, records } of marked) {
      const name = randomId(16)
      const path = `${logFolder(node)}/${name}`
      const file = await sealLongFile(fleetOf(store), 'segment', path, content)
      const hash = await hashOf(file)
      written.push({ name, length: file.length, hash, contentLength: content.length, records })
      // While it travels, the next one is put together.
      await writing
      // Only one upload is under way at a time, since the one before was awaited just above.
      writing = storage.write(path, file).then(() => exchange.onSent(records.length))
      // A failed upload still throws at the next `await writing`. This handler only keeps Node
      // from taking it for an unhandled rejection while the next segment is being sealed.
      writing.catch(() => {})
    }
  } finally {
    // The last upload has to be done before a head names its segment. If it failed, this throws
    // and no head is written.
    await writing
  }

  if (written.length === 0 && !evenIfNothing) return
  const head = nextHead(exchange, stamp, [
    ...segmentsNamed(store, used),
    ...written.map(({ name, length, hash }) => ({ name, length, hash })),
  ])
  const file = sealHead(knowledgeOf(store), ownSelf(store), head)
  await storage.write(headPath(node), file)
  // Another program may write as this device: the next cycle finds out.
  const stored = await storage.read(headPath(node))
  // Nothing is settled then: the marks stay, and the new segments aren't noted as this device's
  // own.
  if (!stored || !file.equals(stored)) return
  store.write(() => settleHead(exchange, head, written))
  for (const { id, length } of written.flatMap(({ records }) => records)) {
    if (length < LONG_BYTES) continue
    exchange.resting.set(id, performance.now() + (length / LONG_BYTES_A_SECOND) * 1000)
  }
  // If the program stops between two of these, the records not yet settled keep their marks and go
  // up once more.
  for (const { name, records } of written) await settleRecords(store, name, records)
}

/**
 * Three marked records that are all unwritten pages give 3 > 3, so nothing is written for them
 * alone.
 */
function hasMarks(store: Store): boolean {
  const sql = 'SELECT count(*) AS count FROM sync_records WHERE mark IS NOT NULL'
  return (store.get<{ count: number }>(sql)?.count ?? 0) > countUnwritten(store)
}

// W3. What else lies in a segment that is mostly old goes up again, and the segment can go.
function markSparseSegments(store: Store, node: string): void {
  // The join leaves out segments without any unmarked record. They need no marking, as nothing in
  // them would have to move.
  const segments = store.all<{ name: string; length: number; used: number }>(
    `SELECT name, content_length AS length, total(records.length) AS used
     FROM sync_own_segments
     JOIN sync_records AS records ON home = ? AND segment = name AND mark IS NULL
     WHERE unnamed_since IS NULL GROUP BY name`,
    node,
  )
  const isSmall = ({ length }: { length: number }) => length < SMALL_SEGMENT_BYTES
  const isCrowded = segments.filter(isSmall).length > MAX_SMALL_SEGMENTS
  for (const segment of segments) {
    // With 400 of 1000 bytes in use it is sparse, as 800 < 1000; with 500 it isn't yet.
    const isSparse = segment.used * 2 < segment.length
    if (isSparse || (isCrowded && isSmall(segment))) markSegment(store, node, segment.name)
  }
}

export function markSegment(store: Store, node: string, segment: string): void {
  markRecords(store, 'home = ? AND segment = ? AND mark IS NULL', node, segment)
}

// What rests stands as it last went up.
function segmentsInUse(store: Store, node: string, resting: readonly string[]): Set<string> {
  // The resting ids go in as one JSON array, so the statement stays the same for any number of
  // them. A resting record counts although it is marked.
  const rows = store.all<{ name: string }>(
    `SELECT name FROM sync_own_segments
     WHERE unnamed_since IS NULL AND EXISTS
       (SELECT 1 FROM sync_records WHERE home = ? AND segment = name
          AND (mark IS NULL OR id IN (SELECT value FROM json_each(?))))`,
    ...[node, JSON.stringify(resting)],
  )
  return new Set(rows.map(({ name }) => name))
}

// As they were written: whoever joins reads places before what lies in them.
function segmentsNamed(store: Store, names: Set<string>): Segment[] {
  return store.all<Segment>(
    `SELECT name, length, hash FROM sync_own_segments
     WHERE unnamed_since IS NULL AND name IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
    JSON.stringify([...names]),
  )
}

// Written down before it goes out: a device that is killed in between still knows its own head.
function nextHead(exchange: Exchange, stamp: Stamp, segments: Segment[]): Head {
  const { store, now, randomId } = exchange
  return store.write(() => {
    const before = store.all<HeadName>(
      'SELECT number, name FROM sync_own_heads ORDER BY number DESC',
    )
    const read = store.all<HeadName & { node: string }>(
      'SELECT node, number, name FROM sync_read_heads WHERE number > 0',
    )
    // Numbers begin at 1 and follow the highest one noted, also if that head was never confirmed.
    const number = (before[0]?.number ?? 0) + 1
    const name = randomId(16)
    store.run(
      'INSERT INTO sync_own_heads (number, name, last_stamp) VALUES (?, ?, ?)',
      number,
      name,
      stamp,
    )
    // Some older ones tell an old backup how far it knows what this device wrote.
    store.run(
      `DELETE FROM sync_own_heads WHERE number <= :number - ${HEADS_BEFORE}
         AND NOT (number % 20 = 0 AND number > :number - 1000)
         AND NOT (number % 500 = 0 AND number > :number - 20000)`,
      { number },
    )
    // `before` was read ahead of the insert and the cleaning, so it lacks this head but has the
    // rows just deleted. At number 30000 the older ones kept are the multiples of 20 above 29000
    // and of 500 above 10000.
    return {
      number,
      name,
      time: now(),
      before,
      segments,
      read: Object.fromEntries(read.map(({ node, ...head }) => [node, head])),
      unreadable: unreadableFiles(exchange),
    }
  })
}

/**
 * Runs within the caller's `store.write`, once the stored head has proved to be this one.
 */
function settleHead({ store, now }: Exchange, head: Head, written: WrittenSegment[]): void {
  store.run('UPDATE sync_own_heads SET is_confirmed = 1 WHERE number = ?', head.number)
  for (const { name, length, hash, contentLength } of written) {
    store.run(
      'INSERT INTO sync_own_segments (name, length, hash, content_length) VALUES (?, ?, ?, ?)',
      name,
      length,
      hash,
      contentLength,
    )
  }
  // The name is compared too: if another head of that device was read in the meantime, its row
  // isn't marked as told.
  for (const [other, { name }] of Object.entries(head.read)) {
    store.run('UPDATE sync_read_heads SET is_told = 1 WHERE node = ? AND name = ?', other, name)
  }
  // The new segments are in this list as well, so the update below doesn't touch the rows just
  // inserted. One that was dropped earlier keeps its first `unnamed_since`.
  const named = JSON.stringify(head.segments.map(({ name }) => name))
  store.run(
    `UPDATE sync_own_segments SET unnamed_since = ?
     WHERE unnamed_since IS NULL AND name NOT IN (SELECT value FROM json_each(?))`,
    now(),
    named,
  )
}

// What changed meanwhile has a newer mark, and goes up next time.
async function settleRecords(
  store: Store,
  segment: string,
  records: MarkedSegment['records'],
): Promise<void> {
  // `records` must not be empty, as the first turn takes an entry before it looks at the length.
  let next = 0
  await inTurns(store, () => {
    const { id, mark, length } = records[next++]!
    store.run(
      'UPDATE sync_records SET segment = ?, length = ?, mark = NULL WHERE id = ? AND mark = ?',
      segment,
      length,
      id,
      mark,
    )
    return next < records.length
  })
}
