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
  setKanbanDoneDisplay(mode: unknown): void
  setKanbanDoneHideDays(days: unknown): void
  setHideCompletedChecklist(hide: boolean): void
  setPriorities(priorities: unknown): void
}

export const boardSlice: Slice<BoardSlice> = set => ({
  kanban: DEFAULT_KANBAN_SETTINGS,
  kanbanScope: null,
  kanbanBySpace: {},
  kanbanColumnsByProject: {},
  kanbanDoneDisplay: DEFAULT_KANBAN_DONE_DISPLAY,
  kanbanDoneHideDays: DEFAULT_KANBAN_DONE_HIDE_DAYS,
  hideCompletedChecklist: true,
  priorities: DEFAULT_PRIORITY_SETTINGS,

  setKanban: settings => set({ kanban: normalizeKanbanSettings(settings) }),
  setKanbanScope: kanbanScope => set({ kanbanScope }),
  setKanbanTaxonomy: (kanbanBySpace, columnsByProject) =>
    set({
      kanbanBySpace,
      ...(columnsByProject && { kanbanColumnsByProject: columnsByProject }),
    }),
  setKanbanDoneDisplay: mode => set({ kanbanDoneDisplay: resolveKanbanDoneDisplay(mode) }),
  setKanbanDoneHideDays: days => set({ kanbanDoneHideDays: resolveKanbanDoneHideDays(days) }),
  setHideCompletedChecklist: hideCompletedChecklist => set({ hideCompletedChecklist }),
  setPriorities: priorities => set({ priorities: normalizePrioritySettings(priorities) }),
})

export const mirrorBoardSettings: SettingsMirror = settings => ({
  kanbanBySpace: settings.kanbanBySpace ?? {},
  kanbanColumnsByProject: settings.kanbanColumnsByProject ?? {},
  kanbanDoneDisplay: resolveKanbanDoneDisplay(settings.kanbanDoneDisplay),
  kanbanDoneHideDays: resolveKanbanDoneHideDays(settings.kanbanDoneHideDays),
  hideCompletedChecklist: Boolean(settings.kanbanHideCompletedChecklist),
  priorities: normalizePrioritySettings(settings.priorities),
})
