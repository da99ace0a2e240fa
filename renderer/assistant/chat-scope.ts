/*
 * Works out which conversation is in scope from the state of four stores, and offers it both as a
 * plain function and as hooks. A pin comes first; otherwise the first source that yields a project
 * or folder wins, from the attached page down to the current project. The hooks share one
 * subscription function and look again on each change of those stores, so their results must stay
 * identical while nothing relevant changes.
 */
import { useSyncExternalStore } from 'react'
import { chatContextKey } from '../../shared/assistant/chat-key'
import type { MessageKey } from '../../shared/messages'
import type { Item, Project, ProjectFolder } from '../../shared/records'
import type { Translate } from '../../shared/translate'
import { itemById, useItemsStore } from '../items'
import { activeProjects, findProject, useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import { useEditorStore } from '../workspace'

// What a conversation is about: one project, the active projects of a folder, or all there is.
// It follows what the user looks at, unless he has pinned it.
export interface ChatScope {
  projectId: string | null
  workspaceFolderId: string | null
  // Names the conversation.
  chatKey: string
}

/**
 * Without the key: that is derived anew on each call, with the space that is active then.
 */
type ScopePin = Omit<ChatScope, 'chatKey'> | null

interface Found {
  projectId: string | null
  workspaceFolderId?: string | null
  // Says where it was found.
  hint?: MessageKey
}

export function chatScope(): ChatScope {
  const { projectId, workspaceFolderId = null } = findScope()
  const { activeSpaceId } = useAppStore.getState()
  return {
    projectId,
    workspaceFolderId,
    chatKey: chatContextKey(projectId, workspaceFolderId, activeSpaceId),
  }
}

export function useChatScope(): ChatScope {
  return useSyncExternalStore(followFocus, scopeOnScreen)
}

export function useScopePin(): ScopePin {
  return useSyncExternalStore(followFocus, scopePin)
}

// Undefined: nothing to say about it.
export function useScopeHint(): MessageKey | undefined {
  return useSyncExternalStore(followFocus, () => findScope().hint)
}

export function scopeLabel(
  { projectId, workspaceFolderId }: Pick<ChatScope, 'projectId' | 'workspaceFolderId'>,
  projects: readonly Project[],
  folders: readonly ProjectFolder[],
  nameOf: (project: Project) => string,
  t: Translate,
): string {
  // A folder goes before a project. With two active projects in it the count is shown along with
  // the name; with none, the name stands alone.
  if (workspaceFolderId) {
    const folder = folders.find(each => each.id === workspaceFolderId)
    const name = folder?.name ?? t('chat.contextFolderFallback')
    const inFolder = projects.filter(each => each.folder_id === workspaceFolderId)
    const count = activeProjects(inFolder).length
    return count > 0 ? t('chat.contextFolderCount', { name, count }) : name
  }
  if (!projectId) return t('chat.contextAllProjects')
  const project = projects.find(each => each.id === projectId)
  return project ? nameOf(project) : t('chat.contextProjectFallback')
}

// What the user has before him: a page in front, else the one at the side of a board.
export function openItemId(): string | null {
  return itemInFront() ?? useAppStore.getState().selectedItemId
}

function itemInFront(): string | null {
  // While the editor is minimized its active tab doesn't count, and `openItemId` falls back to the
  // selected item.
  const { activeTabId, editorMinimized } = useEditorStore.getState()
  return editorMinimized ? null : activeTabId
}

// Null: it follows the user, also once what was pinned is gone.
function scopePin(): ScopePin {
  const { chatScopePin: pin } = useAppStore.getState()
  // Until the projects are loaded, one that is missing can't be told from a deleted one, so the
  // pin holds. A folder pin has no project id and isn't checked.
  const isGone =
    pin?.projectId && useProjectsStore.getState().bootstrapped && !findProject(pin.projectId)
  return isGone ? null : pin
}

function findScope(): Found {
  const app = useAppStore.getState()
  const pin = scopePin()
  if (pin) return pin
  // An item without a project gives null and an unknown one undefined; both let the search go on.
  const attached = projectOf(app.chatAttach)
  if (attached) return { projectId: attached, hint: 'chat.contextFromAttached' }
  const inFront = projectOf(itemInFront())
  if (inFront) return { projectId: inFront, hint: 'chat.contextFromTab' }
  const selected = projectOf(app.selectedItemId)
  if (selected) return { projectId: selected, hint: 'chat.contextFromSelected' }
  const selection = app.sidebarChatSelection
  if (selection?.kind === 'project') {
    return { projectId: selection.projectId, hint: 'chat.contextFromProject' }
  }
  if (selection) {
    const { folderId: workspaceFolderId } = selection
    return { projectId: null, workspaceFolderId, hint: 'chat.contextFromFolder' }
  }
  // The last resort carries no hint, and its project may be null, which stands for all projects.
  return { projectId: app.currentProjectId }
}

function projectOf(itemId: string | null): Item['project_id'] | undefined {
  return itemById(useItemsStore.getState().items, itemId)?.project_id
}

function followFocus(onChange: () => void): () => void {
  // These are the stores that `findScope` and `chatScope` read. One left out would leave the hooks
  // with an old scope until another store changes.
  const stores = [useAppStore, useEditorStore, useItemsStore, useProjectsStore]
  const stops = stores.map(store => store.subscribe(onChange))
  return () => {
    for (const stop of stops) stop()
  }
}

// The same object while nothing in it changes.
let onScreen: ChatScope = { projectId: null, workspaceFolderId: null, chatKey: '' }

/**
 * `useSyncExternalStore` compares snapshots by identity, and `chatScope` builds a new object on
 * each call. Handing that out directly would make React render again without end.
 */
function scopeOnScreen(): ChatScope {
  const scope = chatScope()
  const isSame =
    scope.chatKey === onScreen.chatKey &&
    scope.projectId === onScreen.projectId &&
    scope.workspaceFolderId === onScreen.workspaceFolderId
  if (!isSame) onScreen = scope
  return onScreen
}
