/*
 * Defines the requests that list, create, change, order and delete project folders, with the
 * schemas that check their payloads. Folder ids go through a shared capped schema, and an order of
 * folders is checked as a whole list.
 */
import { z } from 'zod'
import { REORDER_FOLDERS_MAX_IDS } from '../limits'
import { CappedFolderId, failFastArray, orderedIdsOverflow, withPayloadCap } from '../payload-caps'
import type { ProjectFolder } from '../records'
import { request } from './channel'

// Folders are flat: only null is taken as a parent.
const FolderCreatePayload = z.object({ name: z.string(), parent_id: z.null().optional() })

/**
 * An absent field passes as absent, so the handler can tell it from one that was sent.
 */
const FolderUpdatePayload = z.object({
  id: CappedFolderId,
  name: z.string().optional(),
  parent_id: z.null().optional(),
})

/**
 * Counted from zero. The schema can't know how many folders there are, so an index past the end
 * still passes.
 */
export const position = z.int().min(0).optional()

/**
 * Unlike in create and update, `parent_id` must be sent here, as null; leaving it out is refused.
 */
const FolderMovePayload = z.object({
  id: CappedFolderId,
  parent_id: z.null(),
  index: position,
})

/**
 * A list that is too long and one that repeats an id are refused with different messages.
 */
export const folderOrder = withPayloadCap(
  failFastArray(CappedFolderId),
  orderedIdsOverflow(
    REORDER_FOLDERS_MAX_IDS,
    `папок в перестановке больше ${REORDER_FOLDERS_MAX_IDS}`,
    'идентификатор папки повторяется в перестановке',
  ),
)

const FoldersReorderPayload = z.object({
  folder_ids: folderOrder,
  // The one that the user has moved: the others keep the order that they have by now.
  dragged: CappedFolderId.optional(),
})

export const folderChannels = {
  'folders:list': request().answers<ProjectFolder[]>(),
  'folders:create': request(FolderCreatePayload).answers<ProjectFolder>(),
  'folders:update': request(FolderUpdatePayload).answers<ProjectFolder>(),
  'folders:reorder': request(FoldersReorderPayload).answers<void>(),
  'folders:move': request(FolderMovePayload).answers<void>(),
  'folders:delete': request(z.object({ id: CappedFolderId })).answers<void>(),
}
