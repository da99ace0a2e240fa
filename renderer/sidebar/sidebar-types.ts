import type { AppChannels } from '../../shared/channels'
import type { PayloadOf } from '../../shared/channels/channel'
import type { ProjectFolder, ProjectItemFolder } from '../../shared/records'
import type { SidebarEntry } from '../projects'

// What the parts of the sidebar say to each other.

// The row whose name is being edited. "folder" is a folder of projects, "note" serves
// pages and diagrams.
export type SidebarRenameTarget =
  | { kind: 'folder' | 'project' | 'note'; id: string }
  | { kind: 'project-item-folder'; id: string; projectId: string }

// What a row says of itself when its menu opens.
export type SidebarContextTarget =
  | {
      kind: 'project-item-folder'
      projectId: string
      // All folders of the project's tree.
      itemFolders: readonly ProjectItemFolder[]
      folderId: string
      expanded: boolean
    }
  | { kind: 'folder'; folders: readonly ProjectFolder[]; folderId: string }
  | {
      kind: 'note'
      entryType: SidebarEntry['entryType']
      itemFolders: readonly ProjectItemFolder[]
      currentItemFolderId: string | null
      // Only false has an effect.
      canMoveToFolder?: boolean
      locked: boolean
      // By its password, until it is locked again.
      isUnlocked?: boolean
    }
  | { kind: 'project'; archived: boolean; folders: readonly ProjectFolder[] }

export interface SidebarContextMenuState {
  target: SidebarContextTarget
  // Where the pointer was, in the window.
  anchor: { x: number; y: number }
  entityId: string
  // Of an active project: the folder that it lies in.
  folderId?: string | null
  // Of a row inside a project: that project.
  projectId?: string
}

export interface SidebarFolderMoveDialogRequest {
  projectId: string
  folderId: string
}

export type SidebarMoveDialogRequest =
  | {
      kind: 'item'
      itemId: string
      entryType: SidebarEntry['entryType']
      projectId: string
      currentFolderId: string | null
    }
  | { kind: 'project'; projectId: string; currentFolderId: string | null }
  // To another project of the space.
  | { kind: 'project-item-folder'; folderId: string; projectId: string }

// What a drop in the tree asks for. An index is the place that the row takes once it has
// left its old one. Two kinds have two shapes each: by `itemId` and by `payload` they tell
// pages and diagrams from folders.
export type SidebarDragAction =
  | { kind: 'noop' }
  | { kind: 'reorder-projects'; updates: PayloadOf<AppChannels['projects:reorder']>['updates'] }
  | { kind: 'move-project'; projectId: string; folderId: string | null }
  | { kind: 'move-workspace'; folderId: string; parentId: string | null; index: number }
  | { kind: 'reorder-workspace'; folder_ids: string[] }
  | {
      kind: 'move-item'
      itemId: string
      // Where it goes.
      projectId: string
      folderId: string | null
      destIndex: number
      crossProject: boolean
    }
  | {
      kind: 'move-item'
      itemId?: never
      projectId: string
      sourceProjectId?: string
      folderId: string
      parentId: string | null
      index: number
    }
  | { kind: 'reorder-item'; payload: PayloadOf<AppChannels['items:reorder-sidebar']> }
  | { kind: 'reorder-item'; payload?: never; projectId: string; folder_ids: string[] }

export type SidebarDropFeedback =
  | { kind: 'none' }
  | { kind: 'line'; zoneId: string; index: number }
  | { kind: 'fill' | 'plate'; zoneId: string }
