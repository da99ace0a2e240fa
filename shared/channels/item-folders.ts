import { z } from 'zod'
import {
  CappedFolderId,
  ItemFolderCreatePayload,
  ItemFolderMovePayload,
  ItemFoldersReorderPayload,
  ItemFolderUpdatePayload,
  ProjectIdSchema,
} from '../channel-payloads'
import type { ProjectItemFolder } from '../records'
import { request } from './channel'

const one = z.object({ project_id: ProjectIdSchema, id: CappedFolderId })

export const itemFolderChannels = {
  'item-folders:list': request(z.object({ project_id: ProjectIdSchema })).answers<
    ProjectItemFolder[]
  >(),
  'item-folders:create': request(ItemFolderCreatePayload).answers<ProjectItemFolder>(),
  'item-folders:update': request(ItemFolderUpdatePayload).answers<ProjectItemFolder>(),
  'item-folders:reorder': request(ItemFoldersReorderPayload).answers<void>(),
  'item-folders:move': request(ItemFolderMovePayload).answers<void>(),
  'item-folders:count-items': request(one).answers<{ notes: number; diagrams: number }>(),
  'item-folders:delete': request(one).answers<void>(),
}
