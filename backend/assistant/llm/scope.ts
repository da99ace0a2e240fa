import { chatContextKey } from '../../../shared/assistant/chat-key'
import type { ChatRequest } from '../../../shared/assistant/schemas'
import {
  filterProjectsBySpace,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
} from '../../../shared/projects/spaces'
import type { Project } from '../../../shared/records'
import type { Basis } from '../../basis'
import { listFolders } from '../../folders/store'
import { findItem, type ItemRow } from '../../items/rows'
import { listProjects, requireProject } from '../../projects/store'

// What one question is about. Nothing beyond it is read for it or changed because of it.
export interface Scope {
  chatKey: string
  spaceId: string
  // The one that the question names, if it does.
  projectId: string | undefined
  // Their newest items are given to the model.
  projects: readonly Project[]
  // In the user's order.
  pinned: readonly ItemRow[]
  // What the user has before him, within reach.
  open: ItemRow | undefined
  // These projects, and those of the pinned items.
  reach: readonly Project[]
}

export function scopeOf(
  { store }: Basis,
  { openItemId = '', pinnedItemIds = [], projectId, workspaceFolderId }: ChatRequest,
  activeSpaceId: string | undefined,
): Scope {
  const all = listProjects(store)
  const folders = listFolders(store)
  const spaceId = normalizeActiveSpaceId(activeSpaceId, listWorkspaceSpaces(folders, all))
  const active = all.filter(project => project.status === 'active')
  const projects = workspaceFolderId
    ? active.filter(project => project.folder_id === workspaceFolderId)
    : projectId
      ? [requireProject(store, projectId)]
      : filterProjectsBySpace(active, folders, spaceId)
  const pinned = pinnedItemIds.flatMap(id => findItem(store, id) ?? [])
  const near = new Set([...projects, ...pinned.map(item => ({ id: item.project_id }))].map(idOf))
  const open = findItem(store, openItemId)
  return {
    // As the window has it, also before a space was ever chosen.
    chatKey: chatContextKey(projectId, workspaceFolderId, activeSpaceId ?? spaceId),
    spaceId,
    projectId: workspaceFolderId ? undefined : projectId,
    projects,
    pinned,
    open: open && near.has(open.project_id) ? open : undefined,
    reach: all.filter(project => near.has(project.id)),
  }
}

function idOf({ id }: { id: string }): string {
  return id
}
