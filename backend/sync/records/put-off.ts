import type { Store } from '../../store/store'
import { packState } from '../log/packed'
import { holdsEdit, type Merged, type RecordState } from '../merge'
import { countingIn } from '../restored'
import { ownNode } from '../self'
import { earlier, joined, nodeOf, type Stamps } from '../stamps'
import { bodyOf, seenByEarlierTexts } from './earlier-texts'
import { kindOf, ownId } from './kinds'
import type { Local } from './news'

// Two write in one page, and this device gets only the newest of what each of them wrote. What both began
// from it may never have had: then it finds that both changed the same word, and somebody is asked
// (docs/sync.md: T8). Those who wrote know better, and are about to put it together.

const WAIT_MS = 2 * 60 * 1000

export function isForOthers(
  store: Store,
  id: string,
  { held, lost }: NonNullable<Merged['conflict']>,
): boolean {
  if (kindOf(id) !== 'item' || countingIn(store) !== null) return false
  if (held.isRestored || lost.isRestored) return false
  // Sealed: nobody can put them together.
  if (!bodyOf(held.value) || !bodyOf(lost.value)) return false
  const own = ownNode(store)
  if (nodeOf(held.stamp) !== own && nodeOf(lost.stamp) !== own) return true
  const known = seenByEarlierTexts(store, ownId(id))
    .filter(({ stamp }) => holdsEdit(held, stamp) && holdsEdit(lost, stamp))
    .reduce<Stamps>((all, { seen }) => joined(all, seen), {})
  return Object.entries(held.seen).some(
    ([node, stamp]) => earlier(stamp, lost.seen[node] ?? '') > (known[node] ?? ''),
  )
}

// As if it came later.
export function putOff({ now, store }: Local, id: string, sent: RecordState, from: string): void {
  store.run(
    'INSERT OR IGNORE INTO sync_put_off (record, stamp, node, state, at) VALUES (?, ?, ?, ?, ?)',
    ...[id, sent.live?.text?.stamp ?? '', from, packState(sent), now().getTime()],
  )
}

interface PutOff {
  record: string
  stamp: string
  node: string
  state: string
}

// What nobody has put together by then. What was locked meanwhile may not stand here readable.
export function dueRecords({ now, store }: Local): PutOff[] {
  return store.all<PutOff>(
    `SELECT record, stamp, node, state FROM sync_put_off WHERE abs(? - at) >= ?
       OR EXISTS (SELECT 1 FROM items WHERE record = 'item/' || items.id AND locked)
     ORDER BY stamp`,
    ...[now().getTime(), WAIT_MS],
  )
}

export function forgetPutOff({ store }: Local, record: string, stamp: string): void {
  store.run('DELETE FROM sync_put_off WHERE record = ? AND stamp = ?', record, stamp)
}
