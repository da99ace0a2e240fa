/*
 * Gives the requests about folders inside a project as plain functions. Each hands on the promise
 * of `invoke` untouched: no store is changed here, so whoever shows folders has to take over the
 * answer.
 */
import type { PayloadOf } from '../../shared/channels/channel'
import type { itemFolderChannels } from '../../shared/channels/item-folders'
import { invoke } from '../ui'

/**
 * Looks the payload up in the channel's own definition, so the inputs below follow it without a
 * second declaration.
 */
type FolderPayload<Name extends keyof typeof itemFolderChannels> = PayloadOf<
  (typeof itemFolderChannels)[Name]
>

// The folders inside a project. What a request rejects with is told by its caller.
export const itemFolderOperations = {
  listItemFolders: (projectId: string) => invoke('item-folders:list', { project_id: projectId }),
  createItemFolder: (input: FolderPayload<'item-folders:create'>) =>
    invoke('item-folders:create', input),
  updateItemFolder: (input: FolderPayload<'item-folders:update'>) =>
    invoke('item-folders:update', input),
  deleteItemFolder: (projectId: string, id: string) =>
    invoke('item-folders:delete', { project_id: projectId, id }),
  reorderItemFolders: (input: FolderPayload<'item-folders:reorder'>) =>
    invoke('item-folders:reorder', input),
  moveItemFolder: (input: FolderPayload<'item-folders:move'>) => invoke('item-folders:move', input),
  // The folder travels as `id`, beside the project it belongs to.
  countItemsInItemFolder: (projectId: string, folderId: string) =>
    invoke('item-folders:count-items', { project_id: projectId, id: folderId }),
}
