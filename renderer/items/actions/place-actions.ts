import { DEFAULT_SPACE_ID, filterProjectsBySpace } from '../../../shared/projects/spaces'
import type { Item, ItemType } from '../../../shared/records'
import {
  activeProjects,
  type SidebarOrder,
  useProjectsStore,
  useTreeStore,
  workspaceFolders,
} from '../../projects'
import { refreshSoon, refreshWorkspace, useAppStore } from '../../shell'
import { type CreateOptions, createOperations } from '../create/create-item'
import { deleteConfirmTargetFromTree } from '../delete-texts'
import { usePageActionsStore } from '../page-actions-store'
import { itemById } from '../store/item-list'
import { useItemsStore } from '../store/items-store'
import { itemOperations } from '../use-items'

// What tree, board and calendar do with the items that they show. What isn't caught here is
// told by the caller.
export const itemPlaceActions = {
  async renameItem(id: string, title: string): Promise<void> {
    await itemOperations.updateItem(id, { title })
    await refreshWorkspace()
  },

  reorderSidebarItems: itemOperations.reorderSidebarItems,
  moveItemToFolder: itemOperations.moveItemToFolder,

  // What is dropped stays where it was dropped while `write` brings it there.
  async placeSidebarItems(order: SidebarOrder, write: () => Promise<void>): Promise<void> {
    // Writing begins first: what it asks the tree about the way back is still as it was.
    const writing = write()
    useTreeStore.getState().placeItems(order)
    try {
      await writing
    } catch (error) {
      refreshSoon()
      throw error
    }
  },

  requestItemDelete(id: string): void {
    const target =
      itemById(useItemsStore.getState().items, id) ??
      deleteConfirmTargetFromTree(useTreeStore.getState().tree, id)
    const { type, title, on_board } = target ?? {}
    usePageActionsStore.getState().requestDelete(target ? { id, type, title, on_board } : { id })
  },

  async createInProject(
    type: ItemType,
    projectId: string,
    options: CreateOptions & { folderId?: string | null } = {},
  ): Promise<Item | null> {
    const { folderId, ...rest } = options
    const folders = useTreeStore.getState().tree?.itemFoldersByProject?.[projectId] ?? []
    // The folder may have been deleted since its menu was opened.
    const folder = folders.find(each => each.id === folderId)
    const item = await createOperations.createInProject(type, projectId, folder?.id ?? null, {
      silent: true,
      ...rest,
    })
    if (item) await refreshWorkspace()
    return item
  },

  // For the calendar, where the user goes on working.
  async quickAddTask(options: TaskOptions): Promise<Item | null> {
    const item = await createTaskInSight(options)
    await refreshWorkspace()
    return item
  },
}

type TaskOptions = Pick<
  CreateOptions,
  | 'title'
  | 'columnId'
  | 'due_date'
  | 'due_end_date'
  | 'scheduled_at'
  | 'scheduled_end_at'
  | 'all_day'
>

// A task that is typed onto the board or into the calendar belongs to the project that they show, or
// to the first one of the space.
export function createTaskInSight(options: TaskOptions): Promise<Item | null> {
  const { activeSpaceId, currentProjectId } = useAppStore.getState()
  const projects = filterProjectsBySpace(
    useProjectsStore.getState().projects,
    workspaceFolders(),
    activeSpaceId ?? DEFAULT_SPACE_ID,
  )
  const shown = projects.find(({ id }) => id === currentProjectId) ?? activeProjects(projects)[0]
  const silent = { ...options, silent: true }
  return shown
    ? createOperations.createInProject('task', shown.id, null, silent)
    : createOperations.requestCreate('task', silent)
}
