import type { KeyboardEvent } from 'react'
import type { RootHandlers } from '../../app'
import { useAppStore } from '../../shell'
import { localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { sidebarParts } from '../sidebar-parts'
import { endCreateItemFolder, startRename, useSidebarStore } from '../sidebar-store'
import type { SidebarRenameTarget } from '../sidebar-types'

// What rows ask for themselves, without a menu.

export function renameOnF2(event: KeyboardEvent, target: SidebarRenameTarget): void {
  if (event.key !== 'F2') return
  event.preventDefault()
  startRename(target)
}

export function openProject(projectId: string): void {
  const { openProjectHome } = sidebarParts
  if (openProjectHome) openProjectHome(projectId).catch(tellFailure)
  else useAppStore.getState().setCurrentProjectId(projectId)
}

// Another row may be renamed by the time that this one is stored.
export async function commitRename(
  handlers: RootHandlers,
  target: SidebarRenameTarget,
  name: string,
): Promise<void> {
  await told(rename(handlers, target, name))
  if (useSidebarStore.getState().renameTarget === target) {
    useSidebarStore.setState({ renameTarget: null })
  }
}

// A page, a text page or a diagram. Null: the project's root.
export function createEntry(
  handlers: RootHandlers,
  type: 'note' | 'diagram',
  place: { projectId: string; folderId: string | null },
  options: { bodyFormat?: 'text' } = {},
): void {
  const { projectId, folderId } = place
  handlers.createInProject(type, projectId, { ...options, folderId }).catch(tellFailure)
}

export async function createItemFolder(
  handlers: RootHandlers,
  place: { projectId: string; parentId: string | null },
  name: string,
): Promise<void> {
  await told(handlers.createItemFolder(place.projectId, name, place.parentId))
  endCreateItemFolder()
}

// For commands whose failure nobody has told yet.
export function tellFailure(error: unknown): void {
  const text = localizeIpcError(error, t('calendar.actionFailed'))
  useToastStore.getState().push(text, 'error')
}

async function told(request: Promise<unknown>): Promise<void> {
  try {
    await request
  } catch (error) {
    tellFailure(error)
    throw error
  }
}

function rename(
  handlers: RootHandlers,
  target: SidebarRenameTarget,
  name: string,
): Promise<unknown> {
  switch (target.kind) {
    case 'folder':
      return handlers.renameFolder(target.id, name)
    case 'project':
      return handlers.renameProject(target.id, name)
    case 'note':
      return handlers.renameItem(target.id, name)
    case 'project-item-folder':
      return handlers.renameItemFolder(target.projectId, target.id, name)
    default:
      return target satisfies never
  }
}
