import { create } from 'zustand'
import type { RecentItem, TodayData } from '../../shared/items/lists'
import type { Project } from '../../shared/records'
import { patchTodayItemTitle, placeTodayItems, type SidebarOrder } from '../stores'

export interface ItemFolderToDelete {
  projectId: string
  id: string
  notes: number
  diagrams: number
}

export interface ProjectToDelete {
  id: string
  name: string
  items: number
}

// What the main window holds beside the shared stores. Only the root writes it.
interface ShellStore {
  // What the sidebar shows. Null until it was read.
  today: TodayData | null
  recent: readonly RecentItem[]
  // Null: not known yet.
  storageLocked: boolean | null
  // The saved space is in the app store: from now on another choice is saved.
  spaceSeeded: boolean
  // Why the last refresh failed. Null when it didn't; "" when there are no words for it.
  refreshFailure: string | null

  // The open dialogs of the root, by what they are about.
  isCreatingProject: boolean
  editedProject: Project | null
  folderToDelete: string | null
  itemFolderToDelete: ItemFolderToDelete | null
  projectToDelete: ProjectToDelete | null

  // A title that is being typed shows in the lists before they are read again.
  patchTitle(itemId: string, title: string): void
  placeItems(order: SidebarOrder): void
}

export const useShellStore = create<ShellStore>(set => ({
  today: null,
  recent: [],
  storageLocked: null,
  spaceSeeded: false,
  refreshFailure: null,
  isCreatingProject: false,
  editedProject: null,
  folderToDelete: null,
  itemFolderToDelete: null,
  projectToDelete: null,
  patchTitle: (itemId, title) =>
    set(({ today }) => ({ today: today && patchTodayItemTitle(today, itemId, title) })),
  placeItems: order => set(({ today }) => ({ today: today && placeTodayItems(today, order) })),
}))
