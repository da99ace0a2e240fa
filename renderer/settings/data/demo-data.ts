/*
 * Adds, measures and removes the demo projects through backend requests and tells the user the
 * outcome in toasts. Errors are caught here, so callers can await the functions without a catch of
 * their own. The numbers of readDemoStats are there to be confirmed before removeDemo runs, which
 * doesn't ask again.
 */
import type { DemoStats } from '../../../shared/channels/demo'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import { leaveProjects, selectSpace } from '../../projects'
import { flushPendingEditorSaves, refreshWorkspace } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'

const toast = useToastStore.getState().push

export async function addDemo(): Promise<void> {
  try {
    await invoke('demo:seed')
    await refreshWorkspace()
    // Comes after the refresh, so that the workspace knows the seeded projects when their space is
    // selected.
    await selectSpace(DEFAULT_SPACE_ID)
    toast(t('settings.demoAdded'))
  } catch (error) {
    toast(localizeIpcError(error, t('search.loadFailed')), 'error')
  }
}

// What would go. Null: it can't be said yet, and the user was told why.
export async function readDemoStats(): Promise<DemoStats | null> {
  // The await inside the try matters: without it a refused demo:stats would pass the catch by and
  // reach the caller.
  try {
    // By what he has just typed the user makes a project his own.
    if (await flushPendingEditorSaves()) return await invoke('demo:stats')
    toast(t('editorOpen.unsavedFlushWarn'), 'warn')
  } catch (error) {
    toast(localizeIpcError(error, t('search.loadFailed')), 'error')
  }
  return null
}

export async function removeDemo(): Promise<void> {
  try {
    const { removedIds, trashedItems, failed } = await invoke('demo:remove')
    leaveProjects(removedIds)
    toast(t('settings.demoRemoved', { projects: removedIds.length, items: trashedItems }))
    // A removal may succeed in part: what went is told above, what stayed is named here.
    if (failed.length > 0) {
      const names = failed.map(({ name }) => name).join(', ')
      toast(t('settings.demoRemoveFailed', { names }), 'error')
    }
    await refreshWorkspace()
  } catch (error) {
    toast(localizeIpcError(error, t('search.loadFailed')), 'error')
  }
}
