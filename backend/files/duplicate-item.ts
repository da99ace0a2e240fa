import type { ScheduleSetPayload } from '../../shared/channels/item-payloads'
import { ANCHOR_ATTR } from '../../shared/editor/anchors'
import { newAnchorId } from '../../shared/items/uri'
import type { Item } from '../../shared/records'
import { scheduleWithoutSeries, withOwnDays } from '../../shared/schedule/occurrence-schedule'
import { buildClearSchedulePatch, type SchedulePatch } from '../../shared/schedule/schedule'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { beginAnew } from '../items/begin-anew'
import { copyTitle } from '../items/create'
import { fieldsWith, fromColumns } from '../items/fields'
import { linkingIds } from '../items/links'
import { reorderBoard, reorderSidebar } from '../items/order'
import { findItem, type ItemRow, readBody, readItem, requireItem } from '../items/rows'
import { insertItem, type NewItem } from '../items/write'
import { copyFiles } from './records'

// With a place it stands there, not behind its original.
export function duplicateItem(
  context: Basis,
  id: string,
  schedule?: ScheduleSetPayload,
  place?: Place,
): Item {
  const original = requireItem(context.store, id)
  if (original.locked) {
    throw new UserError('refusal.lockedCopy')
  }
  return context.store.write(() => {
    const copy = insertItem(context, {
      ...fromColumns(original, fieldsWith({ copied: true })),
      ...scheduleOfCopy(context, original, schedule),
      ...(schedule && beginAnew(context, original)),
      type: original.type,
      title: copyTitle(context, original.title, place?.project_id ?? original.project_id),
      body: copiedText(context, readBody(context.store, id)),
      ...place,
    })
    copyFiles(context.store, id, copy.id)
    const isInOtherColumn = original.on_board === 1 && copy.status !== original.status
    if (!place && !isInOtherColumn) placeBehind(context, original, copy)
    context.emit('items:changed', { projectId: copy.project_id })
    return readItem(context, copy.id)
  })
}

// The text of a copy. A sketch that one page alone shows belongs to it: drawn on in the copy, it must stay
// in the original as it was. A plan that several pages show is one for the copy, too. A page made from a
// template, which has a place, shares none.
export function copiedText(context: Basis, body: string, place?: Place): string {
  const { store } = context
  const shown = new Set(
    Array.from(body.matchAll(/ data-diagram-id="(d_\w+)"/g), ([, found = '']) => found),
  )
  return [...shown].reduce((copied, drawing) => {
    const row = findItem(store, drawing)
    const isOwn = place || linkingIds(store, drawing).length <= 1
    if (!row || row.locked || !isOwn) return copied
    return copied.replaceAll(
      `"${drawing}"`,
      `"${duplicateItem(context, drawing, undefined, place).id}"`,
    )
  }, withOwnHeadings(body))
}

// Its headings have names of their own, and the links between them lead to these: never into the original, and
// none that is meant for that leads here.
function withOwnHeadings(body: string): string {
  const names = new Map(
    Array.from(body.matchAll(HEADING), ([, name = '']) => [name, newAnchorId()] as const),
  )
  return body
    .replace(HEADING, (_, name) => ` ${ANCHOR_ATTR}="${names.get(name)}"`)
    .replace(LINK, (link, name) => (names.has(name) ? `<a href="#${names.get(name)}"` : link))
}

const HEADING = new RegExp(` ${ANCHOR_ATTR}="(\\w+)"`, 'g')
const LINK =
  /<a href="(?:zelkora:[^"#]*)?#(\w+)"(?: data-tip="[^"]*")?(?: data-zelkora-item-id="\w+")?(?: class="zelkora-item-link")?/g

type Place = Pick<NewItem, 'project_id' | 'sidebar_folder_id'>

// The copy of a series doesn't repeat: it has the day that the original shows, not its very first one. What
// lasts several days does so on a chosen one, too.
function scheduleOfCopy(
  { now }: Basis,
  { all_day, ...item }: ItemRow,
  chosen?: ScheduleSetPayload,
): SchedulePatch {
  const original = { ...item, all_day: all_day === 1 }
  return chosen
    ? withOwnDays(original, { ...buildClearSchedulePatch(), ...chosen })
    : scheduleWithoutSeries(original, now())
}

// The newcomer stands last; it belongs right behind its original.
function placeBehind(context: Basis, original: ItemRow, copy: ItemRow): void {
  const place = original.on_board
    ? `on_board = 1 AND status = :status ORDER BY board_rank IS NULL, board_rank, id`
    : `on_board = 0 AND sidebar_folder_id IS :folder ORDER BY sidebar_rank, id`
  const ids = context.store
    .all<{ id: string }>(
      `SELECT id FROM items WHERE deleted_at IS NULL AND project_id = :project AND ${place}`,
      original.on_board
        ? { project: original.project_id, status: original.status }
        : { project: original.project_id, folder: original.sidebar_folder_id },
    )
    .map(row => row.id)
    .filter(id => id !== copy.id)
  ids.splice(ids.indexOf(original.id) + 1, 0, copy.id)
  if (original.on_board)
    reorderBoard(context, { updates: [{ status: original.status, item_ids: ids }] })
  else {
    reorderSidebar(context, {
      project_id: original.project_id,
      folder_id: original.sidebar_folder_id,
      item_ids: ids,
    })
  }
}
