import { isDeepStrictEqual } from 'node:util'
import type { Store } from '../store/store'
import { settleConflicts } from './conflicts'
import type { Exchange } from './fleet'
import { compareIdentity, finishNewIdentity, takeNewIdentity } from './identity'
import { removeDeadKeys } from './joining/key-files'
import { gatherHeads } from './log/gather'
import type { HeadName, ReadHead } from './log/head'
import { lookAfterLog } from './log/look'
import { readManifest } from './log/manifest'
import { mergeDue, readLog } from './log/read-logs'
import { unreadableFiles } from './log/unreadable'
import { writeLog } from './log/write-log'
import { hasReadAll, noteNotices } from './notices'
import { forgetOldLists } from './records/earlier-lists'
import { forgetOldTexts } from './records/earlier-texts'
import { bringOwnLists } from './records/joined-lists'
import { settleHistories, shareLockKey } from './records/locked-pages'
import { replaceLostProjects } from './records/lost-projects'
import { localOf } from './records/news'
import { bringBackColumns, columnsBySpace } from './records/removed-columns'
import { settlePlaces } from './records/show'
import { stampChanges, stampUnrecorded } from './records/stamp-changes'
import { markRecords } from './records/state'
import { endBroughtBack, endRestored, isBroughtBack } from './restored'
import { fleetIdOf, knowledgeOf } from './roster/knowledge'
import { devicesOf } from './roster/members'
import { isShutOut } from './roster/shut-out'
import { ownNode } from './self'
import type { SyncStorage } from './storages/storage'

const MINUTE_MS = 60 * 1000
const DAY_MS = 24 * 60 * MINUTE_MS

// Why nothing is exchanged until the user does something (P4).
export type Stop =
  'no folder' | 'no storage' | 'another fleet' | 'newer program' | 'emptied' | 'revoked'

// Reads what the others wrote, then writes what is marked here. null: done.
export async function runCycle(exchange: Exchange): Promise<Stop | null> {
  const { store, storage, now } = exchange
  const local = localOf(exchange)
  await finishNewIdentity(store)
  // R5. What is older than sync itself.
  const isFirst = lookedAt(store) === 0
  const isOlder = isFirst && (await stampUnrecorded(local))
  // Also when the storage can't be reached: an edit counts from when it was made.
  const isChanged = await stampChanges(local)
  await settlePlaces(local, isChanged || isOlder)
  if (isChanged) settleConflicts(local)
  shareLockKey(local, exchange.protection)
  const stop = await manifestStop(storage, fleetIdOf(store))
  if (stop) return stop

  const heads = await gatherHeads(exchange)
  if (isShutOut(store)) return 'revoked'
  const node = ownNode(store)
  const own = heads.get(node) ?? { kind: 'missing' }
  if (own.kind === 'newer') return 'newer program'
  if (own.kind === 'missing' && hasWritten(store)) return 'emptied'

  const devices = devicesOf(exchange)
  const members = devices.flatMap(({ node, isRevoked }) => (isRevoked ? [] : [node]))
  const told = members.flatMap((member): HeadName[] => {
    const found = heads.get(member)
    const head = found?.kind === 'whole' ? found.head.read[node] : undefined
    return head ? [head] : []
  })
  const likeness = compareIdentity(store, own.kind === 'whole' ? own.head : null, told)
  const isBack = isBroughtBack(store)
  if (likeness.kind === 'another') {
    await takeNewIdentity(exchange, likeness.since, isBack ? [node] : [])
  }
  if (isBack) endBroughtBack(store)
  const columns = columnsBySpace(store)
  for (const member of members) {
    if (member === ownNode(store)) continue
    const found = heads.get(member) ?? { kind: 'missing' }
    if (await readLog(exchange, member, found)) {
      await settlePlaces(local, true)
      settleConflicts(local)
    }
    local.news.tell(exchange.emit)
  }
  if (mergeDue(exchange, local)) {
    await settlePlaces(local, true)
    settleConflicts(local)
  }
  settleHistories(local)
  local.news.tell(exchange.emit)
  if (isFirst) exchange.settleIn()
  noteNotices(exchange, heads, members)
  // J6. What a new device had on its board is older than the others' columns.
  const isBoardNew = !isFirst && !isDeepStrictEqual(columnsBySpace(store), columns)
  if (isBoardNew && hasReadAll(exchange)) {
    // The columns of a place that came back meanwhile aren't shown yet: they would be written over.
    await settlePlaces(local, false)
    bringBackColumns(local, columns)
    local.news.tell(exchange.emit)
  }
  if (hasReadAll(exchange)) {
    endRestored(store)
    bringOwnLists(local)
    local.news.tell(exchange.emit)
  }
  store.write(() => leaveBehind(store, [ownNode(store), ...members]))
  const isSetBack = likeness.kind === 'set back'
  if (isSetBack) missBlobs(store)
  exchange.onRead()
  // Also after a clock was set back.
  if (isSetBack || Math.abs(now() - lookedAt(store)) >= DAY_MS) {
    // Nothing should have got past the notes.
    if (!isFirst) await stampUnrecorded(local)
    await lookAfterLog(exchange)
    await removeDeadKeys(exchange)
    forgetOldTexts(store, now())
    forgetOldLists(store, now())
    if (hasReadAll(exchange)) {
      replaceLostProjects(local)
      await settlePlaces(local, true)
    }
  }
  await writeLog(exchange, isSetBack || hasNews(exchange, own) || hasToTell(exchange))
  return null
}

// W4, D5. Nobody reads the log of a device that is out, or was one of a former fleet, and its clock says
// nothing.
function leaveBehind(store: Store, members: readonly string[]): void {
  const isGone = (node: string) => !members.includes(node)
  for (const node of homesIn(store).filter(isGone)) markRecords(store, 'home = ?', node)
  store.run(
    `UPDATE sync_read_heads SET time = NULL
     WHERE time IS NOT NULL AND node NOT IN (SELECT value FROM json_each(?))`,
    JSON.stringify(members),
  )
}

// By the index from one to the next: a cycle comes every minute, and records are many.
function homesIn(store: Store): string[] {
  const rows = store.all<{ home: string }>(
    `WITH RECURSIVE homes (home) AS (
       SELECT min(home) FROM sync_records
       UNION ALL
       SELECT (SELECT min(home) FROM sync_records WHERE home > homes.home) FROM homes
       WHERE homes.home IS NOT NULL
     )
     SELECT home FROM homes WHERE home IS NOT NULL`,
  )
  return rows.map(({ home }) => home)
}

// The user sets sync up again in a storage that was emptied or exchanged: everything goes up.
export function beginAgain(store: Store): void {
  store.write(() => {
    store.run('UPDATE sync_own_heads SET is_confirmed = 0')
    store.run('DELETE FROM sync_own_segments')
    // Their names stay: by them an old image of another device learns that it is one (N1).
    store.run(
      'UPDATE sync_read_heads SET is_whole = 0, is_told = 0, late_since = NULL, old_since = NULL',
    )
    store.run('DELETE FROM sync_read_segments')
    // What is at home here stays it: others may rely on that (W2).
    store.run('UPDATE sync_records SET segment = NULL')
    missBlobs(store)
    markRecords(store, 'TRUE')
  })
}

// Attachments can be missing there too, also the parts of those that were on their way.
function missBlobs(store: Store): void {
  store.run('UPDATE sync_storage SET blobs_looked_at = 0')
  store.run('UPDATE sync_blobs SET parts_left = NULL')
}

export async function manifestStop(storage: SyncStorage, fleetId: string): Promise<Stop | null> {
  const manifest = await readManifest(storage)
  if (manifest.kind === 'newer') return 'newer program'
  if (manifest.kind === 'missing' && (await storage.isThere?.()) === false) return 'no folder'
  if (manifest.kind !== 'whole') return 'no storage'
  return manifest.fleet === fleetId ? null : 'another fleet'
}

function hasWritten(store: Store): boolean {
  return store.get('SELECT 1 FROM sync_own_heads WHERE is_confirmed = 1') !== undefined
}

function lookedAt(store: Store): number {
  return store.get<{ looked_at: number }>('SELECT looked_at FROM sync_self')?.looked_at ?? 0
}

// Every head carries all statements and keys, so that the loss of one loses none.
function hasNews(exchange: Exchange, own: ReadHead | { kind: 'missing' }): boolean {
  if (own.kind !== 'whole') return true
  if (!isDeepStrictEqual(own.head.unreadable ?? [], unreadableFiles(exchange))) return true
  const told = new Set([
    ...own.head.statements.map(({ text }) => text),
    ...own.head.keys.map(({ key }) => key),
  ])
  const { statements, keys } = knowledgeOf(exchange.store)
  return statements.some(({ text }) => !told.has(text)) || keys.some(({ key }) => !told.has(key))
}

// P2. Another device's head is older than the one read last: ours tells it which that was.
function hasToTell({ store, now }: Exchange): boolean {
  const sql = 'SELECT 1 FROM sync_read_heads WHERE old_since <= ? AND is_told = 0 LIMIT 1'
  return store.get(sql, now() - 10 * MINUTE_MS) !== undefined
}
