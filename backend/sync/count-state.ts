import type { Basis } from '../basis'
import type { Store } from '../store/store'
import { type KindName, kindNamed, kindNames } from '../store/synced-tables'
import type { Exchange } from './fleet'
import { takeNewIdentity } from './identity'
import { isSameValue } from './merge'
import { NEVER } from './merge-lists'
import { earlierLists, keepEarlierList, OWN } from './records/earlier-lists'
import { type Columns, valuesOf } from './records/kinds'
import { listIn } from './records/lists'
import { fieldNames, fieldNote, readSetting, settingIds } from './records/settings'
import { stampRecord } from './records/stamp-changes'
import { recordState } from './records/state'
import { listNames } from './records/stored-lists'
import {
  countingIn,
  keepRestoredChanges,
  RESTORED,
  type RestoredChanges,
  restoredChanges,
  setCounting,
} from './restored'
import { isShutOut } from './roster/shut-out'
import { lastStamp, ownNode, rememberStamp } from './self'
import type { Stamp } from './stamps'

// `former`: what it takes the place of. Where nobody can look at that, it was shared.
export function noteRestored(local: Pick<Basis, 'now' | 'store'>, former: Store | null): void {
  const { store } = local
  const isShared = (each: Store) => countingIn(each) || each.get('SELECT 1 FROM sync_fleet')
  if (former && !isShared(store) && !isShared(former)) return
  // An emptied one has no state to go back to.
  if (!store.get('SELECT 1 FROM items')) return
  // None where the former one was emptied, or comes from a backup that is older than sync.
  const latest = former ? lastStampIn(former) : ''
  if (!latest || lastStampIn(store) < latest) {
    setCounting(store, 'asked')
    keepRestoredChanges(store, changesOf(store, former))
  }
  if (!latest) return
  // What was written shortly before the backup is as old as it is, and wins over nothing that came later.
  if (lastStampIn(store)) stampNotes(local)
  // The next one that is restored is compared with what stood here first, too.
  rememberStamp(store, latest)
}

function stampNotes(local: Pick<Basis, 'now' | 'store'>): void {
  const { store } = local
  store.write(() => {
    const notes = store.all<{ record: string }>(
      `SELECT DISTINCT record FROM sync_changes WHERE record NOT IN (
         SELECT record FROM sync_changes WHERE fields GLOB '* ${RESTORED}')`,
    )
    for (const { record } of notes) stampRecord(local, record)
  })
}

function lastStampIn(store: Store): Stamp {
  const sql = 'SELECT last_stamp FROM sync_self'
  return store.get<{ last_stamp: Stamp }>(sql)?.last_stamp ?? ''
}

export async function countState(
  exchange: Pick<Exchange, 'now' | 'randomId' | 'store'>,
  counting: 'own' | 'others',
): Promise<void> {
  const { store } = exchange
  // Pressed twice.
  if (countingIn(store) !== 'asked') return
  const { fields, nodes } = restoredChanges(store) ?? changesOf(store, null)
  // N1. The others would find out only later that it isn't the one it was.
  const hasWritten = store.get('SELECT 1 FROM sync_own_heads WHERE is_confirmed')
  if (hasWritten && !isShutOut(store)) {
    await takeNewIdentity(exchange, lastStamp(store), [...new Set([ownNode(store), ...nodes])])
  }
  store.write(() => {
    if (counting === 'own') {
      // Nobody here can read what another device has locked.
      store.run(
        `INSERT INTO sync_changes (record, fields) SELECT key, value || ' ${RESTORED}' FROM json_each(?)
         WHERE key NOT IN (SELECT id FROM sync_records WHERE lock_key IS NOT NULL)`,
        JSON.stringify(fields),
      )
    } else {
      // The backup can be of a time when its own state was to count, and nobody had heard of that yet.
      store.run(`DELETE FROM sync_changes WHERE fields GLOB '* ${RESTORED}'`)
    }
    setCounting(store, counting)
  })
}

const WHOLE = '*'

// Everything without a former one to compare it with.
function changesOf(store: Store, former: Store | null): RestoredChanges {
  // It came from a backup itself, and the others haven't heard of that.
  const before = former && restoredChanges(former)
  const node = former?.get<{ node: string }>('SELECT node FROM sync_self')?.node
  const changes: RestoredChanges = {
    nodes: [...(before?.nodes ?? []), ...(node ? [node] : [])],
    fields: {},
  }
  const sent = statesSent(former, before !== null)
  const own = statesSent(store)
  const note = (id: string, names: readonly string[]) => {
    const all = [...names, ...(before?.fields[id]?.split(' ') ?? [])]
    if (all.length === 0) return
    changes.fields[id] = [...new Set(all)].join(' ')
    if (former) keepFormerLists(store, former, id)
  }
  for (const kind of kindNames) {
    // A picture can have been put in anew since.
    if (kind === 'destroyed-blob') continue
    const { bodyTable, table } = kindNamed(kind)
    const sql = `SELECT * FROM ${table} ${bodyTable ? `JOIN ${bodyTable} ON item_id = id` : ''}
      WHERE id = ?`
    for (const { id } of store.all<{ id: string }>(`SELECT id FROM ${table}`)) {
      const record = `${kind}/${id}`
      const state = sent.get(record)
      // Next to all of them: the program waits for this. What has the same stamps holds the same.
      if (state !== undefined && state === own.get(record)) {
        note(record, [])
        continue
      }
      const known = state === undefined ? undefined : former?.get<Columns>(sql, id)
      const restored = known && store.get<Columns>(sql, id)
      note(record, restored ? fieldsBetween(kind, restored, known) : [WHOLE])
    }
  }
  for (const id of settingIds) {
    const own = readSetting(store, id)
    const known = former ? readSetting(former, id) : {}
    const names = former ? [...Object.keys(own), ...Object.keys(known)] : fieldNames(store, id)
    const changed = [...new Set(names)].filter(
      name => !sent.has(id) || !isSameValue(own[name], known[name]),
    )
    note(id, changed.map(fieldNote))
  }
  return changes
}

// Of the records that nobody has changed since they went up. `isRestored`: under its new id it sends all of
// its own again (N2), but only what has a stamp by that is new.
function statesSent(store: Store | null, isRestored = false): ReadonlyMap<string, string> {
  const isKnown = `instr(state, (SELECT '.' || node || '"' FROM sync_self)) = 0`
  const rows = store?.all<{ id: string; state: string }>(
    `SELECT id, state FROM sync_records
     WHERE (mark IS NULL ${isRestored ? `OR ${isKnown}` : ''})
     AND lost_from IS NULL AND id NOT IN (SELECT record FROM sync_changes)`,
  )
  return new Map(rows?.map(({ id, state }) => [id, state]))
}

function fieldsBetween(kind: KindName, one: Columns, other: Columns): string[] {
  if (Object.keys(one).every(column => one[column] === other[column])) return []
  const [own, known] = [valuesOf(kind, one), valuesOf(kind, other)]
  const names = Object.keys(own.fields).filter(
    name => !isSameValue(own.fields[name], known.fields[name]),
  )
  if (!isSameValue(own.text, known.text)) names.push('text')
  // When it was written says nothing by itself.
  return names.join() === 'updated_at' ? [] : names
}

// What is taken out of a list by a restore was known to whoever restores.
function keepFormerLists(store: Store, former: Store, id: string): void {
  const fields = recordState(former, id)?.live?.fields ?? {}
  // A backup that came before this one can have been older than the list.
  const earlier = former.all<{ field: string }>(
    `SELECT DISTINCT field FROM sync_lists WHERE record = ? AND field NOT GLOB '${OWN}*'`,
    id,
  )
  const names = [...listNames(id, fields), ...earlier.map(({ field }) => field)]
  for (const name of new Set(names)) {
    const lists = [listIn(former, id, fields, name), earlierLists(former, id, name)[0]]
    const [newest] = lists
      .flatMap(list => (list && list.stamp !== NEVER ? [list] : []))
      .sort((one, other) => (one.stamp < other.stamp ? 1 : -1))
    if (newest) keepEarlierList(store, id, name, newest)
  }
}
