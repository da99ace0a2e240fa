import type { Project } from '../../shared/records'
import { type Invoke, useAppStore } from '../shell'
import { translateCached as t } from '../ui'
import { findProject, useProjectsStore } from './projects-store'
import { resolveCreateProjectFolderId } from './spaces/default-space'

// A space without a project gets one when the first item is made there, the same that a
// new store begins with.
const fallbackProject = () => ({
  name: t('picker.addProject'),
  goal: t('projectModal.firstGoal'),
})

// `created` is true for the one caller whose request made the project.
export async function ensureFallbackProject(
  invoke: Invoke,
): Promise<{ project: Project; created: boolean }> {
  const spaceFolderId = resolveCreateProjectFolderId(useAppStore.getState().activeSpaceId)
  const slot = fallbackSlotKey(spaceFolderId)
  const { creating } = fallbackProjects
  const running = creating.get(slot)
  if (running) return { project: await running, created: false }
  const reusable = reusableFallbackProject(spaceFolderId)
  if (reusable) return { project: reusable, created: false }

  const creation = createFallbackProject(invoke, spaceFolderId)
  creating.set(slot, creation)
  try {
    return { project: await creation, created: true }
  } finally {
    if (creating.get(slot) === creation) creating.delete(slot)
  }
}

// The last one made for the space, unless it was archived, deleted or moved away since.
function reusableFallbackProject(spaceFolderId: string | null): Project | null {
  const id = fallbackProjects.lastCreated.get(fallbackSlotKey(spaceFolderId))
  const project = findProject(id)
  const isStillThere = project?.status === 'active' && (project.folder_id ?? null) === spaceFolderId
  return isStillThere ? project : null
}

async function createFallbackProject(
  invoke: Invoke,
  spaceFolderId: string | null,
): Promise<Project> {
  const project = await invoke('projects:create', {
    ...fallbackProject(),
    folder_id: spaceFolderId,
  })
  const { projects } = useProjectsStore.getState()
  if (!projects.some(each => each.id === project.id)) {
    // Not a whole list from the backend, so not `setProjects`.
    useProjectsStore.setState({ projects: [...projects, project] })
  }
  fallbackProjects.lastCreated.set(fallbackSlotKey(spaceFolderId), project.id)
  return project
}

// The project that is made when a space has none, by space: its creation while it runs,
// which simultaneous requests share, and the id of the last one made.
const fallbackProjects = {
  creating: new Map<string, Promise<Project>>(),
  lastCreated: new Map<string, string>(),
}

// No folder has such an id.
function fallbackSlotKey(spaceFolderId: string | null): string {
  return spaceFolderId ?? '\0root'
}
