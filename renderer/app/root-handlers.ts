/*
 * Builds the set of commands with which the window's parts change projects, folders and items. A
 * typical command sends its request and then has refreshWorkspace read the result back. Deleting a
 * project or folder takes two steps joined by the shell store: a request command stores the target
 * there, and the delete command picks it up, or does nothing if it is null. Moving and reordering
 * projects go through the requestRemap given to createRootHandlers; the other commands need
 * nothing from outside and stand in one constant.
 */
import type { PayloadOf } from '../../shared/channels/channel'
import type { AppChannels } from '../../shared/channels/index'
import { DEFAULT_SPACE_ID, filterProjectsBySpace } from '../../shared/projects/spaces'
import type { Item, ItemType, Project, ProjectItemFolder } from '../../shared/records'
import {
  type CreateOptions,
  createOperations,
  deleteConfirmTargetFromTree,
  itemOperations,
  projectOperations,
  type RemapInput,
} from '../data'
import {
  activeProjects,
  itemById,
  pickSpaceQuickAddProjectId,
  resolveCreateProjectFolderId,
  type SidebarOrder,
  useAppStore,
  useItemsStore,
  usePageActionsStore,
  useProjectsStore,
} from '../stores'
import { invoke, translateCached as t, useToastStore } from '../ui'
import { useEditorStore, workspacePorts } from '../workspace'
import { selectSpace } from './active-space'
import { useShellStore } from './shell-store'
import { armStarterPage, closeAndCreateStarterPage } from './starter-page'
import { folderOperations } from './use-folders'
import { refreshSoon, refreshWorkspace } from './workspace-refresh'

// What sidebar, top bar, board, calendar and the project dialogs ask for. Each sends its
// request and reads the workspace again. What isn't caught here is told by the caller.

type Payload<Name extends keyof AppChannels> = PayloadOf<AppChannels[Name]>

export type RequestRemap = (input: RemapInput, run: () => void) => Promise<void>

export type RootHandlers = ReturnType<typeof createRootHandlers>

export function createRootHandlers(requestRemap: RequestRemap) {
  // The change runs now, or when the user has agreed to what it does to the cards. Whoever
  // asked hears of its failure as long as it is still waiting.
  async function afterRemap(input: RemapInput, change: () => Promise<void>): Promise<void> {
    // Starts out resolved, for the case that requestRemap settles before run was called: the
    // caller then goes on without an error. If run was called by then, done is the promise of the
    // change, and awaiting it passes a failure on.
    let done = Promise.resolve()
    await requestRemap(input, () => {
      done = change()
      // Keeps a late failure, which nobody awaits any more, from being reported as an unhandled
      // rejection. It doesn't hide the failure from the await below, since catch returns a new
      // promise and leaves done as it is.
      done.catch(() => {})
    })
    await done
  }

  return {
    ...handlers,

    // The warning is part of the change itself, so the user sees it even when the caller has
    // stopped waiting.
    moveProject: (projectId: string, targetFolderId: string | null) =>
      afterRemap({ kind: 'move-project', projectId, targetFolderId }, () =>
        warnOnFailure('app.projectMoveFailed', async () => {
          await projectOperations.moveProjectToFolder(projectId, targetFolderId)
          await refreshWorkspace()
        }),
      ),

    reorderProjects: (input: Payload<'projects:reorder'>) =>
      afterRemap({ kind: 'reorder-projects', updates: input.updates }, async () => {
        await projectOperations.reorderProjects(input)
        await refreshWorkspace()
      }),
  }
}

const toast = useToastStore.getState().push

const handlers = {
  // Projects

  openCreateProject: () => useShellStore.setState({ isCreatingProject: true }),
  // The closing is handed over as a callback, the counterpart of armStarterPage in createProject.
  closeCreateProject: () =>
    closeAndCreateStarterPage(() => useShellStore.setState({ isCreatingProject: false })),

  async createProject(input: Payload<'projects:create'>): Promise<Project> {
    const { activeSpaceId, setCurrentProjectId } = useAppStore.getState()
    const folder_id = resolveCreateProjectFolderId(activeSpaceId)
    // folder_id stands after the spread, so the folder of the active space wins over one in the
    // input.
    const project = await projectOperations.createProject({ ...input, folder_id })
    setCurrentProjectId(project.id)
    armStarterPage(project.id)
    // The project exists by now. A failed read is only logged, or the caller would take the
    // creation itself for failed.
    await refreshWorkspace().catch(error => console.error('[projects]', error))
    return project
  },

  editProject(id: string): void {
    const editedProject = findProject(id)
    if (editedProject) useShellStore.setState({ editedProject })
  },

  async updateProject(input: Payload<'projects:update'>): Promise<void> {
    await projectOperations.updateProject({ ...input, goal: input.goal ?? null })
    await refreshWorkspace()
  },

  async renameProject(id: string, name: string): Promise<void> {
    const project = findProject(id)
    if (!project) return
    // The update carries color and goal along with the name, so a rename sends them as they were
    // last read.
    const { color, goal } = project
    await projectOperations.updateProject({ id, name, color, goal: goal ?? null })
    await refreshWorkspace()
  },

  async archiveProject(id: string): Promise<void> {
    await projectOperations.archiveProject(id)
    leaveProject(id)
    await refreshWorkspace()
  },

  async unarchiveProject(id: string): Promise<void> {
    await projectOperations.unarchiveProject(id)
    await refreshWorkspace()
  },

  async requestProjectDelete(id: string): Promise<void> {
    const project = findProject(id)
    if (!project) return
    // Counted before the target is stored: if the count fails, the dialog doesn't open and the
    // caller gets the error.
    const { items } = await projectOperations.countProjectItems(id)
    useShellStore.setState({ projectToDelete: { id, name: project.name, items } })
  },

  async deleteProject(): Promise<void> {
    const { projectToDelete } = useShellStore.getState()
    if (!projectToDelete) return
    const { id } = projectToDelete
    try {
      // The pages go to the trash with all that was typed. What can't be stored doesn't
      // keep the project.
      await workspacePorts.flushAndSaveAll()
      const { selectedItemId, closeItem } = useAppStore.getState()
      // Looked up before the deletion, while the item can still be found in the store and its
      // project read.
      const selected = itemById(useItemsStore.getState().items, selectedItemId)
      await projectOperations.deleteProject(id)
      // Tabs, side panel and current project are touched only once the deletion has succeeded.
      // After a failure they stay as they were.
      useEditorStore.getState().closeTabsForProject(id)
      if (selected?.project_id === id) closeItem()
      leaveProject(id)
      toast(t('app.projectDeleted'), 'info')
    } catch (error) {
      toast(messageOf(error, t('app.projectDeleteFailed')), 'error')
    }
    // Reached after success and failure alike, because the catch doesn't throw again: the dialog
    // closes and the lists are read anew either way.
    useShellStore.setState({ projectToDelete: null })
    await refreshWorkspace()
  },

  // Folders of projects

  async renameFolder(id: string, name: string): Promise<void> {
    await folderOperations.updateFolder({ id, name })
    await refreshWorkspace()
  },

  async reorderFolders(input: Payload<'folders:reorder'>): Promise<void> {
    await folderOperations.reorderFolders(input)
    await refreshWorkspace()
  },

  moveFolder: (id: string, parentId: string | null, index: number) =>
    warnOnFailure('app.folderMoveFailed', async () => {
      // Only the top level is accepted. Thrown inside warnOnFailure, the refusal reaches the user
      // as a toast and the caller as an error, and no request is sent.
      if (parentId !== null) throw new Error('Вложенные папки проектов больше не поддерживаются')
      await folderOperations.moveFolder({ id, parent_id: null, index })
      await refreshWorkspace()
    }),

  requestFolderDelete: (id: string) => useShellStore.setState({ folderToDelete: id }),

  async deleteFolder(): Promise<void> {
    const { folderToDelete } = useShellStore.getState()
    if (!folderToDelete) return
    // Unlike in deleteProject, a failure here leaves folderToDelete set and goes to the caller, so
    // the dialog stays open.
    await folderOperations.deleteFolder(folderToDelete)
    useShellStore.setState({ folderToDelete: null })
    await refreshWorkspace()
  },

  // Folders of a project's tree

  async createItemFolder(
    projectId: string,
    name: string,
    parentId: string | null = null,
  ): Promise<ProjectItemFolder> {
    const input = { project_id: projectId, name, parent_id: parentId }
    const folder = await invoke('item-folders:create', input)
    await refreshWorkspace()
    return folder
  },

  async renameItemFolder(projectId: string, id: string, name: string): Promise<void> {
    await invoke('item-folders:update', { project_id: projectId, id, name })
    await refreshWorkspace()
  },

  async reorderItemFolders(input: Payload<'item-folders:reorder'>): Promise<void> {
    await invoke('item-folders:reorder', input)
    await refreshWorkspace()
  },

  moveItemFolder: (input: Payload<'item-folders:move'>) =>
    warnOnFailure('app.folderMoveFailed', async () => {
      await invoke('item-folders:move', input)
      await refreshWorkspace()
    }),

  async requestItemFolderDelete(projectId: string, id: string): Promise<void> {
    const counts = await invoke('item-folders:count-items', { project_id: projectId, id })
    useShellStore.setState({ itemFolderToDelete: { projectId, id, ...counts } })
  },

  async deleteItemFolder(): Promise<void> {
    const { itemFolderToDelete } = useShellStore.getState()
    if (!itemFolderToDelete) return
    const { projectId, id } = itemFolderToDelete
    await invoke('item-folders:delete', { project_id: projectId, id })
    useShellStore.setState({ itemFolderToDelete: null })
    await refreshWorkspace()
  },

  // Items

  async renameItem(id: string, title: string): Promise<void> {
    await itemOperations.updateItem(id, { title })
    await refreshWorkspace()
  },

  reorderSidebarItems: itemOperations.reorderSidebarItems,
  moveItemToFolder: itemOperations.moveItemToFolder,

  // What is dropped stays where it was dropped while `write` brings it there.
  async placeSidebarItems(order: SidebarOrder, write: () => Promise<void>): Promise<void> {
    // Shown before the write has begun, so the row doesn't jump back while it runs.
    useShellStore.getState().placeItems(order)
    try {
      await write()
    } catch (error) {
      // The new order is already on screen but wasn't stored. Reading again replaces it, and the
      // caller still hears of the error.
      refreshSoon()
      throw error
    }
  },

  requestItemDelete(id: string): void {
    // The item store is asked first, then the sidebar's tree. If neither knows the item, the
    // request goes out with the id alone.
    const target =
      itemById(useItemsStore.getState().items, id) ??
      deleteConfirmTargetFromTree(useShellStore.getState().today, id)
    const { type, title, on_board } = target ?? {}
    usePageActionsStore.getState().requestDelete(target ? { id, type, title, on_board } : { id })
  },

  async createInProject(
    type: ItemType,
    projectId: string,
    options: CreateOptions & { folderId?: string | null } = {},
  ): Promise<Item | null> {
    const { folderId, ...rest } = options
    const folders = useShellStore.getState().today?.itemFoldersByProject?.[projectId] ?? []
    // The folder may have been deleted since its menu was opened.
    const folder = folders.find(each => each.id === folderId)
    // A folder that wasn't found becomes null. silent stands before the spread, so a caller's own
    // value for it wins.
    const item = await createOperations.createInProject(type, projectId, folder?.id ?? null, {
      silent: true,
      ...rest,
    })
    if (item) await refreshWorkspace()
    return item
  },

  // A task typed onto the board or into the calendar, where the user goes on working.
  async quickAddTask(
    options: Pick<
      CreateOptions,
      | 'title'
      | 'columnId'
      | 'due_date'
      | 'due_end_date'
      | 'scheduled_at'
      | 'scheduled_end_at'
      | 'all_day'
    >,
  ): Promise<Item | null> {
    const { activeSpaceId, currentProjectId } = useAppStore.getState()
    // Only active projects of the active space are offered. With no space chosen, the default one
    // counts.
    const spaceProjects = filterProjectsBySpace(
      activeProjects(useProjectsStore.getState().projects),
      useShellStore.getState().today?.folders ?? [],
      activeSpaceId ?? DEFAULT_SPACE_ID,
    )
    const projectId = pickSpaceQuickAddProjectId(
      currentProjectId,
      spaceProjects.map(project => project.id),
    )
    const silent = { ...options, silent: true }
    // Without a suitable project the task goes through requestCreate, which is given no project.
    const item = await (projectId
      ? createOperations.createInProject('task', projectId, null, silent)
      : createOperations.requestCreate('task', silent))
    await refreshWorkspace()
    return item
  },

  // False: the user was told why.
  async seedDemo(): Promise<boolean> {
    try {
      const { openProjectId, openItemId } = await invoke('demo:seed')
      // Read first, so that the new project and item are known before they are made current and
      // opened.
      await refreshWorkspace()
      await selectSpace(DEFAULT_SPACE_ID)
      const { openItem, setCurrentProjectId } = useAppStore.getState()
      setCurrentProjectId(openProjectId)
      openItem(openItemId)
      return true
    } catch (error) {
      // A failure after the seeding, in the refresh or the choice of space, also ends here and
      // gives false.
      toast(messageOf(error, t('search.loadFailed')), 'error')
      return false
    }
  },
}

function findProject(id: string): Project | undefined {
  return useProjectsStore.getState().projects.find(project => project.id === id)
}

// The current project is gone from the lists: the first other one takes its place. One of
// another space would draw the next new page there, and the whole window with it.
function leaveProject(id: string): void {
  const { activeSpaceProjectIds, currentProjectId, setCurrentProjectId } = useAppStore.getState()
  if (currentProjectId !== id) return
  // Callers run this before they refresh, so the list can still hold the project and it is left
  // out by its id. With current A, active projects A, B, C and a space of A and C, the choice is
  // C. If the space's ids aren't known, any other active project will do; if none is left, the
  // current project becomes null.
  const next = activeProjects(useProjectsStore.getState().projects).find(
    project => project.id !== id && (activeSpaceProjectIds?.has(project.id) ?? true),
  )
  setCurrentProjectId(next?.id ?? null)
}

async function warnOnFailure(
  fallback: 'app.projectMoveFailed' | 'app.folderMoveFailed',
  change: () => Promise<void>,
): Promise<void> {
  try {
    await change()
  } catch (error) {
    toast(messageOf(error, t(fallback)), 'warn')
    // Thrown again after the toast, so the caller can tell that the change didn't happen.
    throw error
  }
}

function messageOf(error: unknown, fallback: string): string {
  // An empty message counts as none: || passes over "" to the fallback, as it does for a thrown
  // value that isn't an Error.
  return (error instanceof Error && error.message) || fallback
}
