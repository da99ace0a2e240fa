/*
 * Sends each folder operation over its own `folders:` channel and hands on the backend's answer.
 * Nothing is cached or patched here, and a failure reaches the caller as a rejected promise.
 */
import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { ProjectFolder } from '../../shared/records'
import { invoke } from '../ui'

/**
 * Takes only names of declared folder channels, so a mistyped name fails to compile.
 */
type FolderPayload<Name extends `folders:${string}` & keyof AppChannels> = PayloadOf<
  AppChannels[Name]
>

// The folders that projects lie in. Every root folder is a space.
export const folderOperations = {
  listFolders: (): Promise<ProjectFolder[]> => invoke('folders:list'),
  updateFolder: (input: FolderPayload<'folders:update'>): Promise<ProjectFolder> =>
    invoke('folders:update', input),
  deleteFolder: (id: string): Promise<void> => invoke('folders:delete', { id }),
  reorderFolders: (input: FolderPayload<'folders:reorder'>): Promise<void> =>
    invoke('folders:reorder', input),
  moveFolder: (input: FolderPayload<'folders:move'>): Promise<void> =>
    invoke('folders:move', input),
}
