/*
 * Makes a second item out of a stored one and puts it next to the first. The fields are read back
 * from their column form, given to insertItem with a new title and the same body, and then the
 * whole list around the original is ordered anew. A schedule from the caller replaces the
 * original's own. Insertion and ordering share one store.write.
 */
import type { ScheduleSetPayload } from '../../shared/channel-payloads'
import type { Item } from '../../shared/records'
import { t } from '../../shared/translate'
import type { Context } from '../context'
import { UserError } from '../errors'
import { reorderBoard, reorderSidebar } from './order'
import { type ItemRow, readBody, readItem, requireItem } from './rows'
import { insertItem } from './write'

export function copyTitle({ settings }: Context, title: string): string {
  return t(settings.get().uiLocale, 'itemDuplicate.copyTitle', { title })
}

export function duplicateItem(context: Context, id: string, schedule?: ScheduleSetPayload): Item {
  const original = requireItem(context.store, id)
  // Checked before anything is written, so a refused copy leaves no trace.
  if (original.locked) {
    throw new UserError('Страница заблокирована — снимите замок, чтобы создать копию')
  }
  return context.store.write(() => {
    // The lock, the recurrence and both ranks are not handed over: the copy starts open, happens
    // once and gets a place of its own.
    const copy = insertItem(context, {
      ...copiedFields(original),
      ...(schedule ? scheduleFields(schedule) : ownSchedule(original)),
      title: copyTitle(context, original.title),
      body: readBody(context.store, id),
    })
    placeBehind(context, original, copy)
    context.emit('items:changed', { projectId: original.project_id })
    // Read again because placeBehind may have changed the rank since insertItem answered.
    return readItem(context, copy.id)
  })
}

function copiedFields(row: ItemRow) {
  return {
    type: row.type,
    project_id: row.project_id,
    body_format: row.body_format,
    status: row.status,
    priority: row.priority,
    labels: JSON.parse(row.labels) as NonNullable<Item['labels']>,
    checklist: JSON.parse(row.checklist) as NonNullable<Item['checklist']>,
    on_board: row.on_board === 1,
    sidebar_folder_id: row.sidebar_folder_id,
    base_font_size_px: row.base_font_size_px,
    layout_width: row.layout_width,
    language: row.language,
    lang_pinned: row.lang_pinned === 1,
  }
}

function ownSchedule(row: ItemRow) {
  return {
    due_date: row.due_date,
    due_end_date: row.due_end_date,
    scheduled_at: row.scheduled_at,
    scheduled_end_at: row.scheduled_end_at,
    all_day: row.all_day === 1,
  }
}

function scheduleFields(schedule: ScheduleSetPayload) {
  // A whole day takes the due date alone: neither an end date nor times of the original come
  // along.
  return schedule.all_day
    ? { all_day: true, due_date: schedule.due_date }
    : {
        all_day: false,
        scheduled_at: schedule.scheduled_at,
        scheduled_end_at: schedule.scheduled_end_at,
      }
}

// The newcomer stands last; it belongs right behind its original.
function placeBehind(context: Context, original: ItemRow, copy: ItemRow): void {
  // The list must be sorted as its readers see it, or reordering would shuffle the neighbours.
  // `board_rank IS NULL` is 0 for ranked cards and 1 for the rest, which puts those without a rank
  // last. `IS :folder` also matches null, the top of the tree, where `=` would find nothing.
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
  // With [a, b] and a copy of a, the index is 0 and the copy goes in at 1: [a, copy, b]. The copy
  // was filtered out before, so it can't stand there twice.
  ids.splice(ids.indexOf(original.id) + 1, 0, copy.id)
  if (original.on_board) reorderBoard(context, [{ status: original.status, item_ids: ids }])
  else {
    reorderSidebar(context, {
      project_id: original.project_id,
      folder_id: original.sidebar_folder_id,
      item_ids: ids,
    })
  }
}
