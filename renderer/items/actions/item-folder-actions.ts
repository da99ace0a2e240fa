/*
 * Carries out what the user does to a project's item folders, and refreshes the workspace after
 * each change that succeeds. Deletion takes two steps joined by a small store: the request puts
 * the folder there with the counts of what it holds, and the confirmed deletion acts on whatever
 * folder is stored. Moving warns about its own failure, while the other actions leave errors to
 * their caller.
 */
import { create } from 'zustand'
import type { AppChannels } from '../../../shared/channels'
import type { AnswerOf, PayloadOf } from '../../../shared/channels/channel'
import type { ProjectItemFolder } from '../../../shared/records'
import { warnOnFailure } from '../../projects'
import { refreshWorkspace } from '../../shell'
import { itemFolderOperations } from '../use-item-folders'

type Payload<Name extends keyof AppChannels> = PayloadOf<AppChannels[Name]>

export interface ItemFolderToDelete extends AnswerOf<AppChannels['item-folders:count-items']> {
  projectId: string
  id: string
}

// The folder whose deletion is asked about.
export const useItemFolderToDelete = create<{ folder: ItemFolderToDelete | null }>(() => ({
  folder: null,
}))

// The folders of a project's tree. What isn't caught here is told by the caller.
export const itemFolderActions = {
  async createItemFolder(
    projectId: string,
    name: string,
    parentId: string | null = null,
  ): Promise<ProjectItemFolder> {
    const input = { project_id: projectId, name, parent_id: parentId }
    const folder = await itemFolderOperations.createItemFolder(input)
    await refreshWorkspace()
    return folder
  },

  async renameItemFolder(projectId: string, id: string, name: string): Promise<void> {
    await itemFolderOperations.updateItemFolder({ project_id: projectId, id, name })
    await refreshWorkspace()
  },

  async reorderItemFolders(input: Payload<'item-folders:reorder'>): Promise<void> {
    await itemFolderOperations.reorderItemFolders(input)
    await refreshWorkspace()
  },

  moveItemFolder: (input: Payload<'item-folders:move'>) =>
    warnOnFailure('app.folderMoveFailed', async () => {
      // The refresh is inside the guarded part too, so its failure gives the same warning as that
      // of the move.
      await itemFolderOperations.moveItemFolder(input)
      await refreshWorkspace()
    }),

  async requestItemFolderDelete(projectId: string, id: string): Promise<void> {
    // Counted first: if this fails, nothing is stored and no question appears.
    const counts = await itemFolderOperations.countItemsInItemFolder(projectId, id)
    useItemFolderToDelete.setState({ folder: { projectId, id, ...counts } })
  },

  async deleteItemFolder(): Promise<void> {
    const { folder } = useItemFolderToDelete.getState()
    // Nothing is being asked about, for example because the overlays were closed.
    if (!folder) return
    await itemFolderOperations.deleteItemFolder(folder.projectId, folder.id)
    // Cleared after the deletion has succeeded, so a failed one leaves the question standing and
    // can be tried again.
    useItemFolderToDelete.setState({ folder: null })
    await refreshWorkspace()
  },
}
