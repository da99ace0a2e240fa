import { z } from 'zod'
import {
  CappedFolderId,
  FolderCreatePayload,
  FolderMovePayload,
  FoldersReorderPayload,
  FolderUpdatePayload,
} from '../channel-payloads'
import type { ProjectFolder } from '../records'
import { request } from './channel'

export const folderChannels = {
  'folders:list': request().answers<ProjectFolder[]>(),
  'folders:create': request(FolderCreatePayload).answers<ProjectFolder>(),
  'folders:update': request(FolderUpdatePayload).answers<ProjectFolder>(),
  'folders:reorder': request(FoldersReorderPayload).answers<void>(),
  'folders:move': request(FolderMovePayload).answers<void>(),
  'folders:delete': request(z.object({ id: CappedFolderId })).answers<void>(),
}
