import { editorKindFromId } from '../../../shared/records'
import type { ItemRow } from '../../items/rows'
import { purgeItem, trashItem } from '../../items/trash'
import { kindNamed } from '../../store/synced-tables'
import { closeVersion } from '../../versions/keep'
import { holdsText } from '../holds-text'
import {
  bothEdits,
  covers,
  greatestStamp,
  holdsEdit,
  isSameValue,
  type LiveState,
  merge,
  type RecordState,
  type Text,
  type Value,
} from '../merge'
import { countingIn } from '../restored'
import { makeStamp, ownNode, rememberStamp } from '../self'
import { joined, knows, type Stamps } from '../stamps'
import { bodyOf, keepTwins, mergeWritings } from './earlier-texts'
import { noteHidden } from './hidden-texts'
import { kindOf, ownId } from './kinds'
import { holdsList, withBothLists } from './lists'
import { asHeldHere, isHiddenSince, needsSeal, noteLockKey } from './locked-pages'
import { keepLostText, writeDownLost } from './lost-texts'
import type { Local } from './news'
import { isForOthers, putOff } from './put-off'
import { PRIORITIES } from './settings'
import { putShown } from './show'
import {
  buryState,
  forgetChanges,
  stampGivenLevels,
  stampRecord,
  WRITTEN_FIELDS,
} from './stamp-changes'
import { lostFromOf, markLostTexts, markRecord, recordState, rowOf, settle } from './state'

// Takes in what lies in the log of the device `from` (docs/sync.md: R, T, D, W). One transaction,
// or part of the one that is under way.
export function mergeRecord(
  local: Local,
  id: string,
  sent: RecordState,
  from: string,
  { isWaitedFor = false } = {},
): void {
  const { store } = local
  store.write(() => {
    // What was changed here up to now has not seen it.
    if (id === PRIORITIES) stampGivenLevels(local)
    stampRecord(local, id)
    rememberStamp(store, greatestStamp(sent))
    const lostFrom = lostFromOf(id, sent)
    if (lostFrom !== null && isDeleted(recordState(store, lostFrom))) return

    const row = rowOf(store, id)
    const mine = row ? recordState(store, id) : null
    // L4.
    const { mine: before, sent: theirs, isHidden } = asHeldHere(local, id, mine, sent)
    const { state: held, conflict } = merge(before, theirs)
    if (conflict && !isWaitedFor && isForOthers(store, id, conflict)) {
      putOff(local, id, sent, from)
      return
    }
    const both = conflict && withBothTexts(local, id, before, theirs)
    // T7. Whoever put the earlier one together takes the later one, or says why not.
    const isAnswered = both?.merges && both.merges > 1 && conflict?.lost === theirs.live?.text
    if (isAnswered && !isWaitedFor && isSameValue(both.value, conflict?.lost.value)) {
      putOff(local, id, sent, from)
      return
    }
    // All but the words that both changed.
    const text = both ?? (conflict && withBothTexts(local, id, before, theirs, conflict.held))
    if (!conflict && kindOf(id) === 'item') {
      keepTwins(store, ownId(id), before?.live?.text, theirs.live?.text)
    }
    const isApart = row !== undefined && row.mark !== null
    const listed = withBothLists(local, id, [before, theirs], held, isApart)
    const merged = text ? { ...listed, live: listed.live && { ...listed.live, text } } : listed
    const isRestored = countingIn(store) !== null
    const standing = isRestored ? keptInTrash(local, id, before, merged) : merged
    const after = isWrittenUnseen(id, before, theirs, standing)
      ? backAgain(local, standing)
      : standing
    const isNew = !before || before !== mine || !covers(before, after)
    if (isNew) {
      if (after.live) {
        const isReplaced = before?.live && replacesWriting(id, before.live, after.live)
        if ((row?.is_written_here || isRestored) && (isReplaced || isHidden)) keepWriting(local, id)
        putShown(local, id, { ...after, live: after.live })
      } else bury(local, id, after)
    }
    if (isHiddenSince(mine, after)) noteHidden(store)
    noteLockKey(store, id, sent)
    const isHome = row?.home === ownNode(store)
    if (needsSeal(local, id, sent)) markRecord(store, id)
    else if (covers(theirs, after)) {
      // Two devices with the same state must not rely on each other.
      if (isNew || !isHome) settle(store, id, from)
    } else if (isNew) markRecord(store, id)
    if (before?.live && after.live) {
      const isBack = !covers(theirs, after) && hasNewTombstone(before, after)
      if (isBack || hasOtherLock(before.live, after.live)) markLostTexts(store, id)
    }
    // After the record itself: the others then read them in this order.
    if (conflict && !both) writeDownLost(local, id, conflict)
    if (lostFrom === null) return
    if (!row) takeInLost(local, lostFrom, after)
    keepLostText(local, lostFrom, after)
  })
}

// T7. Devices that put together different texts must not go on for ever. What somebody wrote meets
// each of them once.
const MAX_MERGES = 10

function withBothTexts(
  { now, store }: Local,
  id: string,
  mine: RecordState | null,
  theirs: RecordState,
  held?: Text,
): Text | null {
  const [one, other] = [mine?.live?.text, theirs.live?.text]
  if (kindOf(id) !== 'item' || !one || !other) return null
  const merges = one.merges && other.merges ? 1 + Math.max(one.merges, other.merges) : 1
  if (merges > MAX_MERGES) return null
  const value = mergeWritings(store, ownId(id), one, other, held)
  if (!value) return null
  const seen = joined(one.seen, other.seen)
  const without = bothEdits(one.without, other.without)
  // Nothing new has come of it. Under a new stamp it would meet what another version makes of the two.
  const later = one.stamp < other.stamp ? other : one
  if (merges > 1 && isSameValue(later.value, value)) return { ...later, seen, without }
  const stamp = makeStamp(store, now().getTime())
  return { stamp, value, seen: { ...seen, [ownNode(store)]: stamp }, without, merges }
}

// T4. The two can have met on a device that knew nothing of what both went on from.
function takeInLost(local: Local, id: string, { live: written }: RecordState): void {
  const { store } = local
  const { held_by, is_held_restored, seen, text } = written?.fields ?? {}
  if (held_by?.value !== ownNode(store) || is_held_restored || !seen || !text) return
  stampRecord(local, id)
  const before = recordState(store, id)
  const lost: Text = { ...text, seen: seen.value as Stamps }
  if (!before?.live?.text || holdsEdit(before.live.text, lost.stamp)) return
  const both = withBothTexts(local, id, before, {
    live: { fields: {}, text: lost },
    tombstone: null,
  })
  if (!both) return
  const missing = Object.entries(both.without ?? {}).filter(
    ([node, [, last]]) => last > (lost.seen[node] ?? ''),
  )
  const without = missing.length > 0 ? Object.fromEntries(missing) : undefined
  const live = { ...before.live, text: { ...both, without } }
  if (rowOf(store, id)?.is_written_here && replacesWriting(id, before.live, live)) {
    keepWriting(local, id)
  }
  putShown(local, id, { ...before, live })
  markRecord(store, id)
}

function isDeleted(state: RecordState | null): boolean {
  return state !== null && !state.live
}

// Looks at the values alone, so that no error in stamps can lose a text (T1).
function replacesWriting(id: string, before: LiveState, after: LiveState): boolean {
  return (
    !holdsWriting(id, before.text?.value ?? null, after.text?.value ?? null) ||
    losesWriting(id, before, after)
  )
}

// Of its title or checklist.
function losesWriting(id: string, before: LiveState, after: LiveState): boolean {
  return WRITTEN_FIELDS.some(name => {
    const isSame = isSameValue(before.fields[name]?.value, after.fields[name]?.value)
    return !isSame && !holdsList(id, name, after.fields, before.fields)
  })
}

// What holds the writing still counts as written here, for the next time.
function holdsWriting(id: string, before: Value, after: Value): boolean {
  if (isSameValue(before, after)) return true
  if (kindOf(id) !== 'item' || editorKindFromId(ownId(id)) === 'diagram') return false
  const [old, now] = [bodyOf(before), bodyOf(after)]
  const isSameFormat = old && now && old.body_format === now.body_format
  return isSameFormat ? holdsText(now.body, old.body, old.body_format) : false
}

// D7. Whoever put it into the trash, or deleted the project, didn't know what the other had written in it.
function isWrittenUnseen(
  id: string,
  mine: RecordState | null,
  theirs: RecordState,
  merged: RecordState,
): boolean {
  if (!mine?.live || !theirs.live || !merged.live || !isPutAway(merged.live)) return false
  if (isPutAway(mine.live) === isPutAway(theirs.live)) return false
  const [deleted, standing] = isPutAway(mine.live)
    ? [mine.live, theirs.live]
    : [theirs.live, mine.live]
  const isTextUnseen =
    !isSameValue(standing.text?.value, deleted.text?.value) &&
    !knows(deleted.text?.seen ?? {}, standing.text?.seen ?? {})
  return (
    isTextUnseen || losesWriting(id, merged.live, deleted) || isMovedOut(id, merged.live, deleted)
  )
}

// Whoever deletes a project doesn't mean what another device has taken out of it.
function isMovedOut(id: string, merged: LiveState, deleted: LiveState): boolean {
  const projectIn = ({ fields }: LiveState) =>
    (fields.place?.value as { project_id?: Value } | undefined)?.project_id
  return kindOf(id) === 'item' && projectIn(merged) !== projectIn(deleted)
}

function isPutAway(live: LiveState): boolean {
  return isInTrash(live) || live.fields.deleted?.value === true
}

function isInTrash(live: LiveState | null): boolean {
  const trash = live?.fields.trash?.value as { deleted_at?: Value } | undefined
  return typeof trash?.deleted_at === 'string'
}

function backAgain({ now, store }: Local, { live, tombstone }: RecordState): RecordState {
  if (!live) return { live, tombstone }
  const stamp = makeStamp(store, now().getTime())
  const fields = { ...live.fields }
  if (fields.deleted) fields.deleted = { stamp, value: false }
  else fields.trash = { stamp, value: { deleted_at: null } }
  return { live: { ...live, fields }, tombstone }
}

// D8. What others deleted for good, and a backup brought back.
function keptInTrash(
  { now, store }: Local,
  id: string,
  before: RecordState | null,
  merged: RecordState,
): RecordState {
  if (kindOf(id) !== 'item' || !before?.live || merged.live || isInTrash(before.live)) return merged
  const value = { deleted_at: now().toISOString() }
  const trash = { stamp: makeStamp(store, now().getTime()), value }
  return { ...merged, live: { ...before.live, fields: { ...before.live.fields, trash } } }
}

// Only items have versions.
function keepWriting(local: Local, id: string): void {
  const { store } = local
  const item =
    kindOf(id) === 'item' && store.get<ItemRow>('SELECT * FROM items WHERE id = ?', ownId(id))
  if (item) closeVersion(local, item)
  store.run('UPDATE sync_records SET is_written_here = 0 WHERE id = ?', id)
}

function bury(local: Local, id: string, state: RecordState): void {
  const { store } = local
  const kind = kindOf(id)
  if (kind === 'item') {
    trashItem(local, ownId(id))
    purgeItem(local, ownId(id))
  } else if (kind) store.run(`DELETE FROM ${kindNamed(kind).table} WHERE id = ?`, ownId(id))
  forgetChanges(store, id)
  local.news.items()
  buryState(store, id, state)
}

function hasOtherLock(before: LiveState, after: LiveState): boolean {
  return !isSameValue(before.fields.locked?.value, after.fields.locked?.value)
}

function hasNewTombstone(before: RecordState, after: RecordState): boolean {
  return !covers({ ...before, live: null }, { ...after, live: null })
}
