import { hkdfSync } from 'node:crypto'
import type { Basis } from '../../basis'
import { fieldsWith } from '../../items/fields'
import { addressOf, type Letter, openLetter, sealLetter } from '../../keys/sealed-letter'
import type { Store } from '../../store/store'
import { readText } from '../../versions/texts'
import type { Value } from '../merge'
import { makeStamp } from '../self'
import { noteHidden } from './hidden-texts'
import type { Local } from './news'
import type { LockKey } from './sealed-values'
import { markLostTexts, markRecord, putState, recordState } from './state'

// L4. A device without a password may have read a page before another one locked it. Its versions
// there hold texts that nobody else has. So they are not thrown away but sealed, each as a letter:
// whoever has the key of the lock can open them, and everybody once the lock is gone.

const LOCK = 'page-lock/'

// How the others know the lock of a page. Each has a name, and a secret that opens what was sealed
// for it. A device can have missed that a lock was gone: so the secrets of all come with the last.
interface PageLock extends Record<string, Value> {
  since: string
  address: string
  // The key that it is made of.
  under: string
  former: string[]
  secrets: Record<string, string> | null
}

// On a device that has the key. `keyOver`: under which a page goes out.
export function sharePageLocks(
  { store, now }: Pick<Basis, 'store' | 'now'>,
  keyOver: (record: string) => LockKey | null,
): void {
  const pages = store.all<{ id: string; locked: number }>(
    `SELECT id, locked FROM items WHERE locked UNION
     SELECT items.id, locked FROM sync_records
     JOIN items ON items.id = substr(sync_records.id, ${LOCK.length + 1})
     WHERE sync_records.id GLOB '${LOCK}*'`,
  )
  for (const { id, locked } of pages) {
    const present = pageLockOf(store, id)
    const isTold = present !== null && (present.secrets === null) === (locked === 1)
    const key = isTold ? null : keyOver(`item/${id}`)
    if (!key) continue
    store.write(() => {
      const stamp = makeStamp(store, now().getTime())
      const former = present?.former ?? []
      const known = present ? [...former, present.since] : []
      const since = locked ? stamp : (present?.since ?? stamp)
      const address = addressOf(secretOf(key, id, since))
      // Another device locked it, and will tell the secrets.
      if (!locked && address !== present?.address) return
      const secrets = known.map(name => [name, secretOf(key, id, name).toString('base64')])
      const value: PageLock = locked
        ? { since, address, under: key.name, former: known, secrets: null }
        : { since, address, under: key.name, former, secrets: Object.fromEntries(secrets) }
      const live = { fields: { lock: { stamp, value } }, text: null }
      putState(store, LOCK + id, { live, tombstone: null })
      markRecord(store, LOCK + id)
      if (!locked) return
      // Devices that read them before this lock was known hold them open.
      markRecord(store, `item/${id}`)
      markLostTexts(store, `item/${id}`)
    })
  }
}

// The active one says what the page itself shows.
const IS_OPEN = `item_versions.id IS NOT active_version_id
  AND item_versions.id NOT IN (SELECT version_id FROM sealed_versions)`

interface VersionText {
  id: string
  snapshot: string
}

// On a device without a password, once the text of the page itself lies sealed there.
export function sealHistories(
  { news, protection, store }: Pick<Local, 'news' | 'protection' | 'store'>,
  isSealed: (itemId: string) => boolean,
): void {
  if (protection.isProtected()) return
  // Few pages are locked: by this order of the tables it looks at their versions alone.
  const pages = store.all<{ id: string }>(
    `SELECT DISTINCT items.id FROM items CROSS JOIN item_versions ON item_id = items.id
     WHERE locked AND ${IS_OPEN}`,
  )
  for (const { id } of pages) {
    const lock = pageLockOf(store, id)
    if (!lock || lock.secrets !== null || !isSealed(id)) continue
    store.write(() => {
      const versions = store.all<VersionText>(
        `SELECT item_versions.id, snapshot FROM item_versions JOIN items ON items.id = item_id
         WHERE item_id = ? AND ${IS_OPEN}`,
        id,
      )
      // Some are told by others: first all are read.
      const texts = versions.map(version => ({ ...version, text: readText(store, version.id) }))
      for (const { id: version, snapshot, text } of texts) {
        const letter = sealLetter(JSON.stringify({ snapshot, text }), lock.address)
        store.run(
          `INSERT INTO sealed_versions (version_id, item_id, since, under, letter)
           VALUES (?, ?, ?, ?, ?)`,
          ...[version, id, lock.since, lock.under, JSON.stringify(letter)],
        )
        writeVersion(store, version, withoutContent(snapshot), text === null ? null : '')
      }
      noteHidden(store)
    })
    news.items()
  }
}

export function hasOpenVersions(store: Store, itemId: string): boolean {
  const sql = `SELECT 1 FROM item_versions JOIN items ON items.id = item_id
    WHERE item_id = ? AND ${IS_OPEN}`
  return store.get(sql, itemId) !== undefined
}

// Of the pages whose lock is gone.
export function openFreeHistories(store: Store): void {
  for (const { item_id, since } of sealedHistories(store)) {
    const secret = pageLockOf(store, item_id)?.secrets?.[since]
    if (secret) openHistory(store, item_id, since, Buffer.from(secret, 'base64'))
  }
}

// Of all pages whose locks this key made.
export function openHistoriesUnder(store: Store, key: LockKey): void {
  for (const { item_id, since } of sealedHistories(store)) {
    openHistory(store, item_id, since, secretOf(key, item_id, since))
  }
}

// The names of the keys that open them.
export function keysOverHistory(store: Store, itemId: string): string[] {
  return store
    .all<{ under: string }>('SELECT DISTINCT under FROM sealed_versions WHERE item_id = ?', itemId)
    .map(({ under }) => under)
}

function openHistory(store: Store, itemId: string, since: string, secret: Buffer): void {
  const sealed = store.all<{ version_id: string; letter: string }>(
    'SELECT version_id, letter FROM sealed_versions WHERE item_id = ? AND since = ?',
    ...[itemId, since],
  )
  store.write(() => {
    for (const { letter, version_id } of sealed) {
      const opened = openLetter(JSON.parse(letter) as Letter, secret)
      if (opened === null) return
      const { snapshot, text } = JSON.parse(opened) as { snapshot: string; text: string | null }
      writeVersion(store, version_id, snapshot, text)
      store.run('DELETE FROM sealed_versions WHERE version_id = ?', version_id)
    }
  })
}

// It is told whole, and packed anew later.
function writeVersion(store: Store, id: string, snapshot: string, text: string | null): void {
  store.run('UPDATE item_versions SET snapshot = ? WHERE id = ?', snapshot, id)
  if (text === null) return
  store.run(
    `UPDATE version_texts SET base_id = NULL, depth = 0, text_key = NULL, preview = NULL, content = ?
     WHERE version_id = ?`,
    ...[text, id],
  )
}

function withoutContent(snapshot: string): string {
  const properties = JSON.parse(snapshot) as Record<string, unknown>
  for (const field of fieldsWith({ isContent: true })) delete properties[field]
  return JSON.stringify(properties)
}

function sealedHistories(store: Store): { item_id: string; since: string }[] {
  return store.all('SELECT DISTINCT item_id, since FROM sealed_versions')
}

function pageLockOf(store: Store, itemId: string): PageLock | null {
  const value = recordState(store, LOCK + itemId)?.live?.fields.lock?.value
  // Nothing but `sharePageLocks` writes it.
  return (value as PageLock | undefined) ?? null
}

function secretOf({ key }: LockKey, itemId: string, since: string): Buffer {
  return Buffer.from(hkdfSync('sha256', key, '', `zelkora page lock ${itemId} ${since}`, 32))
}
