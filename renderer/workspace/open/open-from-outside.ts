import type { NavigateEvents } from '../../../shared/channels/navigate'
import { claimStartupLanding, useAppStore } from '../../shell'
import { localizeIpcError, on, translateCached as t, useToastStore } from '../../ui'
import { runWithoutCapture } from '../nav-history'
import { openDiagramEditor } from './open-item'
import { navigateToProjectHome } from './project-home'

// Opens an item in its project, as one step of the history. For reminders and addresses: they
// come from anywhere.
export function openInProject({
  id,
  projectId,
  type,
  anchor,
}: NavigateEvents['navigate:item']): void {
  const { openItem, setCurrentProjectId } = useAppStore.getState()
  runWithoutCapture(() => setCurrentProjectId(projectId))
  if (type === 'diagram') openDiagramEditor(id, { takesKeyboard: true }).catch(() => {})
  else openItem(id, { takesKeyboard: true, ...(anchor && { revealAnchor: anchor }) })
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
