import { type ItemRow, readBody } from '../items/rows'
import type { Store } from '../store/store'
import { type RecentTexts, recentTexts } from './recent-texts'

// The items that are written in now: reading a long text again for each save would take its time.
const MOST_ITEMS = 8

interface RecentItem {
  texts: RecentTexts
  // The item with the newest of them. Absent while it is being stored, which can fail.
  row?: Pick<ItemRow, 'active_version_id' | 'updated_at'>
}

const ofContent = new WeakMap<object, Map<string, RecentItem>>()

function itemsOf({ content }: Store): Map<string, RecentItem> {
  const items = ofContent.get(content) ?? new Map<string, RecentItem>()
  ofContent.set(content, items)
  return items
}

// Before the item changes. Answers the former text that has to become a version now.
// `next`: absent, the text stays. `isKept`: a version gets the text that stands there.
export function lostText(
  store: Store,
  item: ItemRow,
  next: string | null | undefined,
  isKept: boolean,
): string | null {
  const items = itemsOf(store)
  const { row, texts: known } = items.get(item.id) ?? {}
  const isCurrent =
    row?.active_version_id === item.active_version_id && row.updated_at === item.updated_at
  let texts = isCurrent ? known : undefined
  if (!texts && next === undefined) return null
  if (!texts || isKept) {
    texts = recentTexts(item.type, texts?.text ?? readBody(store, item.id), isKept)
  }
  const lost = next === undefined ? null : texts.add(next ?? '')
  items.delete(item.id)
  items.set(item.id, { texts })
  const [oldest] = items.keys()
  if (items.size > MOST_ITEMS && oldest !== undefined) items.delete(oldest)
  return lost
}

// Once it is stored.
export function noteStored(store: Store, { id, active_version_id, updated_at }: ItemRow): void {
  const item = itemsOf(store).get(id)
  if (item) item.row = { active_version_id, updated_at }
}
