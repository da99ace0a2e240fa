/*
 * Passes changed settings to the setters of the app store, and leaves alone what the change
 * doesn't contain. Priorities with an empty label and a calendar with an invalid range are held
 * back, so the window goes on showing the last good ones while the user is still typing.
 */
import { hasEmptyPriorityLabels } from '../../shared/board/priorities'
import { useAppStore } from '../shell'
import { type DraftFields, isCalendarRangeValid } from './stored-fields'

// What changed in the settings shows in the window at once.
export function showInWindow(changed: Partial<DraftFields>): void {
  const app = useAppStore.getState()
  const { navControlsVisible, sidebar, recent, editor, priorities, calendar } = changed
  // Compared with `undefined` because false is a real value here: a truthiness check would never
  // hide the controls.
  if (navControlsVisible !== undefined) app.setNavControlsVisible(navControlsVisible)
  if (sidebar) app.setShowArchivedProjects(sidebar.showArchivedProjects)
  if (recent) app.setRecentSettings(recent)
  if (editor) {
    app.setSpellcheckEnabled(editor.spellcheckEnabled)
    app.setTypographyEnabled(editor.typographyEnabled)
    app.setLayoutWidthDefault(editor.layoutWidth)
  }
  if (changed.kanbanHideCompletedChecklist !== undefined) {
    app.setHideCompletedChecklist(changed.kanbanHideCompletedChecklist)
  }
  if (changed.kanbanDoneDisplay) app.setKanbanDoneDisplay(changed.kanbanDoneDisplay)
  if (changed.kanbanDoneHideDays) app.setKanbanDoneHideDays(changed.kanbanDoneHideDays)
  if (priorities && !hasEmptyPriorityLabels(priorities)) app.setPriorities(priorities)
  if (calendar && isCalendarRangeValid(calendar)) app.setCalendarSettings(calendar)
}
