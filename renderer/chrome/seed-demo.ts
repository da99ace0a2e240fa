/*
 * Has the backend create demo data, reloads the workspace, switches to the default space and then
 * opens the project and item the backend named. A failing step skips the rest but undoes nothing
 * done before.
 */
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import { selectSpace } from '../projects'
import { refreshWorkspace, useAppStore } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'

// False: the user was told why.
export async function seedDemo(): Promise<boolean> {
  try {
    const { openProjectId, openItemId } = await invoke('demo:seed')
    await refreshWorkspace()
    await selectSpace(DEFAULT_SPACE_ID)
    const { openItem, setCurrentProjectId } = useAppStore.getState()
    setCurrentProjectId(openProjectId)
    openItem(openItemId)
    return true
  } catch (error) {
    useToastStore.getState().push(localizeIpcError(error, t('search.loadFailed')), 'error')
    return false
  }
}
