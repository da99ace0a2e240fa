import { mergeDiagrams } from '../../../shared/merging/merge-diagrams'
import { mergeTexts } from '../../../shared/merging/merge-texts'
import { withoutPictures } from '../../../shared/pages/diagram-body'
import type { ItemRow } from '../../items/rows'
import type { Store } from '../../store/store'
import { holdsEdit, isSameValue, type Text, type Value } from '../merge'
import { joined, type Stamps, timeOf } from '../stamps'

// What pages said when they were last exchanged (docs/sync.md: T7). The database keeps a text when
// another takes its place.

interface EarlierText {
  stamp: string
  seen: Stamps
  body: string
  body_format: 'html' | 'text'
}

// From the texts that both went on from. Null: they can't be told apart from what was deleted, or
// both changed the same words. `held`: the one that says what stands there then.
export function mergeWritings(
  store: Store,
  itemId: string,
  one: Text,
  other: Text,
  held?: Text,
): Value {
  const [mine, theirs] = [bodyOf(one.value), bodyOf(other.value)]
  const item = store.get<Pick<ItemRow, 'type'>>(
    'SELECT type FROM items WHERE id = ? AND NOT locked',
    itemId,
  )
  if (!item || !mine || !theirs || mine.body_format !== theirs.body_format) return null
  const merge: Merge = item.type === 'diagram' ? mergeDiagrams : mergeTexts
  const { body_format } = mine
  const earlier = earlierTexts(store, itemId).filter(text => text.body_format === body_format)
  const base = commonText(earlier, one, other, merge, { merges: MAX_MERGES })
  const decider = held && bodyOf(held.value)?.body
  const body = base && merge(base.body, mine.body, theirs.body, body_format, base.earlier, decider)
  if (body === null) return null
  // Neither of them need ever have stood in the page's table.
  for (const text of [one, other]) keepEarlierText(store, itemId, text)
  return { body_format, body }
}

// Two devices have made the same of two texts, each under its own stamp. A third one can have gone
// on from either.
export function keepTwins(
  store: Store,
  itemId: string,
  one: Text | null | undefined,
  other: Text | null | undefined,
): void {
  if (!one?.merges || !other?.merges || one.stamp === other.stamp) return
  if (!isSameValue(one.value, other.value)) return
  for (const text of [one, other]) keepEarlierText(store, itemId, text)
}

function keepEarlierText(store: Store, itemId: string, { seen, stamp, value }: Text): void {
  const text = bodyOf(value)
  if (!text) return
  // Nothing is put together from the pictures of a drawing.
  const body = text.body.length < 1_000_000 ? text.body : withoutPictures(text.body)
  store.run(
    `INSERT INTO sync_texts (item_id, stamp, seen, body_format, body)
     SELECT id, ?, ?, ?, ? FROM items WHERE id = ? AND NOT locked
     ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen`,
    ...[stamp, JSON.stringify(seen), text.body_format, body, itemId],
  )
}

export function earlierTexts(store: Store, itemId: string): EarlierText[] {
  return store
    .all<Omit<EarlierText, 'seen'> & { seen: string }>(
      `SELECT stamp, seen, body_format, body FROM sync_texts
       WHERE item_id = ? ORDER BY stamp DESC`,
      itemId,
    )
    .map(text => ({ ...text, seen: JSON.parse(text.seen) as Stamps }))
}

export function seenByEarlierTexts(
  store: Store,
  itemId: string,
): { stamp: string; seen: Stamps }[] {
  return store
    .all<{ stamp: string; seen: string }>(
      'SELECT stamp, seen FROM sync_texts WHERE item_id = ?',
      itemId,
    )
    .map(({ seen, stamp }) => ({ stamp, seen: JSON.parse(seen) as Stamps }))
}

type Writing = Pick<Text, 'seen' | 'without'>
type Merge = typeof mergeTexts

interface Beginning {
  body: string
  // The texts before it that went into both, the newest first.
  earlier: readonly string[]
}

// What both went on from: the newest text that went into both. Where others were written at the
// same time as that one, it is what they gave together, as every device found it then.
function commonText(
  earlier: readonly EarlierText[],
  one: Writing,
  other: Writing,
  merge: Merge,
  budget: { merges: number },
): Beginning | null {
  const [newest, ...older] = earlier.filter(
    ({ stamp }) => holdsEdit(one, stamp) && holdsEdit(other, stamp),
  )
  if (!newest) return null
  let { body, seen } = newest
  for (const beside of older) {
    if (holdsEdit({ seen }, beside.stamp)) continue
    budget.merges -= 1
    if (budget.merges < 0) break
    const base = commonText(older, { seen }, beside, merge, budget)
    const both = base && merge(base.body, body, beside.body, beside.body_format, base.earlier)
    // Both went on from the newest in any case: what they took from the other stands in both.
    if (both === null) continue
    body = both
    seen = joined(seen, beside.seen)
  }
  return { body, earlier: older.map(text => text.body) }
}

// While people write on and on, each text that one of them gets was made of several earlier ones.
// More would make a save wait.
const MAX_MERGES = 100

// A device can have gone on from each of the last ones. What stood for long is what one that comes
// back knows: so the older the texts are, the further apart are those that stay.
export function thinOutTexts(store: Store, itemId: string): void {
  const texts = store
    .all<{ stamp: string; length: number }>(
      `SELECT stamp, octet_length(body) AS length FROM sync_texts
       WHERE item_id = ? ORDER BY stamp`,
      itemId,
    )
    .map(({ length, stamp }) => ({ stamp, at: timeOf(stamp), isLong: length > LONG_TEXT }))
  const last = texts.at(-1)
  if (!last) return
  const older = texts.slice(0, last.isLong ? -20 : -60)
  let before = Number.NEGATIVE_INFINITY
  for (const [index, { at, isLong, stamp }] of older.entries()) {
    const next = texts[index + 1] ?? last
    if (next.at - before >= (last.at - at) / (isLong ? 1 : 4)) before = at
    else store.run('DELETE FROM sync_texts WHERE item_id = ? AND stamp = ?', itemId, stamp)
  }
}

const LONG_TEXT = 200_000

// A device that was away for longer is asked about its conflicts.
const KEPT_MS = 30 * 24 * 60 * 60 * 1000

export function forgetOldTexts(store: Store, nowMs: number): void {
  store.run('DELETE FROM sync_texts WHERE kept_at < ?', nowMs - KEPT_MS)
}

export function bodyOf(value: Value): (Pick<ItemRow, 'body_format'> & { body: string }) | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  const { body, body_format } = value
  if (typeof body !== 'string') return null
  return { body, body_format: body_format === 'text' ? 'text' : 'html' }
}
