/*
 * Remembers which project and which item were used last, and picks from that what to start with or
 * where a new item goes. The store writes through two functions that return the same state when
 * nothing is new. The pick functions read no store: they take the remembered ids as arguments, and
 * those that choose a project check them against the allowed ones.
 */
import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'
import type { Item } from '../../shared/records'
import { onPlacesRead, places } from '../shell'

export interface LastUsed {
  lastUsedProjectId: string | null
  // By space.
  lastProjectByFolder: Readonly<Record<string, string>>
  lastItemByProject: Readonly<Record<string, string>>
}

interface LastUsedStore extends LastUsed {
  /**
   * With a null folder only the last project of all is recorded.
   */
  rememberProject(projectId: string, workspaceFolderId: string | null): void
  rememberItem(projectId: string, itemId: string): void
}

// Kept over restarts. What it remembers may be gone by now: every reader checks.
export const useLastUsedStore = create<LastUsedStore>()(
  persist(
    set => ({
      lastUsedProjectId: null,
      lastProjectByFolder: {},
      lastItemByProject: {},
      rememberProject: (projectId, workspaceFolderId) =>
        set(state => recordProjectUse(state, workspaceFolderId, projectId)),
      rememberItem: (projectId, itemId) => set(state => recordItemUse(state, projectId, itemId)),
    }),
    { name: 'zelkora-last-used', storage: createJSONStorage(() => places) },
  ),
)
// The store is created as this module loads. Once the places have been read, it takes its state
// from them again.
onPlacesRead(() => void useLastUsedStore.persist.rehydrate())

function recordProjectUse<State extends LastUsed>(
  state: State,
  workspaceFolderId: string | null,
  projectId: string,
): State {
  const { lastUsedProjectId, lastProjectByFolder } = state
  // No folder counts as known, since there is nothing to record for it. If 'f' already has 'p' but
  // the last project was 'q', only `lastUsedProjectId` changes and the map stays the same object.
  const isKnown = !workspaceFolderId || lastProjectByFolder[workspaceFolderId] === projectId
  if (isKnown && lastUsedProjectId === projectId) return state
  return {
    ...state,
    lastUsedProjectId: projectId,
    lastProjectByFolder: isKnown
      ? lastProjectByFolder
      : { ...lastProjectByFolder, [workspaceFolderId]: projectId },
  }
}

function recordItemUse<State extends LastUsed>(
  state: State,
  projectId: string,
  itemId: string,
): State {
  // The same object makes `set` notify no subscriber.
  if (state.lastItemByProject[projectId] === itemId) return state
  return { ...state, lastItemByProject: { ...state.lastItemByProject, [projectId]: itemId } }
}

// The project of a new item when nothing else names one.
export function pickDefaultProject(
  allowed: readonly string[],
  lastUsedGlobal: string | null,
  lastUsedByFolder: Readonly<Record<string, string>>,
  folderKey: string | null,
): string | null {
  // The folder's own project comes first, then the last one used anywhere, then the first allowed.
  // With 'a' and 'b' allowed, 'c' remembered for the folder and 'b' overall, the answer is 'b'.
  // Null comes only from an empty list.
  const ofFolder = folderKey ? lastUsedByFolder[folderKey] : undefined
  if (ofFolder && allowed.includes(ofFolder)) return ofFolder
  if (lastUsedGlobal && allowed.includes(lastUsedGlobal)) return lastUsedGlobal
  return allowed[0] ?? null
}

// Null leaves the choice to the user.
export function pickStartupProject(
  allowed: readonly string[],
  lastUsedGlobal: string | null,
): string | null {
  if (lastUsedGlobal && allowed.includes(lastUsedGlobal)) return lastUsedGlobal
  // A single project leaves nothing to choose. With two and no usable memory the answer is null,
  // not the first one.
  return allowed.length === 1 ? allowed[0]! : null
}

export function pickLastItem(
  state: Pick<LastUsed, 'lastItemByProject'>,
  projectId: string,
): string | null {
  return state.lastItemByProject[projectId] ?? null
}

// The last page may have been deleted, moved or locked since.
export function isValidLastItem(
  item: Pick<Item, 'project_id' | 'locked'> | null | undefined,
  projectId: string,
): boolean {
  // A missing item gives undefined here, which equals no project id, so it fails as well.
  return item?.project_id === projectId && !item.locked
}

// What the start makes of an empty editor. "wait": ask again when something changes.
export function resolveStartupDraftAction(input: {
  externalNavClaimed: boolean
  onboardingDone: boolean
  editorHasTabs: boolean
  lastItemId: string | null
}): 'consume' | 'wait' | 'create' {
  // The order matters: navigation from outside settles it even before onboarding is done, while
  // open tabs count only after it. A remembered item gives 'wait', so no draft is created over it.
  if (input.externalNavClaimed) return 'consume'
  if (!input.onboardingDone) return 'wait'
  if (input.editorHasTabs) return 'consume'
  return input.lastItemId ? 'wait' : 'create'
}
