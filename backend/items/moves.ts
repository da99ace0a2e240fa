/*
 * Moves an item between folders, projects and the board, and takes a move into the tree back on
 * request. Changes are written through changeOne and changeMany. moveToTree also keeps the rows
 * from before and after its change under a token, in a map that comes with the context.
 * undoMoveToTree needs that token while it lasts, and compares both rows with the item as it
 * stands now to choose the place and schedule fields it puts back.
 */
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemChannels } from '../../shared/channels/items'
import type { Item, ItemChange } from '../../shared/records'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import { randomId } from '../ids'
import { requireItemFolder } from '../item-folders/store'
import { boardsOf } from '../kanban/boards'
import { requireProject } from '../projects/store'
import type { ContentMap } from '../store/content-map'
import { changeMany, changeOne } from './changes'
import { fromColumns } from './fields'
import { sidebarRanks } from './order'
import { lastBoardRank, lastSidebarRank } from './places'
import { type ItemRow, readItem, requireItem } from './rows'
import { fieldsToTakeBack } from './take-back'
import { changeItem } from './write'

type Needs = Basis & { formerPlaces: ContentMap<string, FormerPlace> }

export const noSchedule: ItemChange = {
  due_date: null,
  due_end_date: null,
  scheduled_at: null,
  scheduled_end_at: null,
  all_day: true,
  recurrence: null,
}

export function moveToFolder(
  context: Basis,
  {
    item_id,
    folder_id,
    project_id,
    item_ids = [],
    left,
  }: ParsedPayloadOf<(typeof itemChannels)['items:move-to-folder']>,
): Item {
  const item = requireItem(context.store, item_id)
  // left is the place the caller takes the item from. If the item stands somewhere else by now, it
  // stays there and is returned as it is; without left the move goes ahead.
  const isElsewhere =
    left && (left.project_id !== item.project_id || left.folder_id !== item.sidebar_folder_id)
  if (isElsewhere) return readItem(context, item_id)
  const projectId = project_id ?? item.project_id
  requirePlace(context, projectId, folder_id)
  changeMany(context, () => {
    const order = { project_id: projectId, folder_id, item_ids }
    const changes = new Map<string, ItemChange>(sidebarRanks(context, order, item_id))
    const place = { project_id: projectId, sidebar_folder_id: folder_id }
    // The item was ranked above as a newcomer, though it doesn't stand in this place yet.
    // Spreading that entry keeps its rank; with empty item_ids there is none and only the place
    // changes.
    return changes.set(item_id, { ...changes.get(item_id), ...place })
  })
  return readItem(context, item_id)
}

export function setBoard(
  context: Basis,
  payload: { id: string; onBoard: boolean; clearSchedule?: boolean | undefined },
): Item {
  const item = requireItem(context.store, payload.id)
  // A copy, because the lines below write the board fields into it, and the shared constant would
  // keep them for later calls.
  const change: ItemChange = payload.clearSchedule ? { ...noSchedule } : {}
  if (payload.onBoard !== (item.on_board === 1)) {
    change.on_board = payload.onBoard
    if (payload.onBoard) {
      const boards = boardsOf(context)
      // The status survives if the project's board has a column for it. The rank is looked up
      // afterwards because it depends on the column chosen here.
      change.status = boards.hasColumn(item.project_id, item.status)
        ? item.status
        : boards.firstColumn(item.project_id)
      change.board_rank = lastBoardRank(context.store, item.project_id, change.status)
    }
  }
  return changeOne(context, item.id, change)
}

// What an undo puts back. Kept in memory only, so it ends with the program.
export interface FormerPlace {
  itemId: string
  slug: string
  before: ItemRow
  after: ItemRow
  endsAt: number
  undone?: { slugChanged: boolean }
}

/**
 * A token works up to and including its endsAt: made at uptime 1,000,000, it is refused after
 * 2,800,000.
 */
const UNDO_MS = 30 * 60 * 1000

export function moveToTree(
  context: Needs,
  payload: {
    id: string
    project_id: string
    folder_id: string | null
    clear_schedule?: boolean | undefined
    require_no_recurrence?: boolean | undefined
  },
) {
  const item = requireItem(context.store, payload.id)
  if (payload.require_no_recurrence && item.recurrence) {
    throw new UserError('refusal.recurringMove')
  }
  requirePlace(context, payload.project_id, payload.folder_id)
  const moved = changeOne(context, item.id, {
    on_board: false,
    project_id: payload.project_id,
    sidebar_folder_id: payload.folder_id,
    // Its old place in the tree counts only for the way back from the board.
    ...(item.on_board && {
      sidebar_rank: lastSidebarRank(context.store, payload.project_id, payload.folder_id),
    }),
    ...(payload.clear_schedule && noSchedule),
  })
  // The row is read again after the change, so that the undo can tell what this move did from
  // later edits.
  const undoToken = rememberPlace(context, item, requireItem(context.store, item.id))
  const hadSchedule = [item.due_date, item.due_end_date, item.scheduled_at, item.scheduled_end_at]
  return {
    item: moved,
    undoToken,
    effects: {
      leftBoard: item.on_board === 1,
      clearedSchedule: payload.clear_schedule === true && hadSchedule.some(value => value !== null),
      clearedRecurrence: payload.clear_schedule === true && item.recurrence !== null,
    },
  }
}

export function undoMoveToTree(context: Needs, token: string) {
  const former = context.formerPlaces.get(token)
  if (!former || former.endsAt < context.uptime()) throw new UserError('refusal.undoOver')
  // A repeated undo gets the current item with the slugChanged of the first one, and writes
  // nothing.
  if (former.undone) return { item: readItem(context, former.itemId), ...former.undone }

  const item = context.store.write(() => {
    const { after, before } = former
    const fields = fieldsToTakeBack(requireItem(context.store, before.id), before, after)
    const places = placeFields.filter(field => fields.includes(field))
    changeItem(context, before.id, fromColumns(before, places), { slug: former.slug })
    return readItem(context, former.itemId)
  })
  context.emit('items:changed', {})
  // Set only after the write, so an undo that throws can be tried again with the same token.
  former.undone = { slugChanged: item.slug !== former.slug }
  return { item, ...former.undone }
}

function rememberPlace(context: Needs, before: ItemRow, after: ItemRow): string {
  const places = context.formerPlaces
  const now = context.uptime()
  // Ended places are cleared out with each new move, which keeps old rows from piling up in
  // memory.
  for (const [token, place] of places) if (place.endsAt < now) places.delete(token)
  const token = randomId(20)
  const { id: itemId, slug } = before
  places.set(token, { itemId, slug, endsAt: now + UNDO_MS, before, after })
  return token
}

const placeFields = [
  'project_id',
  'sidebar_folder_id',
  'on_board',
  'status',
  'board_rank',
  'sidebar_rank',
  'due_date',
  'due_end_date',
  'scheduled_at',
  'scheduled_end_at',
  'all_day',
  'recurrence',
] as const

/**
 * A null folder is the top level of the project's tree, so there is no folder to look up.
 */
function requirePlace({ store }: Basis, projectId: string, folderId: string | null): void {
  requireProject(store, projectId)
  if (folderId !== null) requireItemFolder(store, projectId, folderId)
}
