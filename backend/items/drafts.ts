/*
 * Judges whether an item still holds nothing of its user's, and removes it only then. The row
 * comes from findItem, isUntouched weighs it, and forgetItem gets it last. A missing or used item
 * is answered with a reason, not an error.
 */
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { DEFAULT_ITEM_TITLES } from '../../shared/records'
import type { Basis } from '../basis'

import { linkingIds } from './links'
import { findItem, type ItemRow, readBody } from './rows'
import { forgetItem } from './trash'

// Removes a new page or diagram that its user left without writing anything. The
// page judges by title and text alone; whatever else hangs on the item keeps it.
export function discardDraft(
  context: Basis,
  id: string,
): { discarded: boolean; reason?: 'not-found' | 'not-blank' } {
  const row = findItem(context.store, id)
  if (!row) return { discarded: false, reason: 'not-found' }
  if (!isUntouched(context, row)) return { discarded: false, reason: 'not-blank' }
  forgetItem(context, row)
  return { discarded: true }
}

export function isUntouched({ store }: Pick<Basis, 'store'>, row: ItemRow): boolean {
  const schedule = [row.due_date, row.due_end_date, row.scheduled_at, row.scheduled_end_at]
  // The chain stops at the first no, so the queries for links, files and named versions run only
  // for a row that has passed everything before them.
  return (
    isDefaultTitle(row.type, row.title) &&
    isBlankBody(row, readBody(store, row.id)) &&
    row.on_board === 0 &&
    row.locked === 0 &&
    row.labels === '[]' &&
    row.checklist === '[]' &&
    row.recurrence === null &&
    schedule.every(value => value === null) &&
    linkingIds(store, row.id).length === 0 &&
    !store.get('SELECT 1 FROM files WHERE item_id = ?', row.id) &&
    !store.get(`SELECT 1 FROM item_versions WHERE item_id = ? AND kind = 'named'`, row.id)
  )
}

// The name that an item has until its user gives it one.
export function isDefaultTitle(type: ItemRow['type'], title: unknown): boolean {
  if (typeof title !== 'string') return false
  // A title counts as default in either wording, and spaces around it don't matter: ' New page '
  // still passes for a note.
  return [DEFAULT_ITEM_TITLES[type], englishTitles[type]].includes(title.trim())
}

function isBlankBody(row: ItemRow, body: string): boolean {
  if (row.type !== 'diagram') return isBlankPageBody(body)
  const scene = parseDiagramItemBody(body)
  // A drawing in the legacy form, or one that could only be read tolerantly, counts as written on,
  // so it is kept.
  if (scene.kind === 'legacy' || scene.tolerant) return false
  // No elements at all pass too, and so do elements that are all marked deleted. One entry that
  // isn't an object keeps the diagram.
  return scene.payload.elements.every(
    element =>
      typeof element === 'object' &&
      element !== null &&
      'isDeleted' in element &&
      element.isDeleted === true,
  )
}

export function isBlankPageBody(body: string): boolean {
  const text = body.trim()
  return text === '' || text === '<p><br></p>'
}

const englishTitles = { note: 'New page', diagram: 'New diagram', task: 'New task' }
