import { flushSync } from 'react-dom'
import { create } from 'zustand'
import type { AppChannels } from '../../../shared/channels'
import type { PayloadOf } from '../../../shared/channels/channel'
import type { Project } from '../../../shared/records'
import { refreshWorkspace, useAppStore, workspacePorts } from '../../shell'
import { localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { activeProjects, findProject, useProjectsStore } from '../projects-store'
import { afterRemap } from '../remap-confirm'
import { resolveCreateProjectFolderId } from '../spaces/default-space'
import { projectOperations } from '../use-projects'
import { warnOnFailure } from './warn-on-failure'

type Payload<Name extends keyof AppChannels> = PayloadOf<AppChannels[Name]>

export interface ProjectToDelete extends Pick<Project, 'id' | 'name' | 'folder_id'> {
  items: number
}

// Which of the dialogs about projects is open, and what it is about.
export const useProjectDialogs = create<{
  isCreating: boolean
  edited: Project | null
  toDelete: ProjectToDelete | null
}>(() => ({ isCreating: false, edited: null, toDelete: null }))

const toast = useToastStore.getState().push

// What tree, top bar, board and dialogs do with a project. Each sends its request and reads the
// workspace again. What isn't caught here is told by the caller.
export const projectActions = {
  openCreateProject: () => useProjectDialogs.setState({ isCreating: true }),

  async createProject(input: Payload<'projects:create'>): Promise<Project> {
    const { activeSpaceId, setCurrentProjectId } = useAppStore.getState()
    const folder_id = resolveCreateProjectFolderId(activeSpaceId)
    const project = await projectOperations.createProject({ ...input, folder_id })
    setCurrentProjectId(project.id)
    await refreshWorkspace().catch(error => console.error('[projects]', error))
    return project
  },

  editProject(id: string): void {
    const edited = findProject(id)
    if (edited) useProjectDialogs.setState({ edited })
  },

  async updateProject({ folder_id, ...input }: Payload<'projects:update'>): Promise<void> {
    const folderBefore = findProject(input.id)?.folder_id ?? null
    await projectOperations.updateProject({ ...input, goal: input.goal ?? null })
    await refreshWorkspace()
    // Another space can have other columns: this may ask, and all else is stored by then.
    if (folder_id !== undefined && folder_id !== folderBefore) {
      await projectActions.moveProject(input.id, folder_id)
    }
  },

  async renameProject(id: string, name: string): Promise<void> {
    const project = findProject(id)
    if (!project) return
    const { color, goal } = project
    await projectOperations.updateProject({ id, name, color, goal: goal ?? null })
    await refreshWorkspace()
  },

  async archiveProject(id: string): Promise<void> {
    await projectOperations.archiveProject(id)
    moveOn([id])
    await refreshWorkspace()
  },

  async unarchiveProject(id: string): Promise<void> {
    await projectOperations.unarchiveProject(id)
    await refreshWorkspace()
  },

  async requestProjectDelete(id: string): Promise<void> {
    const project = findProject(id)
    if (!project) return
    const { items } = await projectOperations.countProjectItems(id)
    useProjectDialogs.setState({ toDelete: { ...project, items } })
  },

  async deleteProject(): Promise<void> {
    const { toDelete } = useProjectDialogs.getState()
    if (!toDelete) return
    const { id } = toDelete
    const writeHeldKeys = workspacePorts.holdKeysOfDialog()
    try {
      // The pages go to the trash with all that was typed. What can't be stored doesn't
      // keep the project.
      await workspacePorts.flushAndSaveAll()
      await projectOperations.deleteProject(id)
      leaveProjects([id])
      toast(t('app.projectDeleted'), 'info')
    } catch (error) {
      toast(localizeIpcError(error, t('app.projectDeleteFailed')), 'error')
    }
    flushSync(() => useProjectDialogs.setState({ toDelete: null }))
    writeHeldKeys()
    await refreshWorkspace()
  },

  moveProject: (projectId: string, targetFolderId: string | null) =>
    afterRemap({ kind: 'move-project', projectId, targetFolderId }, () =>
      warnOnFailure('app.projectMoveFailed', async () => {
        await projectOperations.moveProjectToFolder(projectId, targetFolderId)
        await refreshWorkspace()
      }),
    ),

  reorderProjects: (input: Payload<'projects:reorder'>) =>
    afterRemap({ kind: 'reorder-projects', ...input }, async () => {
      await projectOperations.reorderProjects(input)
      await refreshWorkspace()
    }),
}

// Nothing of deleted projects stays open.
export function leaveProjects(ids: readonly string[]): void {
  for (const id of ids) workspacePorts.leaveProject(id)
  moveOn(ids)
}

// The current project is gone from the lists: the first other one takes its place. One of
// another space would draw the next new page there, and the whole window with it.
export function moveOn(goneIds: readonly string[]): void {
  const { activeSpaceProjectIds, currentProjectId, setCurrentProjectId } = useAppStore.getState()
  if (!currentProjectId || !goneIds.includes(currentProjectId)) return
  const next = activeProjects(useProjectsStore.getState().projects).find(
    ({ id }) => !goneIds.includes(id) && (activeSpaceProjectIds?.has(id) ?? true),
  )
  setCurrentProjectId(next?.id ?? null)
}
