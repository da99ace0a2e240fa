import { flushSync } from 'react-dom'
import type { Scope } from '../../../shared/projects/scope'
import { spaceIdOfFolder, spaceIdOfProject } from '../../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../../shared/records'
import { type Invoke, useAppStore, useScopeStore } from '../../shell'
import { translateCached, useToastStore } from '../../ui'

export interface SpaceSelectionContext {
  invoke: Invoke
  projects: readonly Project[]
  folders: readonly ProjectFolder[]
}

// False: the choice could not be stored, and nothing changed.
export async function applySpaceSelection(
  spaceId: string,
  { invoke, projects, folders }: SpaceSelectionContext,
): Promise<boolean> {
  try {
    await invoke('settings:save', { activeSpaceId: spaceId })
  } catch {
    useToastStore.getState().push(translateCached('spaces.switchFailed'), 'error')
    return false
  }
  const { leaveScope, setActiveSpaceId } = useAppStore.getState()
  // With its tabs: the next letter would still go into a page of the former space.
  flushSync(() => {
    setActiveSpaceId(spaceId)
    const { scope } = useScopeStore.getState()
    if (scope.kind !== 'all' && spaceIdOfScope(scope, projects, folders) !== spaceId) leaveScope()
  })
  return true
}

// Null: it lies in no space, or in none that is known.
export function spaceIdOfScope(
  scope: Scope,
  projects: readonly Pick<Project, 'id' | 'folder_id'>[],
  folders: readonly ProjectFolder[],
): string | null {
  switch (scope.kind) {
    case 'all':
      return null
    case 'folder':
      return spaceIdOfFolder(scope.folderId, folders)
    case 'project': {
      const project = projects.find(({ id }) => id === scope.projectId)
      return project ? spaceIdOfProject(project, folders) : null
    }
  }
}
