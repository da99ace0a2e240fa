/*
 * Changes the folders of projects, and reads the workspace again after each change that succeeds.
 * Deletion takes two steps: the request stores an id, and `deleteFolder` acts on the stored one.
 */
import { create } from 'zustand'
import type { AppChannels } from '../../../shared/channels'
import type { PayloadOf } from '../../../shared/channels/channel'
import { refreshWorkspace } from '../../shell'
import { folderOperations } from '../use-folders'
import { warnOnFailure } from './warn-on-failure'

// The folder of projects whose deletion is asked about.
export const useFolderToDelete = create<{ id: string | null }>(() => ({ id: null }))

// The folders that projects lie in.
export const folderActions = {
  async renameFolder(id: string, name: string): Promise<void> {
    await folderOperations.updateFolder({ id, name })
    await refreshWorkspace()
  },

  async reorderFolders(input: PayloadOf<AppChannels['folders:reorder']>): Promise<void> {
    await folderOperations.reorderFolders(input)
    await refreshWorkspace()
  },

  moveFolder: (id: string, parentId: string | null, index: number) =>
    warnOnFailure('app.folderMoveFailed', async () => {
      // Any parent is refused before a request is sent. Thrown inside `warnOnFailure`, it shows
      // the user a warning and still rejects for the caller.
      if (parentId !== null) throw new Error('Вложенные папки проектов больше не поддерживаются')
      await folderOperations.moveFolder({ id, parent_id: null, index })
      await refreshWorkspace()
    }),

  requestFolderDelete: (id: string) => useFolderToDelete.setState({ id }),

  async deleteFolder(): Promise<void> {
    const { id } = useFolderToDelete.getState()
    if (!id) return
    await folderOperations.deleteFolder(id)
    // Cleared only after the deletion succeeded: on failure the id stays, and the error goes to
    // the caller.
    useFolderToDelete.setState({ id: null })
    await refreshWorkspace()
  },
}
