/*
 * Declares the requests on the folders inside a project. Every payload names the project beside
 * the folder ids, and its id must pass both the length cap and the slug pattern.
 */
import { z } from 'zod'
import { CappedFolderId, CappedProjectId } from '../payload-caps'
import { SLUG_ID_RE } from '../projects/spaces'
import type { ProjectItemFolder } from '../records'
import { request } from './channel'
import { folderOrder, position } from './folders'

// A project id stands in addresses too.
const ProjectIdSchema = CappedProjectId.regex(SLUG_ID_RE, 'Недопустимый идентификатор проекта')

const ItemFolderCreatePayload = z.object({
  project_id: ProjectIdSchema,
  name: z.string(),
  parent_id: CappedFolderId.nullable().optional(),
})

/**
 * Renames only: `z.object` drops keys it doesn't know, so a `parent_id` sent here is lost. A new
 * parent goes through the move payload.
 */
const ItemFolderUpdatePayload = z.object({
  project_id: ProjectIdSchema,
  id: CappedFolderId,
  name: z.string().optional(),
})

const ItemFoldersReorderPayload = z.object({
  project_id: ProjectIdSchema,
  folder_ids: folderOrder,
  dragged: CappedFolderId.optional(),
})

/**
 * `parent_id` may be null but not absent, unlike in the create payload: a move has to say where it
 * goes.
 */
const ItemFolderMovePayload = z.object({
  project_id: ProjectIdSchema,
  target_project_id: ProjectIdSchema.optional(),
  id: CappedFolderId,
  parent_id: CappedFolderId.nullable(),
  index: position,
})

/**
 * Shared by the count and the delete, so a page can ask about a folder and then delete it with the
 * same payload.
 */
const one = z.object({ project_id: ProjectIdSchema, id: CappedFolderId })

export const itemFolderChannels = {
  'item-folders:list': request(z.object({ project_id: ProjectIdSchema })).answers<
    ProjectItemFolder[]
  >(),
  'item-folders:create': request(ItemFolderCreatePayload).answers<ProjectItemFolder>(),
  'item-folders:update': request(ItemFolderUpdatePayload).answers<ProjectItemFolder>(),
  'item-folders:reorder': request(ItemFoldersReorderPayload).answers<void>(),
  'item-folders:move': request(ItemFolderMovePayload).answers<void>(),
  // `folders`: those below it, however deep, and `pages`: what lies in these.
  'item-folders:count-items': request(one).answers<{
    notes: number
    diagrams: number
    folders: number
    pages: number
  }>(),
  'item-folders:delete': request(one).answers<void>(),
}
