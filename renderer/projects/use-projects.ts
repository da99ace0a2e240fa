import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import { normalizeProjectColor } from '../../shared/projects/colors'
import { filterLabelFromPalette, normalizeLabelPalette } from '../../shared/projects/label-palette'
import type { Project } from '../../shared/records'
import { invoke } from '../ui'
import { findProject, useProjectsStore } from './projects-store'

type ProjectPayload<Name extends `projects:${string}` & keyof AppChannels> = PayloadOf<
  AppChannels[Name]
>

// Every change ends with a fresh list, so that order and values are the backend's.
export const projectOperations = {
  fetchProjects,

  async createProject(input: ProjectPayload<'projects:create'>): Promise<Project> {
    const project = await invoke('projects:create', input)
    // The project exists, also when the list can't be read now: another try would make a second
    // one.
    await fetchProjects().catch(error => console.error('[projects]', error))
    return project
  },

  async updateProject({ began, ...input }: ProjectPayload<'projects:update'>): Promise<Project> {
    const before = findProject(input.id)
    const change = before ? withoutKnown(input, before) : input
    const palette = before &&
      input.label_palette && { label_palette: normalizeLabelPalette(before.label_palette) }
    // A new label shows at once. After a failure it stays until the next list.
    if (input.label_palette) patchProject(input.id, { label_palette: input.label_palette })
    const project = await invoke('projects:update', {
      ...change,
      ...((began || palette) && { began: { ...began, ...palette } }),
    })
    await fetchProjects()
    return project
  },

  async archiveProject(id: string): Promise<void> {
    await invoke('projects:archive', { id })
    await fetchProjects()
  },

  async unarchiveProject(id: string): Promise<void> {
    await invoke('projects:unarchive', { id })
    await fetchProjects()
  },

  async moveProjectToFolder(id: string, folderId: string | null): Promise<void> {
    const before = findProject(id)?.folder_id ?? null
    patchProject(id, { folder_id: folderId })
    try {
      await invoke('projects:update', { id, folder_id: folderId })
    } catch (error) {
      // Only this project goes back, and only if it wasn't moved again meanwhile.
      if (findProject(id)?.folder_id === folderId) patchProject(id, { folder_id: before })
      throw error
    }
    await fetchProjects()
  },

  async reorderProjects(input: ProjectPayload<'projects:reorder'>): Promise<void> {
    await invoke('projects:reorder', input)
    await fetchProjects()
  },

  async removeProjectLabel(projectId: string, labelName: string): Promise<Project> {
    const palette = normalizeLabelPalette(findProject(projectId)?.label_palette)
    patchProject(projectId, { label_palette: filterLabelFromPalette(palette, labelName) })
    const project = await invoke('projects:remove-label', { projectId, labelName })
    // The label is gone, also when the list can't be read now.
    await fetchProjects().catch(error => console.error('[projects]', error))
    return project
  },

  countProjectItems(id: string): Promise<{ items: number }> {
    return invoke('projects:count-items', { id })
  },

  async deleteProject(id: string): Promise<void> {
    await invoke('projects:delete', { id })
    await fetchProjects()
  },
}

// Dialogs send all of their fields. Those that say what the window knows already were not changed,
// and can have been elsewhere.
function withoutKnown(
  { id, ...input }: ProjectPayload<'projects:update'>,
  before: Project,
): ProjectPayload<'projects:update'> {
  const known = new Map(Object.entries({ ...before, color: normalizeProjectColor(before.color) }))
  const changed = Object.entries(input).filter(
    ([name, value]) => (value ?? null) !== (known.get(name) ?? null),
  )
  return { id, ...Object.fromEntries(changed) }
}

async function fetchProjects(): Promise<void> {
  const { setLoading, setProjects } = useProjectsStore.getState()
  setLoading(true)
  try {
    setProjects(await invoke('projects:list'))
  } finally {
    setLoading(false)
  }
}

function patchProject(id: string, patch: Partial<Project>): void {
  useProjectsStore.setState(({ projects }) => ({
    projects: projects.map(project => (project.id === id ? { ...project, ...patch } : project)),
  }))
}
