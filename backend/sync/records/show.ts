import { emptyFields } from '../../items/fields'
import { withSameExample } from '../../projects/same-example'
import { inTurns } from '../../store/in-turns'
import type { Store } from '../../store/store'
import { kindNamed } from '../../store/synced-tables'
import type { LiveState, RecordState } from '../merge'
import { columnsOf, kindOf, ownId } from './kinds'
import { keepLostTextsOf, keepWaitingText } from './lost-texts'
import type { Local } from './news'
import { isSealed, withHidden } from './sealed-values'
import { isSetting, showSetting } from './settings'
import { showItem } from './show-item'
import { lookAgainAt, putRow, type Shown, showPlace } from './show-place'
import { forgetChanges, stampRecord } from './stamp-changes'
import { isInTable, lookAtFilesOf, putState, recordState } from './state'

// Brings what records ask for into the store's tables. Where one can't stand as it asks, only what
// is shown differs (docs/sync.md: L, D2), and it is looked at again when others change.

// Inside a write, after `stampRecord`. No trace of it counts as a change made here. Answers whether
// the tables now say something else.
export function putShown(
  local: Local,
  id: string,
  state: RecordState & { live: LiveState },
): boolean {
  const { store } = local
  const isItem = kindOf(id) === 'item'
  // Places look at all of them, this one too.
  if (!isItem) putState(store, id, state)
  const wasHere = isInTable(store, id)
  const shown = withSameExample(store, id, () => show(local, id, state.live))
  if (isItem) putState(store, id, state, shown.values)
  store.run(
    'UPDATE sync_records SET waits_for = ?, is_unsettled = ? WHERE id = ?',
    shown.waitsFor ?? null,
    shown.isUnsettled ? 1 : 0,
    id,
  )
  const isChanged = forgetChanges(store, id)
  if (isChanged) tellOf(local, id, state.live)
  // L1. What came before the thing that it needs. If there is more, this one is looked at again.
  if (wakeSome(store, id)) lookAgainAt(local, id)
  if (isItem && !wasHere && shown.values) {
    keepLostTextsOf(local, id)
    if (state.tombstone) lookAtFilesOf(store, id)
  }
  return isChanged
}

// Thousands of pages can wait for their project. Answers whether others may still do.
function wakeSome(store: Store, id: string): boolean {
  const woken = store.run(
    `UPDATE sync_records SET waits_for = NULL, is_unsettled = 2
     WHERE rowid IN (SELECT rowid FROM sync_records WHERE waits_for = ? LIMIT ${WOKEN_AT_ONCE})`,
    id,
  )
  return woken === WOKEN_AT_ONCE
}

const WOKEN_AT_ONCE = 20

function tellOf({ news }: Local, id: string, { fields }: LiveState): void {
  news.items()
  const place = kindOf(id) === 'file' && (fields.place?.value as { item_id?: unknown } | undefined)
  if (place && typeof place.item_id === 'string') news.files(place.item_id)
}

// To be called when anything was changed or merged; `isChanged` false: maybe by an earlier run.
export async function settlePlaces(local: Local, isChanged: boolean): Promise<void> {
  const { store } = local
  const unsettled = (least: number) =>
    store
      .all<{ id: string }>(
        // Without the plus the database would go through all records in this order.
        'SELECT id FROM sync_records WHERE is_unsettled AND is_unsettled >= ? ORDER BY +id',
        least,
      )
      .map(({ id }) => id)
  let ids = unsettled(isChanged ? 1 : 2)
  for (let round = 0; ids.length > 0 && round < MAX_ROUNDS; round++) {
    let hasMoved = false
    let next = 0
    await inTurns(store, () => {
      const id = ids[next]!
      if (wakeSome(store, id)) return true
      hasMoved = showAgain(local, id) || hasMoved
      next += 1
      return next < ids.length
    })
    // Whatever found its place can have left another to somebody else.
    ids = unsettled(hasMoved ? 1 : 2)
  }
}

// The next cycle goes on.
const MAX_ROUNDS = 20

function showAgain(local: Local, id: string): boolean {
  const { store } = local
  stampRecord(local, id)
  const state = recordState(store, id)
  if (!state?.live) return false
  const isChanged = putShown(local, id, { ...state, live: state.live })
  keepWaitingText(local, id, state)
  return isChanged
}

// L4. Nobody sees that a page is empty which nobody could unlock.
function withoutSeals(live: LiveState): LiveState {
  const nothing = (name: string) =>
    name === 'text'
      ? { body_format: 'html', body: '' }
      : { [name]: emptyFields[name as keyof typeof emptyFields] }
  const state = withHidden({ live, tombstone: null }, (value, name) =>
    isSealed(value) ? nothing(name) : value,
  )
  return state.live ?? live
}

function show(local: Local, id: string, live: LiveState): Shown {
  const { store } = local
  const kind = kindOf(id)
  if (isSetting(id)) showSetting(store, id, live)
  if (!kind) return { values: null }
  const columns = columnsOf(kind, kind === 'item' ? withoutSeals(live) : live)
  // A later version of this program will know what it is.
  if (!columns) return { values: null, isUnsettled: true }
  if (kind === 'item') return showItem(local, ownId(id), live, columns)
  if (kindNamed(kind).isPlace) return showPlace(local, id, live, columns)
  if (kind === 'file') {
    const item = `item/${columns.item_id}`
    if (!isInTable(store, item)) return { values: null, waitsFor: item }
  }
  return { values: putRow(store, kind, ownId(id), columns) }
}
