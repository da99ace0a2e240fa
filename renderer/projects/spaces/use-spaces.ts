import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { ProjectFolder } from '../../../shared/records'
import { refreshWorkspace, useAppStore } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { folderOperations } from '../use-folders'
import { selectSpace } from './active-space'

// Each tells of its own failure. Once the backend has answered, the change is made: a list
// that can't be read afterwards is no reason to tell otherwise, or to let the user repeat it.
export const spaceOperations = {
  // Null: the user was told why.
  async createSpace(name: string): Promise<ProjectFolder | null> {
    try {
      const folder = await invoke('folders:create', { name })
      await refresh()
      await selectSpace(folder.id, await storedFolders())
      return folder
    } catch {
      toast(t('spaces.createFailed'), 'error')
      return null
    }
  },

  async renameSpace(id: string, name: string): Promise<void> {
    try {
      if (id === DEFAULT_SPACE_ID) {
        await invoke('settings:save', { defaultSpaceName: name })
        useAppStore.getState().setDefaultSpaceName(name)
      } else {
        await folderOperations.updateFolder({ id, name })
      }
      await refresh()
    } catch {
      toast(t('spaces.renameFailed'), 'error')
    }
  },

  async deleteSpace(spaceId: string, transferToSpaceId: string): Promise<void> {
    try {
      await invoke('spaces:delete', { spaceId, transferToSpaceId })
      if (useAppStore.getState().activeSpaceId === spaceId) {
        await selectSpace(transferToSpaceId, await storedFolders())
      }
      await refresh()
    } catch (error) {
      toast(localizeIpcError(error, t('spaces.deleteFailed')), 'error')
    }
  },
}

// The operations never change, so that effects can depend on them.
export function useSpaces() {
  return spaceOperations
}

const toast = useToastStore.getState().push

// The window itself shows that it could not read everything.
async function refresh(): Promise<void> {
  await refreshWorkspace().catch(() => {})
}

function storedFolders(): Promise<ProjectFolder[]> {
  return folderOperations.listFolders().catch(() => [])
}
