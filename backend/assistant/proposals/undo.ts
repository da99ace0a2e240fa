/*
 * Keeps the steps of a proposal under a random token and takes them back on request. The undo lies
 * in the assistant's memory, where undoActions finds it, checks its age and reverses all steps in
 * one store write. Items that were created go away, and changed ones get back the fields that
 * nobody touched since.
 */
import type { Basis } from '../../basis'
import { UserError } from '../../errors'
import { randomId } from '../../ids'
import { fromColumns } from '../../items/fields'
import { linkingIds } from '../../items/links'
import { findItem, type ItemRow } from '../../items/rows'
import { fieldsToTakeBack } from '../../items/take-back'
import { forgetItem, trashItem } from '../../items/trash'
import { changeItem, storeItem } from '../../items/write'
import type { AssistantMemory } from '../llm/memory'

type Needs = Basis & { assistant: AssistantMemory }

// What one proposal did.
export type Step =
  | { kind: 'created'; row: ItemRow }
  | { kind: 'changed'; before: ItemRow; after: ItemRow }
  | { kind: 'none' }

/**
 * `madeAt` comes from uptime(), so its age may only be measured against uptime() too.
 */
export interface Undo {
  steps: readonly Step[]
  madeAt: number
  isDone: boolean
}

/**
 * An undo exactly 30 minutes old still works, as only a greater age is refused.
 */
const TTL_MS = 30 * 60 * 1000

export function keepUndo({ assistant, uptime }: Needs, steps: readonly Step[]): string {
  const token = randomId(20)
  assistant.undos.set(token, { steps, madeAt: uptime(), isDone: false })
  return token
}

export function undoActions(context: Needs, token: string): void {
  const { assistant, emit, store, uptime } = context
  const undo = assistant.undos.get(token)
  // By these words the page knows that trying again is useless.
  if (!undo || uptime() - undo.madeAt > TTL_MS) throw new UserError('refusal.undoOver')
  // The age is checked first: a repeated request ends quietly within the 30 minutes and is refused
  // after them.
  if (undo.isDone) return
  store.write(() => {
    // Last step first, since a later one can build on an earlier one. The copy is needed because
    // reverse() works in place.
    for (const step of [...undo.steps].reverse()) {
      if (step.kind === 'created') removeCreated(context, step.row)
      else if (step.kind === 'changed') changeBack(context, step.before, step.after)
    }
  })
  // Set only after the write: if that throws, the same token can be tried again.
  undo.isDone = true
  emit('items:changed', {})
}

// What somebody worked on since lies in the trash.
function removeCreated(context: Basis, { id, updated_at }: ItemRow): void {
  const { store } = context
  const row = findItem(store, id)
  if (!row) return
  const isUntouched =
    row.updated_at === updated_at &&
    linkingIds(store, id).length === 0 &&
    !store.get('SELECT 1 FROM files WHERE item_id = ?', id)
  if (isUntouched) forgetItem(context, row)
  else trashItem(context, id)
}

// Fields that were changed again since stay as they are. What was deleted since gets its former ones
// in the trash, for whoever restores it.
function changeBack(context: Basis, before: ItemRow, after: ItemRow): void {
  const { store } = context
  // Asks nothing about deleted_at, so a row in the trash is found too and reaches the last branch.
  const now = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', before.id)
  if (!now) return
  const wanted = fieldsToTakeBack(now, before, after)
  if (wanted.length === 0) return
  if (!now.deleted_at) {
    changeItem(context, before.id, fromColumns(before, wanted))
    return
  }
  const former = Object.fromEntries(wanted.map(field => [field, before[field]]))
  const row = { ...now, ...former, updated_at: context.now().toISOString() }
  storeItem(context, now, row, { changed: new Set(wanted), body: undefined, keeps: true })
}
