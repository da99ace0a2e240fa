import { mergeDiagrams } from '../../../shared/pages/merge-diagrams'
import { mergeTexts } from '../../../shared/text/merge-texts'
import type { ItemRow } from '../../items/rows'
import type { Store } from '../../store/store'
import { holdsEdit, type Text, type Value } from '../merge'
import { joined, type Stamps } from '../stamps'

// What pages said when they were last exchanged (docs/sync.md: T7). The database keeps a text when
// another takes its place.

interface EarlierText {
  stamp: string
  seen: Stamps
  body: string
  body_format: 'html' | 'text'
}

// From the texts that both went on from. Null: they can't be told apart from what was deleted, or
// both changed the same words.
export function mergeWritings(store: Store, itemId: string, one: Text, other: Text): Value {
  const [mine, theirs] = [bodyOf(one.value), bodyOf(other.value)]
  const item = store.get<Pick<ItemRow, 'type'>>(
    'SELECT type FROM items WHERE id = ? AND NOT locked',
    itemId,
  )
  if (!item || !mine || !theirs || mine.body_format !== theirs.body_format) return null
  const merge = item.type === 'diagram' ? mergeDiagrams : mergeTexts
  const { body_format } = mine
  const earlier = earlierTexts(store, itemId).filter(text => text.body_format === body_format)
  const base = commonText(earlier, one, other, merge)
  const body = base === null ? null : merge(base, mine.body, theirs.body, body_format)
  if (body === null) return null
  // Neither of them need ever have stood in the page's table.
  for (const text of [one, other]) keepEarlierText(store, itemId, text)
  return { body_format, body }
}

function keepEarlierText(store: Store, itemId: string, { seen, stamp, value }: Text): void {
  const text = bodyOf(value)
  if (!text) return
  store.run(
    `INSERT INTO sync_texts (item_id, stamp, seen, body_format, body) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (item_id, stamp) DO UPDATE SET seen = excluded.seen`,
    ...[itemId, stamp, JSON.stringify(seen), text.body_format, text.body],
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

type Writing = Pick<Text, 'seen' | 'without'>

// What both went on from: the newest text that went into both. Where others were written at the
// same time as that one, it is what they gave together, as every device found it then.
function commonText(
  earlier: readonly EarlierText[],
  one: Writing,
  other: Writing,
  merge: typeof mergeTexts,
  depth = 0,
): string | null {
  const [newest, ...older] = earlier.filter(
    ({ stamp }) => holdsEdit(one, stamp) && holdsEdit(other, stamp),
  )
  if (!newest || depth > MAX_DEPTH) return null
  let { body, seen } = newest
  for (const beside of older) {
    if (holdsEdit({ seen }, beside.stamp)) continue
    const base = commonText(older, { seen }, beside, merge, depth + 1)
    const both = base === null ? null : merge(base, body, beside.body, beside.body_format)
    if (both === null) return null
    body = both
    seen = joined(seen, beside.seen)
  }
  return body
}

const MAX_DEPTH = 6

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
