import type { ComponentType } from 'react'
import type { WorkspaceSpace } from '../../shared/projects/spaces'
import type { Item, ProjectItemFolder } from '../../shared/records'

// Dialogs and commands that the sidebar offers when they are there. What is missing here has
// no button and no row in a menu.
export interface SidebarParts {
  SpaceSwitcher?: ComponentType<{
    spaces: readonly WorkspaceSpace[]
    activeSpaceId: string
    onSelect(spaceId: string): Promise<unknown>
  }>
  FolderMoveDialog?: ComponentType<{
    open: boolean
    movingFolderId: string
    folders: readonly ProjectItemFolder[]
    rootLabel?: string
    title?: string
    onClose(): void
    // Null: the root.
    onConfirm(parentId: string | null): void
  }>
  // Asks where the row of the sidebar store's `moveDialog` shall go.
  MoveTargetDialogHost?: ComponentType
  openProjectHome?(projectId: string): Promise<unknown>
  duplicateItem?(itemId: string): Promise<unknown>
  moveToBoard?(item: Item): Promise<unknown>
  createFromFile?(projectId: string, folderId: string | null): unknown
}

export const sidebarParts: SidebarParts = {}
