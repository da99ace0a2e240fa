import type { NavigateEvents } from '../../../shared/channels/navigate'
import { claimStartupLanding, useAppStore } from '../../shell'
import { isAnyModalOpen, localizeIpcError, on, translateCached as t, useToastStore } from '../../ui'
import { runWithoutCapture } from '../nav-history'
import { openDiagramEditor } from './open-item'
import { navigateToProjectHome } from './project-home'

// Opens an item in its project, as one step of the history. For reminders and addresses: they
// come from anywhere. Below a dialog the page waits for its end: what is typed belongs to the dialog.
export function openInProject({
  id,
  projectId,
  type,
  anchor,
}: NavigateEvents['navigate:item']): void {
  const { openItem, setCurrentProjectId } = useAppStore.getState()
  runWithoutCapture(() => setCurrentProjectId(projectId))
  const takesKeyboard = !isAnyModalOpen()
  if (type === 'diagram') openDiagramEditor(id, { takesKeyboard }).catch(() => {})
  else openItem(id, { takesKeyboard, ...(anchor && { revealAnchor: anchor }) })
}

// What was opened outside the program goes before the page that a start would show.
export function followNavigation(): () => void {
  const stops = [
    on('navigate:item', target => {
      claimStartupLanding()
      openInProject(target)
    }),
    on('navigate:project', ({ projectId }) => {
      claimStartupLanding()
      navigateToProjectHome(projectId).catch(error =>
        useToastStore.getState().push(localizeIpcError(error, t('search.loadFailed')), 'error'),
      )
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
