import type { Store } from '../../store/store'
import type { Fleet } from '../log/sealed-files'
import { type FleetKey, keyBytes, nextKey, withKeys, writingKey } from './keys'
import { type Roster, rosterOf } from './roster'
import { readStatement, type Signed, type Statement, withGenuine } from './statements'

// What a device knows of its fleet.
export interface Knowledge {
  // The fleet's id.
  fleet: string
  statements: Statement[]
  roster: Roster
  keys: FleetKey[]
  // Additions that this device has known as revoked for a while: whom these revoke from now on
  // stays (K4).
  closed: ReadonlySet<string>
}

// What two say at the same time is heard within it.
const CLOSING_SECONDS = 3600

export function firstKnowledge(fleet: string): Knowledge {
  return { fleet, statements: [], roster: rosterOf([]), keys: [], closed: new Set() }
}

export function withStatements(known: Knowledge, others: Signed[]): Knowledge {
  const statements = withGenuine(known.fleet, known.statements, others, known.closed)
  if (statements === known.statements) return known
  return { ...known, statements, roster: rosterOf(statements) }
}

export function withFleetKeys(known: Knowledge, others: FleetKey[]): Knowledge {
  const keys = withKeys(known.keys, others)
  return keys === known.keys ? known : { ...known, keys }
}

export function fleetIdOf(store: Store): string {
  const row = store.get<{ fleet: string }>('SELECT fleet FROM sync_fleet')
  if (!row) throw new Error('This device belongs to no fleet')
  return row.fleet
}

export function knowledgeOf(store: Store): Knowledge {
  const rows = store.all<Signed & { is_old: number }>(
    `SELECT text, signature, heard_at <= (unixepoch('now') - ${CLOSING_SECONDS}) * 1000 AS is_old
     FROM sync_statements ORDER BY id`,
  )
  const statements = rows.map(readStatement)
  const closed = statements.flatMap(({ said }, at) =>
    said.kind === 'revoked' && rows[at]?.is_old ? said.additions : [],
  )
  const keys = store
    .all<Omit<FleetKey, 'without'> & { without: string }>('SELECT * FROM sync_fleet_keys')
    .map(row => ({ ...row, without: JSON.parse(row.without) as string[] }))
  const roster = rosterOf(statements)
  return { fleet: fleetIdOf(store), statements, roster, keys, closed: new Set(closed) }
}

// Statements and keys are only ever collected.
export function remember(store: Store, known: Knowledge): void {
  const { statements, keys } = withCleanKey(known)
  store.write(() => {
    for (const { id, text, signature } of statements) {
      store.run(
        `INSERT OR IGNORE INTO sync_statements (id, text, signature, heard_at)
         VALUES (?, ?, ?, unixepoch('now') * 1000)`,
        ...[id, text, signature],
      )
    }
    for (const { key, number, without } of keys) {
      const sql = 'INSERT OR IGNORE INTO sync_fleet_keys (key, number, without) VALUES (?, ?, ?)'
      store.run(sql, key, number, JSON.stringify(without))
    }
  })
}

// For the files in the storage.
export function fleetOf(store: Store): Fleet {
  return filesOf(knowledgeOf(store))
}

export function filesOf({ fleet, keys, roster }: Knowledge): Fleet {
  const writing = writingKey(keys, roster)
  const others = keys.filter(key => key !== writing)
  return { id: fleet, keys: [...(writing ? [writing] : []), ...others].map(keyBytes) }
}

// K2. When each of its keys is known to a revoked device, there has to be a new one.
function withCleanKey(known: Knowledge): Knowledge {
  if (writingKey(known.keys, known.roster)) return known
  const revocations = known.statements.filter(({ said }) => said.kind === 'revoked')
  const key = nextKey(
    known.keys,
    revocations.map(({ id }) => id),
  )
  return withFleetKeys(known, [key])
}
