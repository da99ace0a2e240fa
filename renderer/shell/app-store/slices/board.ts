/*
 * Holds what the board is drawn from: the columns in use, the column sets by space and by project,
 * and how done tasks, checklists and priorities show. Values come in two ways: through the
 * actions, and through boardMirror, which turns saved settings into fields. Until the settings
 * arrive, the defaults stand.
 */
import {
  DEFAULT_KANBAN_SETTINGS,
  type KanbanSettings,
  normalizeKanbanSettings,
} from '../../../../shared/board/columns'
import {
  DEFAULT_KANBAN_DONE_DISPLAY,
  DEFAULT_KANBAN_DONE_HIDE_DAYS,
  type KanbanDoneDisplay,
  resolveKanbanDoneDisplay,
  resolveKanbanDoneHideDays,
} from '../../../../shared/board/done-display'
import {
  DEFAULT_PRIORITY_SETTINGS,
  normalizePrioritySettings,
  type PrioritySettings,
} from '../../../../shared/board/priorities'
import type { KanbanBySpace, KanbanColumnsByProject } from '../../../../shared/projects/spaces'
import type { SettingsMirror, Slice } from '../slice'

export interface KanbanScope {
  spaceId: string
  spaceName: string
}

export interface BoardSlice {
  // The columns of the active space, and whose they are.
  kanban: KanbanSettings
  kanbanScope: KanbanScope | null
  // The user has changed them, and the sets below don't have it yet.
  isSavingColumns: boolean
  kanbanBySpace: KanbanBySpace
  kanbanColumnsByProject: KanbanColumnsByProject
  kanbanDoneDisplay: KanbanDoneDisplay
  kanbanDoneHideDays: number
  hideCompletedChecklist: boolean
  priorities: PrioritySettings

  setKanban(settings: unknown): void
  setKanbanScope(scope: KanbanScope | null): void
  // Whoever writes column sets only leaves the projects' own selections alone.
  setKanbanTaxonomy(bySpace: KanbanBySpace, columnsByProject?: KanbanColumnsByProject): void
}

export const boardSlice: Slice<BoardSlice> = set => ({
  kanban: DEFAULT_KANBAN_SETTINGS,
  kanbanScope: null,
  isSavingColumns: false,
  kanbanBySpace: {},
  kanbanColumnsByProject: {},
  kanbanDoneDisplay: DEFAULT_KANBAN_DONE_DISPLAY,
  kanbanDoneHideDays: DEFAULT_KANBAN_DONE_HIDE_DAYS,
  hideCompletedChecklist: true,
  priorities: DEFAULT_PRIORITY_SETTINGS,

  // Takes unknown input, so the normalizing has to come before the store.
  setKanban: settings => set({ kanban: normalizeKanbanSettings(settings) }),
  setKanbanScope: kanbanScope => set({ kanbanScope }),
  // Without columnsByProject the spread adds nothing and the old selections stay. An empty object
  // does replace them, and so clears them all.
  setKanbanTaxonomy: (kanbanBySpace, columnsByProject) =>
    set({
      kanbanBySpace,
      ...(columnsByProject && { kanbanColumnsByProject: columnsByProject }),
    }),
})

/**
 * The keys are names of settings, the results are fields of the store. No entry writes `kanban`,
 * so a refresh of the settings leaves the columns in use alone.
 */
export const boardMirror: SettingsMirror = {
  // A setting that is undefined becomes an empty object, as in the slice's first state.
  kanbanBySpace: (kanbanBySpace = {}) => ({ kanbanBySpace }),
  kanbanColumnsByProject: (kanbanColumnsByProject = {}) => ({ kanbanColumnsByProject }),
  kanbanDoneDisplay: mode => ({ kanbanDoneDisplay: resolveKanbanDoneDisplay(mode) }),
  kanbanDoneHideDays: days => ({ kanbanDoneHideDays: resolveKanbanDoneHideDays(days) }),
  // The field has a shorter name than its setting.
  kanbanHideCompletedChecklist: hideCompletedChecklist => ({ hideCompletedChecklist }),
  priorities: priorities => ({ priorities: normalizePrioritySettings(priorities) }),
}
