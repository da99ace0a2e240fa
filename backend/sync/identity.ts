import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Store } from '../store/store'
import type { Exchange } from './fleet'
import { HEADS_BEFORE, type Head, type HeadName } from './log/head'
import { renameNode } from './log/packed'
import { markRecords } from './records/state'
import { knowledgeOf, remember } from './roster/knowledge'
import { withMember } from './roster/members'
import { becomeSelf, newSelf, ownNode } from './self'
import type { Stamp } from './stamps'

// A home folder can be copied, an old image restored: then two programs write as one device, or
// one writes again what it wrote before (docs/sync.md: N).

interface OwnHead extends HeadName {
  last_stamp: Stamp
  is_confirmed: number
}

export type Likeness =
  | { kind: 'same' }
  // The storage holds an older head of this device than the last one.
  | { kind: 'set back' }
  // `since`: the last stamp that both knew.
  | { kind: 'another'; since: Stamp }

// `own`: the head that lies in the storage as this device's. `told`: those that others have read.
export function compareIdentity(store: Store, own: Head | null, told: HeadName[]): Likeness {
  const heads = store.all<OwnHead>('SELECT * FROM sync_own_heads ORDER BY number DESC')
  if (own && isForeign(heads, own)) {
    const common = heads.find(head => own.before.some(({ name }) => name === head.name))
    return { kind: 'another', since: common?.last_stamp ?? '' }
  }
  const foreign = told.filter(head => isForeign(heads, head))
  if (foreign.length > 0) {
    const first = Math.min(...foreign.map(({ number }) => number))
    const common = heads.find(({ number }) => number < first)
    return { kind: 'another', since: common?.last_stamp ?? '' }
  }
  const last = heads.find(head => head.is_confirmed)
  return { kind: last && (!own || own.number < last.number) ? 'set back' : 'same' }
}

// N1, N2. What the old id did since then was done by somebody else too: it gets the new one.
// `instead`: devices that nobody is any more, as far as this one knows.
export async function takeNewIdentity(
  exchange: Pick<Exchange, 'now' | 'randomId' | 'store'>,
  since: Stamp,
  instead: string[] = [],
): Promise<void> {
  const { store, randomId } = exchange
  store.write(() => {
    const former = ownNode(store)
    const next = newSelf(randomId)
    remember(store, withMember(exchange, knowledgeOf(store), next.publicKeys, { instead }))
    becomeSelf(store, next)
    store.run('UPDATE sync_self SET former_node = ?, former_since = ?', former, since)
    store.run('DELETE FROM sync_own_heads')
    store.run('DELETE FROM sync_own_segments')
  })
  await finishNewIdentity(store)
}

interface NewIdentity {
  node: string
  former_node: string
  former_since: Stamp
}

// Goes on where the program was killed. Nothing is merged or uploaded before.
export async function finishNewIdentity(store: Store): Promise<void> {
  const sql = 'SELECT node, former_node, former_since FROM sync_self WHERE former_node IS NOT NULL'
  const identity = store.get<NewIdentity>(sql)
  if (!identity) return
  for (let last: string | null = ''; last !== null; ) {
    const after: string = last
    last = store.write(() => renameSome(store, identity, after))
    await nextTurn()
  }
  store.write(() => {
    // Some of it stands here under the new id now, as if nobody had ever read it.
    store.run('DELETE FROM sync_read_segments')
    store.run('UPDATE sync_read_heads SET is_whole = 0')
    store.run('UPDATE sync_self SET former_node = NULL')
  })
}

const ROWS_AT_ONCE = 100

// The records after `after`. Answers the last one; null: there are no more.
function renameSome(
  store: Store,
  { node, former_node, former_since }: NewIdentity,
  after: string,
): string | null {
  const rows = store.all<{ id: string; state: string; lost_from: string | null }>(
    `SELECT id, state, lost_from FROM sync_records WHERE id > ? ORDER BY id LIMIT ${ROWS_AT_ONCE}`,
    after,
  )
  for (const { id, lost_from, state } of rows) {
    if (lost_from !== null || !state.includes(`.${former_node}"`)) continue
    const renamed = renameNode(state, former_node, node, former_since)
    store.run('UPDATE sync_records SET state = ? WHERE id = ?', renamed, id)
  }
  const last = rows.at(-1)?.id ?? null
  const atHome = '(home = ? OR home IS NULL) AND id > ? AND id <= ?'
  if (last !== null) markRecords(store, atHome, former_node, after, last)
  return last
}

// The heads that are too old to be remembered don't count. Of those before the last hundred only some
// are.
function isForeign(heads: OwnHead[], { number, name }: HeadName): boolean {
  const oldest = heads.slice(0, HEADS_BEFORE).at(-1)
  if (oldest && number < oldest.number) return false
  return !heads.some(head => head.name === name)
}
