import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemChannels } from '../../shared/channels/items'
import { createEmptyDiagramBody } from '../../shared/pages/diagram-body'
import { DEFAULT_ITEM_TITLES, type Item } from '../../shared/records'
import type { Context, HandlersOf } from '../context'
import { UserError } from '../errors'
import { boardsOf } from '../kanban/boards'
import { changeMany, changeOne } from './changes'
import { discardDraft } from './drafts'
import { duplicateItem } from './duplicate'
import { contentFields } from './fields'
import { itemLinkRows, linkGraph } from './link-graph'
import { listItems, recentItems } from './lists'
import { lockItem, unlockItem } from './locks'
import { moveToFolder, moveToTree, setBoard, undoMoveToTree } from './moves'
import { reorderBoard, reorderSidebar } from './order'
import { purgeAtOnce } from './purge-at-once'
import { resolveItemRef } from './refs'
import { findItem, isGated, PAGE_LOCKED, requireItem, toItem } from './rows'
import { deleteItem, listTrash, restoreDeletion, restoreFromTrash } from './trash'
import { insertItem, type NewItem } from './write'

export const itemHandlers: HandlersOf<typeof itemChannels> = {
  'items:list': (payload, context) => listItems(context, payload?.projectId),

  'items:get': ({ id }, context) => {
    const row = findItem(context.store, id)
    return row ? toItem(context, row) : null
  },

  'items:create': (payload, context) => createItem(context, payload),

  'items:update': ({ id, ...change }, context) => {
    const item = requireItem(context.store, id)
    if (isGated(context, item) && contentFields.some(field => change[field] !== undefined)) {
      throw new UserError(PAGE_LOCKED)
    }
    if (change.body_format !== undefined && change.body === undefined) {
      throw new UserError('Формат страницы меняется только вместе с её текстом')
    }
    return changeOne(context, id, change)
  },

  'items:update-many': ({ updates }, context) =>
    changeMany(context, () => updates.map(({ id, patch }) => [id, patch])).map(({ row }) =>
      toItem(context, row),
    ),

  'items:move': ({ id, status }, context) => changeOne(context, id, { status }),

  'items:complete': ({ id }, context) => {
    const item = requireItem(context.store, id)
    return changeOne(context, id, { status: boardsOf(context).doneColumn(item.project_id) })
  },

  'items:complete-many': ({ ids }, context) => {
    const boards = boardsOf(context)
    const doneColumn = (id: string) => boards.doneColumn(requireItem(context.store, id).project_id)
    return changeMany(context, () => ids.map(id => [id, { status: doneColumn(id) }])).map(
      ({ row }) => toItem(context, row),
    )
  },

  'items:reorder': ({ updates }, context) => reorderBoard(context, updates),
  'items:reorder-sidebar': (payload, context) => reorderSidebar(context, payload),
  'items:move-to-folder': (payload, context) => moveToFolder(context, payload),
  'items:set-board': (payload, context) => setBoard(context, payload),
  'items:move-to-tree': (payload, context) => moveToTree(context, payload),
  'items:undo-move-to-tree': ({ token }, context) => undoMoveToTree(context, token),
  'items:duplicate': ({ id, schedule }, context) => duplicateItem(context, id, schedule),
  'items:discard-draft': ({ id }, context) => discardDraft(context, id),
  'items:delete': ({ id }, context) => deleteItem(context, id),
  'items:restore-deleted': ({ undoId }, context) => restoreDeletion(context, undoId),
  'items:trash-list': (_payload, context) => listTrash(context),
  'items:trash-restore': ({ id }, context) => restoreFromTrash(context, id),
  'items:trash-purge': ({ id }, context) => purgeAtOnce(context, id),
  'items:trash-empty': (_payload, context) => purgeAtOnce(context, null),
  'items:lock': ({ id }, context) => lockItem(context, id),
  'items:unlock': (payload, context) => unlockItem(context, payload),
  'items:recent': (payload, context) => recentItems(context, payload),
  'items:backlinks': ({ id }, context) => itemLinkRows(context, id),
  'items:link-graph': ({ id }, context) => linkGraph(context, id),
  'items:resolve-ref': ({ ref }, context) => resolveItemRef(context.store, ref),
}

function createItem(context: Context, payload: Creation): Item {
  const { source_item_id, prepend_note_date, ...given } = payload
  if (source_item_id !== undefined) {
    const source = findItem(context.store, source_item_id)
    if (source?.locked) {
      throw new UserError('Страница заблокирована — снимите замок, чтобы переносить её содержимое')
    }
  }
  const { type, project_id } = given
  const item: NewItem = {
    ...given,
    source_item_id,
    title: given.title === '' ? DEFAULT_ITEM_TITLES[type] : given.title,
    status: given.status ?? boardsOf(context).firstColumn(project_id),
    priority: given.priority ?? getDefaultPriorityId(context.settings.get().priorities),
    all_day: given.all_day ?? given.scheduled_at === undefined,
    body: given.body ?? (type === 'diagram' ? createEmptyDiagramBody() : ''),
  }
  if (prepend_note_date !== false && type === 'note' && given.body_format !== 'text') {
    item.body = `<p>${dayText(context)}</p>${item.body}`
  }
  const row = insertItem(context, item)
  context.emit('items:changed', { projectId: project_id })
  return toItem(context, row)
}

type Creation = ParsedPayloadOf<(typeof itemChannels)['items:create']>

function dayText({ now, settings }: Context): string {
  const locale = settings.get().uiLocale === 'en' ? 'en-GB' : 'ru-RU'
  return now().toLocaleDateString(locale, { day: 'numeric', month: 'long', year: 'numeric' })
}
