import type { Store } from '../store/store'
import type { Exchange } from './fleet'
import type { Head, HeadName } from './head'
import { renameNode } from './packed'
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
export function takeNewIdentity(exchange: Exchange, since: Stamp): void {
  const { store, randomId } = exchange
  store.write(() => {
    const oldNode = ownNode(store)
    const next = newSelf(randomId)
    remember(store, withMember(exchange, knowledgeOf(store), next.publicKeys))
    becomeSelf(store, next)
    const rows = store.all<{ id: string; state: string }>(
      'SELECT id, state FROM sync_records WHERE lost_from IS NULL AND instr(state, ?) > 0',
      `.${oldNode}"`,
    )
    for (const { id, state } of rows) {
      const renamed = renameNode(state, oldNode, next.node, since)
      store.run('UPDATE sync_records SET state = ? WHERE id = ?', renamed, id)
    }
    markRecords(store, 'home = ? OR home IS NULL', oldNode)
    store.run('DELETE FROM sync_own_heads')
    store.run('DELETE FROM sync_own_segments')
  })
}

// The heads that are too old to be remembered don't count.
function isForeign(heads: OwnHead[], { number, name }: HeadName): boolean {
  const oldest = heads.at(-1)
  if (oldest && number < oldest.number) return false
  return !heads.some(head => head.name === name)
}
