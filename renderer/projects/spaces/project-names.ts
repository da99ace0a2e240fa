import { spaceIdOfProject } from '../../../shared/projects/spaces'
import type { Project } from '../../../shared/records'
import { useProjectsStore } from '../projects-store'
import { useActiveSpace } from './active-space'

// How projects of all spaces are told apart: beside the name that one of another space has, too, stands
// its own space.
export function useProjectNames(): (project: Pick<Project, 'name' | 'folder_id'>) => string {
  const { spaces, workspaceFolders } = useActiveSpace()
  const projects = useProjectsStore(state => state.projects)
  return project => {
    const { name } = project
    const spaceId = spaceIdOfProject(project, workspaceFolders)
    const hasNamesake = projects.some(
      other => other.name === name && spaceIdOfProject(other, workspaceFolders) !== spaceId,
    )
    const space = hasNamesake && spaces.find(({ id }) => id === spaceId)
    return space ? `${name} · ${space.name}` : name
  }
}
