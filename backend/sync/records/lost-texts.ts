import { createHash } from 'node:crypto'
import type { ItemRow } from '../../items/rows'
import { keepForeignText } from '../../versions/keep'
import { isHeld, noteConflict } from '../conflicts'
import type { Merged, RecordState } from '../merge'
import { countingIn } from '../restored'
import { ownNode } from '../self'
import { nodeOf } from '../stamps'
import { bodyOf } from './earlier-texts'
import { kindOf, ownId } from './kinds'
import { keepAsPage } from './lost-project-text'
import type { Local } from './news'
import { lostFromOf, lostId, lostTextsOf, markRecord, putState, recordState, rowOf } from './state'

// Texts that lost a conflict (docs/sync.md: T3, T4). Each is a record of its own that never
// changes, so that it reaches everybody.

export function writeDownLost(
  local: Local,
  from: string,
  { lost, held }: NonNullable<Merged['conflict']>,
): void {
  const { store } = local
  const { seen, stamp, value, without } = lost
  const hash = createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 16)
  const id = lostId(from, stamp, hash)
  if (rowOf(store, id)) return
  const { isRestored = false } = held
  const fields = {
    ...{ from, text: value, held_by: nodeOf(held.stamp) },
    // Only of a text that holds all of that.
    ...(!without && { seen }),
    ...(isRestored && { is_held_restored: isRestored }),
  }
  const state: RecordState = {
    live: {
      fields: Object.fromEntries(
        Object.entries(fields).map(([name, value]) => [name, { stamp, value }]),
      ),
      text: null,
    },
    tombstone: null,
  }
  putState(store, id, state)
  keepLostText(local, from, state)
  // The device that wrote it may be gone, or have another id by now.
  if (kindOf(from) === 'project') keepAsPage(local, ownId(from), `${from} ${stamp}`, value)
  markRecord(store, id)
}

// As a version of its item. It may come before that.
export function keepLostText(local: Local, from: string, { live }: RecordState): void {
  const { store } = local
  const { text, held_by, is_held_restored } = live?.fields ?? {}
  if (!text) return
  const writer = nodeOf(text.stamp)
  const own = ownNode(store)
  if (kindOf(from) === 'project' && writer === own) {
    keepAsPage(local, ownId(from), `${from} ${text.stamp}`, text.value)
  }
  const lost = bodyOf(text.value)
  if (kindOf(from) !== 'item' || !lost) return
  const item = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', ownId(from))
  if (!item) return
  const versionId = keepForeignText(local, item, lost)
  if (held_by?.value !== own && writer !== own) return
  const isKept = isHeld(store, item, lost.body)
  const isSettled = held_by?.value !== own || countingIn(store) === 'own'
  const standing = is_held_restored?.value === true ? 'restored' : 'later'
  const unread = isSettled && !isKept ? standing : null
  if (noteConflict(local, item.id, versionId, writer, isSettled || isKept, unread)) {
    local.news.conflicts()
  }
}

// Its project wasn't here before, and stands now.
export function keepWaitingText(local: Local, id: string, state: RecordState): void {
  const from = lostFromOf(id, state)
  const text = state.live?.fields.text
  if (from === null || !text || kindOf(from) !== 'project') return
  keepAsPage(local, ownId(from), `${from} ${text.stamp}`, text.value)
}

export function keepLostTextsOf(local: Local, from: string): void {
  for (const id of lostTextsOf(local.store, from)) {
    const state = recordState(local.store, id)
    if (state) keepLostText(local, from, state)
  }
}
