import {
  type LegacySelection,
  legacySelectionFromScope,
  SCOPE_ALL,
  type Scope,
} from '../../../../shared/projects/scope'
import { useScopeStore } from '../../scope-store'
import { workspacePorts } from '../../workspace-ports'
import type { SettingsMirror, Slice } from '../slice'

// The project, the space and the scope that the user is in.
export interface ProjectsSlice {
  // Null: all projects of the scope.
  currentProjectId: string | null
  // What the assistant follows, unless a scope is pinned.
  sidebarChatSelection: LegacySelection
  projectEditRequestId: string | null
  activeSpaceId: string | null
  // Null: the built-in name.
  defaultSpaceName: string | null
  // Null while it isn't known which projects belong to the active space.
  activeSpaceProjectIds: ReadonlySet<string> | null

  setCurrentProjectId(id: string | null): void
  setActiveScope(scope: Scope): void
  // Another space is shown. Where that leads is recorded when its tabs are there.
  leaveScope(): void
  setSidebarChatSelection(selection: LegacySelection): void
  requestProjectEdit(projectId: string): void
  clearProjectEditRequest(): void
  setActiveSpaceId(id: string | null): void
  setDefaultSpaceName(name: string | null): void
}

export const projectsSlice: Slice<ProjectsSlice> = set => {
  const { setScope } = useScopeStore.getState()
  const enterScope = (scope: Scope) => {
    setScope(scope)
    set({
      sidebarChatSelection: legacySelectionFromScope(scope),
      currentProjectId: scope.kind === 'project' ? scope.projectId : null,
    })
  }
  const setActiveScope = (scope: Scope) => {
    enterScope(scope)
    workspacePorts.captureLocation()
  }
  return {
    currentProjectId: null,
    sidebarChatSelection: null,
    projectEditRequestId: null,
    activeSpaceId: null,
    defaultSpaceName: null,
    activeSpaceProjectIds: null,

    setCurrentProjectId: id => setActiveScope(id ? { kind: 'project', projectId: id } : SCOPE_ALL),
    setActiveScope,
    leaveScope: () => enterScope(SCOPE_ALL),
    setSidebarChatSelection(selection) {
      setScope(scopeFromSelection(selection))
      set({
        sidebarChatSelection: selection,
        ...(selection?.kind === 'project' && { currentProjectId: selection.projectId }),
      })
    },
    requestProjectEdit: projectEditRequestId => set({ projectEditRequestId }),
    clearProjectEditRequest: () => set({ projectEditRequestId: null }),
    // Nobody may see the new space with the projects of the old one.
    setActiveSpaceId: activeSpaceId =>
      set(state =>
        state.activeSpaceId === activeSpaceId
          ? state
          : { activeSpaceId, activeSpaceProjectIds: null },
      ),
    setDefaultSpaceName: defaultSpaceName => set({ defaultSpaceName }),
  }
}

export const projectsSeed: SettingsMirror = {
  activeSpaceId: (saved, { activeSpaceId }) => ({
    activeSpaceId: activeSpaceId ?? (saved || null),
  }),
  defaultSpaceName: name => (name ? { defaultSpaceName: name } : {}),
}

function scopeFromSelection(selection: LegacySelection): Scope {
  if (!selection) return SCOPE_ALL
  return selection.kind === 'project'
    ? { kind: 'project', projectId: selection.projectId }
    : { kind: 'folder', folderId: selection.folderId }
}
