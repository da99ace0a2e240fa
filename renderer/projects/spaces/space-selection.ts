import { SCOPE_ALL, type Scope } from '../../../shared/projects/scope'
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
  const { setActiveSpaceId, setActiveScope } = useAppStore.getState()
  setActiveSpaceId(spaceId)
  const { scope } = useScopeStore.getState()
  if (!isScopeInSpace(scope, spaceId, projects, folders)) setActiveScope(SCOPE_ALL)
  return true
}

function isScopeInSpace(
  scope: Scope,
  spaceId: string,
  projects: readonly Pick<Project, 'id' | 'folder_id'>[],
  folders: readonly ProjectFolder[],
): boolean {
  switch (scope.kind) {
    case 'all':
      return true
    case 'folder':
      return spaceIdOfFolder(scope.folderId, folders) === spaceId
    case 'project': {
      const project = projects.find(each => each.id === scope.projectId)
      return project !== undefined && spaceIdOfProject(project, folders) === spaceId
    }
  }
}
