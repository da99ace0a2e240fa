/*
 * Creates items and finds free titles for copies. createItem fills in what the payload left out,
 * inserts the row and then tells the pages. copyTitle only reads, and answers a title that no
 * undeleted item of the project has.
 */
import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemChannels } from '../../shared/channels/items'
import { createEmptyDiagramBody } from '../../shared/pages/diagram-body'
import { DEFAULT_ITEM_TITLES, type Item } from '../../shared/records'
import { dateTag, t } from '../../shared/translate'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { boardsOf } from '../kanban/boards'
import { findItem, toItem } from './rows'
import { insertItem, type NewItem } from './write'

export function createItem(context: Basis, payload: Creation): Item {
  const { id, source_item_id, prepend_note_date, ...given } = payload
  // A request repeated with the same id gets the item that is already there, with no second insert
  // and no event.
  const made = id === undefined ? undefined : findItem(context.store, id)
  if (made) return toItem(context, made)
  if (source_item_id !== undefined) {
    const source = findItem(context.store, source_item_id)
    // A source that no longer exists is let through; only a locked one is refused.
    if (source?.locked) {
      throw new UserError('refusal.lockedMove')
    }
  }
  const { type, project_id } = given
  // Unless all_day is given, an item without scheduled_at lasts all day and one with it does not.
  const item: NewItem = {
    ...given,
    source_item_id,
    title: given.title === '' ? DEFAULT_ITEM_TITLES[type] : given.title,
    status: given.status ?? boardsOf(context).firstColumn(project_id),
    priority: given.priority ?? getDefaultPriorityId(context.settings.get().priorities),
    all_day: given.all_day ?? given.scheduled_at === undefined,
    body: given.body ?? (type === 'diagram' ? createEmptyDiagramBody() : ''),
  }
  // Leaving the flag out counts as yes. Text bodies are passed over because the date is put in as
  // HTML.
  if (prepend_note_date !== false && type === 'note' && given.body_format !== 'text') {
    item.body = `<p>${dayText(context)}</p>${item.body}`
  }
  const row = insertItem(context, item, id === undefined ? {} : { id })
  context.emit('items:changed', { projectId: project_id })
  return toItem(context, row)
}

// With a number where something in the project is called so already.
export function copyTitle(
  { settings, store }: Pick<Basis, 'settings' | 'store'>,
  title: string,
  projectId: string,
): string {
  const { uiLocale } = settings.get()
  // Only those that can be meant: a project can have tens of thousands of pages.
  const sql =
    'SELECT title FROM items WHERE project_id = ? AND deleted_at IS NULL AND instr(title, ?) > 0'
  const taken = new Set(store.all<{ title: string }>(sql, projectId, title).map(row => row.title))
  let copy = t(uiLocale, 'itemDuplicate.copyTitle', { title })
  // The plain copy title is tried first; if it is taken, numbers follow from 2 until one is free.
  for (let number = 2; taken.has(copy); number++) {
    copy = t(uiLocale, 'itemDuplicate.nextCopyTitle', { title, number })
  }
  return copy
}

type Creation = ParsedPayloadOf<(typeof itemChannels)['items:create']>

function dayText({ now, settings }: Basis): string {
  const tag = dateTag(settings.get().uiLocale)
  return now().toLocaleDateString(tag, { day: 'numeric', month: 'long', year: 'numeric' })
}
