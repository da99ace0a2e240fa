import type { Basis } from '../../basis'
import type { Protection } from '../../keys/protection'
import type { Store } from '../../store/store'
import type { Field, RecordState, Value } from '../merge'
import { makeStamp } from '../self'
import { keepLostText } from './lost-texts'
import { type Local, localOf } from './news'
import {
  hasOpenVersions,
  keysOverHistory,
  openFreeHistories,
  openHistoriesUnder,
  sealHistories,
  sharePageLocks,
} from './page-histories'
import { isSealed, type LockKey, lockKey, openValue, sealValue, withHidden } from './sealed-values'
import { putShown } from './show'
import { stampRecord } from './stamp-changes'
import { lostFromOf, lostTextsOf, markRecord, putState, recordState } from './state'

// L4. Each device seals its locked pages under its own key, and gives the others that key as the
// password opens it. Whoever opened one such page can read the others of that device too.

const KEY = 'lock-key/'

// As it leaves this device.
export function sealedForOthers(
  store: Store,
  protection: Protection,
  id: string,
  state: RecordState,
): RecordState {
  const item = lostFromOf(id, state) ?? id
  const key = isLocked(store, item) ? keyFor(store, protection, item) : null
  if (!key) return state
  return withHidden(state, (value, name) =>
    isSealed(value) ? value : sealValue(key, `${item} ${name}`, value),
  )
}

// Null: this store has no password.
function keyFor(store: Store, protection: Protection, item: string): LockKey | null {
  const own = protection.key('page locks')
  if (!own) return null
  // Who locked it goes on reading it with his own password.
  const { lock_key: name = null } =
    store.get<{ lock_key: string | null }>(
      'SELECT lock_key FROM sync_records WHERE id = ?',
      item,
    ) ?? {}
  return (name && keyNamed(store, protection, name)) || lockKey(own)
}

// Where two devices locked it at once, both come to the same key.
export function noteLockKey(store: Store, id: string, sent: RecordState): void {
  const values = [sent.live?.text?.value, sent.live?.fields.checklist?.value]
  const under = values.find(isSealed)?.under
  if (!under) return
  store.run(
    'UPDATE sync_records SET lock_key = min(coalesce(lock_key, :under), :under) WHERE id = :id',
    { id, under },
  )
}

// Two states of a record, each as this device may hold it. `isHidden`: what could be read here so far
// can't from now on.
export function asHeldHere(
  { protection, store }: Pick<Basis, 'store' | 'protection'>,
  id: string,
  mine: RecordState | null,
  sent: RecordState,
): { mine: RecordState | null; sent: RecordState; isHidden: boolean } {
  const from = lostFromOf(id, sent)
  const hasLock = from === null ? isLockedBy(mine, sent) : isLocked(store, from)
  // Without a password here everybody could read what another device has locked.
  if (hasLock && !protection.isProtected()) {
    const sealed = mine && sealedAs(mine, sent)
    return { mine: sealed, sent: mine ? sealedAs(sent, mine) : sent, isHidden: sealed !== mine }
  }
  // Of two forms of one value the readable one counts.
  const theirs = openedHere(store, protection, id, sent, mine)
  const opened = mine && openedHere(store, protection, id, mine, theirs)
  return { mine: opened, sent: theirs, isHidden: false }
}

// With the sealed form of each value that `other` has so.
function sealedAs(state: RecordState, other: RecordState): RecordState {
  return withHidden(state, (value, name, stamp) => {
    const known = hiddenIn(other, name)
    if (isSealed(value) || known?.stamp !== stamp) return value
    return isSealed(known.value) ? known.value : value
  })
}

// What came from a device without a password has to go up again, sealed.
export function needsSeal(
  { protection, store }: Pick<Basis, 'store' | 'protection'>,
  id: string,
  sent: RecordState,
): boolean {
  if (!protection.key('page locks') || !isLocked(store, lostFromOf(id, sent) ?? id)) return false
  return holdsReadable(sent)
}

function holdsReadable(state: RecordState | null): boolean {
  return hiddenValues(state).some(([, value]) => !isSealed(value))
}

// Whether something is sealed that wasn't before, or wasn't known.
export function isHiddenSince(before: RecordState | null, after: RecordState): boolean {
  const known = new Map(hiddenValues(before))
  return hiddenValues(after).some(([name, value]) => isSealed(value) && !isSealed(known.get(name)))
}

function hiddenValues(state: RecordState | null): [name: string, value: Value][] {
  const values: [string, Value][] = []
  if (!state) return values
  withHidden(state, (value, name) => {
    values.push([name, value])
    return value
  })
  return values
}

function isLockedBy(mine: RecordState | null, sent: RecordState): boolean {
  const [own, other] = [mine?.live?.fields.locked, sent.live?.fields.locked]
  const latest = own && own.stamp > (other?.stamp ?? '') ? own : other
  return (latest?.value as { locked?: Value } | undefined)?.locked === 1
}

function hiddenIn(state: RecordState | null, name: string): Field | undefined {
  const live = state?.live
  return name === 'text' ? (live?.text ?? live?.fields.text) : live?.fields[name]
}

// As far as this device knows the keys. `mine`: what it has of the record, which can be readable.
function openedHere(
  store: Store,
  protection: Protection,
  id: string,
  state: RecordState,
  mine: RecordState | null,
): RecordState {
  const item = lostFromOf(id, state) ?? id
  return withHidden(state, (value, name, stamp) => {
    if (!isSealed(value)) return value
    const known = hiddenIn(mine, name)
    if (known?.stamp === stamp && !isSealed(known.value)) return known.value
    const key = keyNamed(store, protection, value.under)
    const opened = key && openValue(key, `${item} ${name}`, value)
    return opened ?? (known?.stamp === stamp ? known.value : value)
  })
}

// The others can open the locked pages of this device with the password, and with a new one as
// soon as there is one.
export function shareLockKey(
  { store, now }: Pick<Basis, 'store' | 'now'>,
  protection: Protection,
): void {
  // The database lies in the clear then.
  if (!protection.isProtected()) store.run('DELETE FROM sync_lock_keys')
  sharePageLocks({ store, now }, record => keyFor(store, protection, record))
  const key = protection.key('page locks')
  const wrap = protection.lockKeyForOthers()
  if (!key || !wrap) return
  const id = `${KEY}${lockKey(key).name}`
  const present = recordState(store, id)?.live?.fields.wrap?.value
  const text = JSON.stringify(wrap)
  // The same store can lie on two machines, each with a password of its own: the last change holds,
  // and they don't take it back from each other for ever.
  if (present && text === givenLockKey(store)) return
  store.write(() => {
    store.run('UPDATE sync_self SET given_lock_key = ?', text)
    if (JSON.stringify(present) === text) return
    const stamp = makeStamp(store, now().getTime())
    const live = { fields: { wrap: { stamp, value: wrap } }, text: null }
    putState(store, id, { live, tombstone: null })
    markRecord(store, id)
  })
}

// To be called when anything was merged.
export function settleHistories(local: Local): void {
  sealHistories(local, id => isSealedPage(local.store, id))
  openFreeHistories(local.store)
}

function givenLockKey(store: Store): string | null {
  const sql = 'SELECT given_lock_key AS given FROM sync_self'
  return store.get<{ given: string | null }>(sql)?.given ?? null
}

// Whether the text of the page came from another device, under a key that isn't here.
export function isSealedPage(store: Store, itemId: string): boolean {
  return hasFleet(store) && keysOver(store, `item/${itemId}`).length > 0
}

// Whether something of a page that is locked elsewhere can be read in the database all the same: a
// version can be sealed later than the page, and a text that lost a conflict too.
export function isPartlyOpen(store: Store, itemId: string): boolean {
  const id = `item/${itemId}`
  const parts = [id, ...lostTextsOf(store, id)]
  return (
    parts.some(part => holdsReadable(recordState(store, part))) || hasOpenVersions(store, itemId)
  )
}

// `unprotected`: another device locked it, and here is no password yet. `no key`: that is still on its way.
export type Opening = 'open' | 'wrong password' | 'unprotected' | 'no key'

// Opens what this password opens of the page and of the texts that it lost, and all others under
// the same keys. Two devices can have sealed parts of it: then it takes both passwords.
export async function openSealedPage(
  context: Pick<Basis, 'store' | 'now' | 'emit' | 'protection'>,
  itemId: string,
  password: string,
): Promise<Opening> {
  const { protection, store } = context
  if (!hasFleet(store)) return 'open'
  if (!protection.isProtected()) return 'unprotected'
  const id = `item/${itemId}`
  const parts = [id, ...lostTextsOf(store, id)].flatMap(part => keysOver(store, part))
  const names = new Set([...parts, ...keysOverHistory(store, itemId)])
  let isKeyMissing = false
  for (const name of names) {
    const wrap = recordState(store, `${KEY}${name}`)?.live?.fields.wrap?.value
    isKeyMissing ||= !wrap
    const key = wrap ? await protection.openLockKey(wrap, password) : null
    if (!key || lockKey(key).name !== name) continue
    store.write(() => {
      store.run('INSERT OR IGNORE INTO sync_lock_keys (name, key) VALUES (?, ?)', name, key)
      openHistoriesUnder(store, lockKey(key))
      openAllUnder(context, name)
    })
  }
  if (!isSealedPage(store, itemId)) return 'open'
  return isKeyMissing ? 'no key' : 'wrong password'
}

function openAllUnder(context: Parameters<typeof openSealedPage>[0], name: string): void {
  const { emit, now, protection, store } = context
  const local = localOf({ store, protection, now: () => now().getTime() })
  const sealed = store.all<{ id: string }>(
    'SELECT id FROM sync_records WHERE instr(state, ?) > 0 ORDER BY lost_from IS NOT NULL, id',
    JSON.stringify({ under: name }).slice(1, -1),
  )
  for (const { id } of sealed) {
    stampRecord(local, id)
    const before = recordState(store, id)
    const state = before && openedHere(store, protection, id, before, null)
    if (!state?.live || state === before) continue
    putShown(local, id, { ...state, live: state.live })
    const from = lostFromOf(id, state)
    if (from !== null) keepLostText(local, from, state)
  }
  local.news.tell(emit)
}

function hasFleet(store: Store): boolean {
  return store.get('SELECT 1 FROM sync_self') !== undefined
}

// The names of those under which parts of the record are still sealed.
function keysOver(store: Store, id: string): string[] {
  const live = recordState(store, id)?.live
  const { checklist, text } = live?.fields ?? {}
  const values: (Value | undefined)[] = [live?.text?.value, checklist?.value, text?.value]
  return values.filter(isSealed).map(({ under }) => under)
}

function keyNamed(store: Store, protection: Protection, name: string): LockKey | null {
  const own = protection.key('page locks')
  if (own && lockKey(own).name === name) return lockKey(own)
  const known = store.get<{ key: Buffer }>('SELECT key FROM sync_lock_keys WHERE name = ?', name)
  return known ? { name, key: known.key } : null
}

function isLocked(store: Store, id: string): boolean {
  const sql = `SELECT 1 FROM items WHERE id = substr(?, 6) AND locked = 1`
  return store.get(sql, id) !== undefined
}
