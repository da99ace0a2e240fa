import { beginAgain } from '../cycle'
import type { Exchange } from '../fleet'
import type { HeadName } from '../log/head'
import { foundStorage } from '../log/manifest'
import { rememberOwnLists } from '../records/joined-lists'
import { noteSettings } from '../records/stamp-changes'
import { firstKnowledge, type Knowledge, remember, withStatements } from '../roster/knowledge'
import { SECRET_LENGTH } from '../roster/members'
import { readStatement, type Signed, type Statement, state } from '../roster/statements'
import { becomeSelf, newSelf, type Self, selfOf } from '../self'

// The first device of a fleet. False: another fleet lives in the storage.
export async function foundFleet(exchange: Exchange): Promise<boolean> {
  const { store, storage } = exchange
  const { self, first } = founding(exchange)
  if (!(await foundStorage(storage, first.id))) return false
  enterFleet(exchange, self, withStatements(firstKnowledge(first.id), [first]), null)
  store.run('DELETE FROM sync_founding')
  return true
}

// What is here stays, and goes up (J6). `read`: the heads that the others are known to have
// written; null: this device is the first.
export function enterFleet(
  { store }: Pick<Exchange, 'store'>,
  self: Self,
  known: Knowledge,
  read: Record<string, HeadName> | null = {},
): void {
  store.write(() => {
    becomeSelf(store, self)
    noteSettings(store, read === null)
    if (read) rememberOwnLists(store)
    store.run('DELETE FROM sync_statements')
    store.run('DELETE FROM sync_fleet_keys')
    store.run('DELETE FROM sync_requests')
    store.run('REPLACE INTO sync_fleet (id, fleet) VALUES (1, ?)', known.fleet)
    remember(store, known)
    // The others have known it before.
    store.run('UPDATE sync_statements SET heard_at = 0')
    beginAgain(store)
    store.run('DELETE FROM sync_own_heads')
    store.run('DELETE FROM sync_read_heads')
    for (const [node, { number, name }] of Object.entries(read ?? {})) {
      store.run(
        'INSERT INTO sync_read_heads (node, number, name) VALUES (?, ?, ?)',
        node,
        number,
        name,
      )
    }
  })
}

// Written down first: a try whose answer got lost goes on with the same fleet.
function founding({ store, now, randomId }: Exchange): { self: Self; first: Statement } {
  const begun = store.get<Signed & { secret: Buffer }>('SELECT * FROM sync_founding')
  if (begun) return { self: selfOf(begun.secret), first: readStatement(begun) }
  const self = newSelf(randomId)
  const random = randomId(SECRET_LENGTH)
  const keys = self.publicKeys
  const first = state(
    { kind: 'added', by: null, keys, invitation: null, time: now(), random },
    self,
  )
  store.run(
    'INSERT INTO sync_founding (id, secret, text, signature) VALUES (1, ?, ?, ?)',
    self.secret,
    first.text,
    first.signature,
  )
  return { self, first }
}
