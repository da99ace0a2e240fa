/*
 * Puts a scope into words for the interface: its name with an optional count and color, and the
 * tooltip of a button that creates an item in it. The tooltip reuses the scope's name when the
 * scope is a single project. Everything comes in as arguments, including the translator, so
 * nothing here reads a store.
 */
import { normalizeProjectColor } from '../../shared/projects/colors'
import type { Scope } from '../../shared/projects/scope'
import type { ItemType, Project, ProjectFolder } from '../../shared/records'
import type { Translate } from '../../shared/translate'
import { type HotkeyAction, hotkeyLabel } from '../shell'
import type { Platform } from '../ui'

export interface ScopeDescription {
  text: string
  subText?: string
  color?: string
}

export function describeScope(
  scope: Scope,
  projects: readonly Project[],
  folders: readonly ProjectFolder[],
  t: Translate,
): ScopeDescription {
  switch (scope.kind) {
    case 'all':
      return { text: t('scope.allProjects') }
    case 'project': {
      const project = projects.find(({ id }) => id === scope.projectId)
      // A project that is gone gets a general name and no color.
      if (!project) return { text: t('scope.projectFallback') }
      return { text: project.name, color: normalizeProjectColor(project.color) }
    }
    case 'folder': {
      const folder = folders.find(({ id }) => id === scope.folderId)
      // Counted by the folder's id alone, so it works without the folder being found.
      const count = projects.filter(
        ({ status, folder_id }) => status === 'active' && folder_id === scope.folderId,
      ).length
      // With a count of 0 the spread adds nothing, and the key "subText" is absent rather than
      // empty.
      return {
        text: folder?.name ?? t('scope.folderFallback'),
        ...(count > 0 && { subText: t('scope.folderProjectCount', { count }) }),
      }
    }
    default:
      // A new kind of scope without its own case fails to compile here.
      return scope satisfies never
  }
}

/**
 * Tasks have no entry, so their tooltip ends without a shortcut.
 */
const CREATE_HOTKEYS: Partial<Record<ItemType, HotkeyAction>> = {
  note: 'hotkeys.global.newPage',
  diagram: 'hotkeys.global.newDiagram',
}

export function describeCreateButton(
  scope: Scope,
  type: 'note' | 'task' | 'diagram',
  projects: readonly Project[],
  folders: readonly ProjectFolder[],
  t: Translate,
  platform: Platform,
): { tooltip: string } {
  const item = t(`scope.itemAccusative.${type}`)
  // Returns before the shortcut is looked up, so a tooltip naming a project never shows one.
  if (scope.kind === 'project') {
    const name = describeScope(scope, projects, folders, t).text
    return { tooltip: t('scope.createInProject', { item, name }) }
  }
  const create = t('scope.createDefault', { item })
  const hotkey = CREATE_HOTKEYS[type]
  return { tooltip: hotkey ? `${create} (${hotkeyLabel(hotkey, platform)})` : create }
}
