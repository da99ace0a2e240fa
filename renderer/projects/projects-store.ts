import { create } from 'zustand'
import type { Project } from '../../shared/records'
import { keepUnchanged } from '../shell'
import { useLastUsedStore } from './last-used-store'

interface ProjectsStore {
  // Active and archived ones, as the backend listed them.
  projects: readonly Project[]
  loading: boolean
  // A list was stored since the page loaded.
  bootstrapped: boolean
  setProjects(projects: readonly Project[]): void
  setLoading(loading: boolean): void
}

export const useProjectsStore = create<ProjectsStore>(set => ({
  projects: [],
  loading: false,
  bootstrapped: false,
  setProjects: projects =>
    set(state => ({ projects: keepUnchanged(state.projects, projects), bootstrapped: true })),
  setLoading: loading => set({ loading }),
}))

// Together with the project's space, so that each space offers its own last project.
export function rememberActiveProject(projectId: string): void {
  const project = findProject(projectId)
  useLastUsedStore.getState().rememberProject(projectId, project?.folder_id ?? null)
}

export function activeProjects<P extends Pick<Project, 'status'>>(projects: readonly P[]): P[] {
  return projects.filter(project => project.status === 'active')
}

export function findProject(id: string | null | undefined): Project | undefined {
  return useProjectsStore.getState().projects.find(project => project.id === id)
}
