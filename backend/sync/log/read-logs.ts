/*
 * Brings the local records up to the head that was found for a device. It checks that the head
 * continues from the last one read, fetches the segments not read yet and merges their lines one
 * record at a time. Each segment is ticked off by itself, so a run that was cut off needn't repeat
 * the finished ones, while the head is settled at the end in one transaction. Records that were
 * put off earlier go through the same merging, by way of `mergeDue`.
 */
import { inTurns } from '../../store/in-turns'
import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'
import type { RecordState } from '../merge'
import { mergeRecord } from '../records/merge-record'
import { type Local, localOf } from '../records/news'
import { dueRecords, forgetPutOff } from '../records/put-off'
import { lookAgainAtUnsettled } from '../records/state'
import { fleetOf } from '../roster/knowledge'
import { HEADS_BEFORE, type Head, logFolder, type ReadHead } from './head'
import { readRecordLine, unpackState } from './packed'
import { hashOf, openLongFile } from './sealed-files'
import { writeAnew } from './unreadable'

// Takes in what the others wrote (docs/sync.md: Reading).

const LONG_BYTES = 256 * 1024

/**
 * The last head taken in from a device. While `is_whole` is 0, the same head is gone through again
 * for the segments that are still lacking.
 */
interface Position {
  number: number
  name: string
  is_whole: number
}

// Answers whether it had anything new.
export async function readLog(
  exchange: Exchange,
  node: string,
  found: ReadHead | { kind: 'missing' },
): Promise<boolean> {
  const { store } = exchange
  const position = positionOf(store, node)
  if (found.kind !== 'whole') {
    // A member that hasn't written yet has no head.
    if (found.kind !== 'missing' || position) noteSince(exchange, node, 'late_since')
    return false
  }
  const { head } = found
  if (position && head.name !== position.name && !follows(head, position)) {
    noteSince(exchange, node, 'old_since')
    return false
  }
  // The same head, fully read: the device is neither late nor old, so both notes go.
  if (position?.is_whole && head.name === position.name) {
    store.run('UPDATE sync_read_heads SET late_since = NULL, old_since = NULL WHERE node = ?', node)
    return false
  }

  let isWhole = true
  const spoiled: string[] = []
  // A segment that fails doesn't stop the ones after it. It isn't noted as read, so the next run
  // tries it again.
  for (const segment of head.segments) {
    if (isRead(store, node, segment.name)) continue
    const result = await readSegment(exchange, node, segment)
    if (result === 'read') noteRead(store, node, segment.name)
    else isWhole = false
    if (result === 'spoiled') spoiled.push(segment.name)
  }
  store.write(() => {
    if (!isWhole) noteSince(exchange, node, 'late_since')
    settleRead(store, node, head, isWhole, spoiled)
    writeAnew(exchange, head.unreadable ?? [])
    lookAgainAtUnsettled(store)
  })
  return true
}

// P2. Otherwise the storage shows an old state, or two programs write as one device.
function follows(head: Head, position: Position): boolean {
  // With position 20, a head numbered 121 passes by its number alone, as its list needn't reach
  // back that far. One numbered 120 has to name the old head.
  return (
    head.number > position.number + HEADS_BEFORE ||
    head.before.some(({ name }) => name === position.name)
  )
}

// Late: it isn't there yet, or not whole. Spoiled: something else lies in its place.
async function readSegment(
  exchange: Exchange,
  node: string,
  { name, length, hash }: Head['segments'][number],
): Promise<'read' | 'late' | 'spoiled'> {
  const { store, storage } = exchange
  const path = `${logFolder(node)}/${name}`
  const file = await storage.read(path, length)
  // A missing file ends here too, since its length is undefined.
  if (file?.length !== length) return 'late'
  if ((await hashOf(file)) !== hash) return 'spoiled'
  const opened = await openLongFile(fleetOf(store), 'segment', path, file)
  // A file in a newer form counts as late, not as spoiled: the segment keeps its chance to be read
  // another time.
  if (opened.kind !== 'whole') return opened.kind === 'broken' ? 'spoiled' : 'late'

  const local = localOf(exchange)
  const lines = linesOf(opened.content)
  let isWhole = true
  let next: SentRecord | null = null
  // Reading a line and merging it are two steps, with `next` carrying the record from one to the
  // other. An unreadable line leaves `next` null, so the following step goes straight on to the
  // next line.
  await inTurns(store, () => {
    if (next) {
      // `merges` stands first: behind a false `isWhole` it would be skipped, and one bad line
      // would keep out all the good ones after it.
      isWhole = merges(exchange, local, next, node) && isWhole
      next = null
      return true
    }
    const line = lines.next()
    if (line.done) return false
    next = readLine(line.value.toString())
    isWhole &&= next !== null
    // Nobody waits for both, to read and to merge a very long one.
    return line.value.length < LONG_BYTES || 'pause'
  })
  // `noteRead` makes it lasting.
  await store.takeInLog()
  local.news.tell(exchange.emit)
  exchange.onReceived()
  // One record that failed makes the whole segment late. Next time all its lines are merged again,
  // also those that went well.
  return isWhole ? 'read' : 'late'
}

/**
 * The lines share the memory of `content`. "a\nb\n" gives "a" and "b" with no empty line at the
 * end, and a last line without a line break is given as well.
 */
function* linesOf(content: Buffer): Generator<Buffer> {
  for (let start = 0; start < content.length; ) {
    const found = content.indexOf('\n', start)
    const end = found < 0 ? content.length : found
    yield content.subarray(start, end)
    start = end + 1
  }
}

// T8. Answers whether there was anything.
export function mergeDue(exchange: Exchange, local: Local): boolean {
  // The answer counts what was due, also if merging it failed. A record that failed isn't
  // forgotten and stays put off.
  const due = dueRecords(local)
  exchange.store.write(() => {
    for (const { node, record, state, stamp } of due) {
      const sent = { id: record, state: unpackState(state) }
      if (merges(exchange, local, sent, node, true)) forgetPutOff(local, record, stamp)
    }
  })
  return due.length > 0
}

// One record that can't be taken in holds up no other.
function merges(
  { log, store }: Exchange,
  local: Local,
  { id, state }: SentRecord,
  node: string,
  isWaitedFor = false,
): boolean {
  // The savepoint lets a failed record take back its own writes alone, while the records merged
  // before it in the same transaction stay.
  store.run('SAVEPOINT merged_record')
  try {
    mergeRecord(local, id, state, node, { isWaitedFor })
  } catch (error) {
    // A full disk has ended the whole transaction.
    if (!store.isWriting) throw error
    store.run('ROLLBACK TO merged_record')
    // ROLLBACK TO undoes the writes but leaves the savepoint open, so it has to be released as
    // well.
    store.run('RELEASE merged_record')
    log.error('sync', error)
    return false
  }
  store.run('RELEASE merged_record')
  return true
}

interface SentRecord {
  id: string
  state: RecordState
}

// null: another program than this one wrote it. Its segment waits, like one that is late.
function readLine(line: string): SentRecord | null {
  try {
    return readRecordLine(line)
  } catch {
    return null
  }
}

function positionOf(store: Store, node: string): Position | null {
  // `noteSince` can create a row for a device of which no head was ever read. The condition on
  // `number` keeps such a row from passing as a position.
  const sql = 'SELECT number, name, is_whole FROM sync_read_heads WHERE node = ? AND number > 0'
  return store.get<Position>(sql, node) ?? null
}

function isRead(store: Store, node: string, name: string): boolean {
  const sql = 'SELECT 1 FROM sync_read_segments WHERE node = ? AND name = ?'
  return store.get(sql, node, name) !== undefined
}

function noteRead(store: Store, node: string, name: string): void {
  store.run('INSERT OR IGNORE INTO sync_read_segments (node, name) VALUES (?, ?)', node, name)
}

function noteSince(
  { store, now }: Exchange,
  node: string,
  column: 'late_since' | 'old_since',
): void {
  // The earliest time stays: a note from 100 is still 100 when this runs at 500. The `coalesce` is
  // needed because SQLite's `min` gives NULL as soon as one argument is NULL.
  store.run(
    `INSERT INTO sync_read_heads (node, ${column}) VALUES (?, ?)
     ON CONFLICT (node) DO UPDATE SET
       ${column} = min(coalesce(${column}, excluded.${column}), excluded.${column})`,
    node,
    now(),
  )
}

function settleRead(
  store: Store,
  node: string,
  head: Head,
  isWhole: boolean,
  spoiled: string[],
): void {
  // The right-hand sides see the row as it was, so `is_told` survives only if the head's name
  // hasn't changed. `late_since` stays until everything is read, so that it keeps counting from
  // the first failure.
  store.run(
    `INSERT INTO sync_read_heads (node, number, name, time, is_whole, spoiled)
     VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT (node) DO UPDATE SET
       is_told = is_told AND name = excluded.name, number = excluded.number, name = excluded.name,
       time = excluded.time,
       is_whole = excluded.is_whole, spoiled = excluded.spoiled, old_since = NULL,
       late_since = CASE WHEN excluded.is_whole THEN NULL ELSE late_since END`,
    node,
    head.number,
    head.name,
    head.time,
    isWhole ? 1 : 0,
    JSON.stringify(spoiled),
  )
  store.run('UPDATE sync_self SET alone_since = NULL WHERE alone_since IS NOT NULL')
  // Only segments that the head still names need a note. If it names none, all notes for the
  // device go.
  store.run(
    `DELETE FROM sync_read_segments
     WHERE node = ? AND name NOT IN (SELECT value FROM json_each(?))`,
    node,
    JSON.stringify(head.segments.map(({ name }) => name)),
  )
}
