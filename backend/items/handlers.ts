/*
 * Answers the requests of the item channels. Short ones go straight to the function that does the
 * work; the update of an item is put together here, since a page may send it from a state that is
 * no longer the stored one. There the order matters: first the text is completed and a lost item
 * brought back, then lists are merged, then lock and format are checked, and only then is anything
 * changed. The content maps in the context carry what one request leaves for a later one.
 */
import type { itemChannels } from '../../shared/channels/items'
import { CappedBody } from '../../shared/payload-caps'
import { BEGINNING_WANTED, textMark } from '../../shared/text/text-mark'
import type { Cleaner } from '../attachments/cleaner'
import { emptyTrash, purgeAtOnce } from '../attachments/purge-at-once'
import type { Basis, HandlersOf } from '../basis'
import { CodedRefusal, UserError } from '../errors'
import { copiedText, duplicateItem } from '../files/duplicate-item'
import { boardsOf, remainingColumn } from '../kanban/boards'
import { lockItem, unlockItem } from '../page-locks/page-locks'
import type { ContentMap } from '../store/content-map'
import { bringBack, bringProject } from '../sync/bring-back'
import { type LastWriter, withUnseenText } from '../sync/conflicts'
import { closeVersion } from '../versions/keep'
import { changeMany, changeOne } from './changes'
import { createItem } from './create'
import { discardDraft } from './drafts'
import { contentFields } from './fields'
import { itemLinkRows, linkGraph } from './link-graph'
import { recentItems } from './lists'
import type { FormerPlace } from './moves'
import { moveToFolder, moveToTree, setBoard, undoMoveToTree } from './moves'
import { reorderBoard, reorderSidebar } from './order'
import type { PurgedItems } from './purged-items'
import { resolveItemRef } from './refs'
import { findItem, isGated, readBody, requireItem, toItem } from './rows'
import type { Summaries } from './summaries'
import { takenBack } from './take-back'
import { deleteItem, listTrash, restoreDeletion, restoreFromTrash } from './trash'
import { withUnseenLists } from './unseen-changes'

type Needs = Basis & {
  cleaner: Cleaner
  formerPlaces: ContentMap<string, FormerPlace>
  lastWriters: ContentMap<string, LastWriter>
  purgedItems: PurgedItems
  summaries: Summaries
}

export const itemHandlers: HandlersOf<typeof itemChannels, Needs> = {
  'items:list': (payload, { summaries }) =>
    summaries.list(payload?.projectId || null, payload?.first),

  'items:get': ({ id }, context) => {
    const row = findItem(context.store, id)
    return row ? toItem(context, row) : null
  },

  'items:create': ({ from_template, ...item }, context) => {
    const { body, project_id, sidebar_folder_id } = item
    // The text is rewritten for the project and folder that the new page goes to, so this has to
    // happen before createItem stores it.
    if (from_template && body) {
      item.body = copiedText(context, body, { project_id, sidebar_folder_id })
    }
    return createItem(context, item)
  },

  'items:update': (
    { id, began, began_from, began_text, body_end, left, ...all },
    context,
    sender,
  ) => {
    // A page may send only the beginning of its text and say how many characters at the end stay.
    // With 'abcdef' stored, a body of 'abX' and a body_end of 2 give 'abXef'.
    if (body_end !== undefined) {
      const stored = readBody(context.store, id)
      // The stored end fits only the text that the page went on from. If the marks differ, the
      // page is told by a code that its beginning is wanted, and nothing is joined.
      if (textMark(stored) !== began_from) throw new CodedRefusal(BEGINNING_WANTED)
      // Parsed once more because the request carried just a part: the limit has to hold for the
      // whole.
      all.body = CappedBody.parse((all.body ?? '') + stored.slice(-body_end))
    }
    // Only a save that says what it began from, by text or checklist, may bring an item back. It
    // runs before requireItem, which would otherwise refuse the missing item.
    const isWritten = began_from !== undefined || began?.checklist !== undefined
    if (isWritten) bringBack(context, id, all, sender)
    const item = requireItem(context.store, id)
    const wanted = left ? takenBack(item, all, left) : all
    if (left && wanted.status !== undefined) {
      // The column is looked for in the project that the item is going to, or in its present one
      // if the change names none.
      const projectId = wanted.project_id ?? item.project_id
      wanted.status = remainingColumn(context, projectId, wanted.status)
    }
    const { project_id, ...kept } = wanted
    // The save of a text names its project only for a page that has to be made again.
    const change = withUnseenLists(item, began_from === undefined ? wanted : kept, began)
    // Asked after the lists are merged, of the change that would really be written. An empty text
    // counts as content too, since only undefined means untouched; a new title passes.
    if (isGated(context, item) && contentFields.some(field => change[field] !== undefined)) {
      throw new UserError('refusal.pageLocked')
    }
    // A format says how to read a text, so it may not change under a text that stays.
    if (change.body_format !== undefined && change.body === undefined) {
      throw new UserError('refusal.formatWithoutText')
    }
    // Without a text there is no writer to remember and nothing to join.
    if (change.body === undefined) return changeOne(context, id, change)
    const { lastWriters, store } = context
    return store.write(() => {
      // Fetched before the entry is replaced below, or each page would find itself as the last
      // writer.
      const writer = lastWriters.get(id)
      // Who doesn't say what he went on from may not know what another page has written.
      if (began_from === undefined && writer && writer.pageId !== sender.id) {
        closeVersion(context, item)
      }
      // With a body_end the mark was already found equal above, so there is no unseen text left to
      // join.
      const text =
        began_from === undefined || body_end !== undefined
          ? change
          : withUnseenText(context, item, change, { mark: began_from, text: began_text }, sender)
      const sent = change.body ?? ''
      // The body differs from the one sent only if withUnseenText has worked something in. What
      // was sent and what it began from are then kept with the writer.
      const isJoined = began_from !== undefined && text.body !== change.body
      const joined = isJoined ? { text: sent, beginning: began_from } : null
      // The mark is that of the sent text, not of the joined one, as that is what the page has
      // before it.
      lastWriters.set(id, { pageId: sender.id, mark: textMark(sent), joined })
      const stored = changeOne(context, id, text)
      // The page has it.
      return body_end === undefined ? stored : { ...stored, body: undefined }
    })
  },

  'items:update-many': ({ updates }, context) => {
    // Each patch is merged with the lists of its own item, just as in a single update.
    const changeOf = ({ id, patch, began }: (typeof updates)[number]) =>
      [id, withUnseenLists(requireItem(context.store, id), patch, began)] as const
    return changeMany(context, () => updates.map(changeOf)).map(({ row }) => toItem(context, row))
  },

  'items:move': ({ id, status }, context) => changeOne(context, id, { status }),

  'items:complete': ({ id }, context) => {
    const item = requireItem(context.store, id)
    // The done column belongs to the project of the item, so it can't be a fixed name.
    return changeOne(context, id, { status: boardsOf(context).doneColumn(item.project_id) })
  },

  'items:complete-many': ({ ids }, context) => {
    const boards = boardsOf(context)
    // Items of several projects may come in one request; each gets the done column of its own.
    const doneColumn = (id: string) => boards.doneColumn(requireItem(context.store, id).project_id)
    return changeMany(context, () => ids.map(id => [id, { status: doneColumn(id) }])).map(
      ({ row }) => toItem(context, row),
    )
  },

  'items:reorder': (order, context) => reorderBoard(context, order),
  'items:reorder-sidebar': (payload, context) => reorderSidebar(context, payload),
  'items:move-to-folder': (payload, context) => moveToFolder(context, payload),
  'items:set-board': (payload, context) => setBoard(context, payload),
  'items:move-to-tree': (payload, context) => moveToTree(context, payload),
  'items:undo-move-to-tree': ({ token }, context) => undoMoveToTree(context, token),
  'items:duplicate': ({ id, schedule }, context) => duplicateItem(context, id, schedule),
  'items:discard-draft': ({ id }, context) => discardDraft(context, id),
  'items:delete': ({ id }, context) => deleteItem(context, id),
  'items:restore-deleted': ({ undoId }, context) => restoreDeletion(context, undoId, bringProject),
  'items:trash-list': (_payload, context) => listTrash(context),
  'items:trash-restore': ({ id }, context) => restoreFromTrash(context, id, bringProject),
  'items:trash-purge': ({ id }, context, sender) => purgeAtOnce(context, id, sender),
  'items:trash-empty': (_payload, context, sender) => emptyTrash(context, sender),
  'items:lock': ({ id }, context) => lockItem(context, id),
  'items:unlock': (payload, context) => unlockItem(context, payload),
  'items:recent': (payload, context) => recentItems(context, payload),
  'items:backlinks': ({ id }, context) => itemLinkRows(context, id),
  'items:link-graph': ({ id }, context) => linkGraph(context, id),
  'items:resolve-ref': ({ ref }, context) => resolveItemRef(context.store, ref),
}
