import { claimStartupLanding, onPlacesRead, places, useAppStore, workspacePorts } from '../../shell'
import { isAfterLock } from '../../ui'
import { useEditorStore } from '../editor-store'

// The user finds what he locked: the board or the calendar of his project, or his pages.

const KEY = 'view-over-lock'

interface View {
  currentView: 'board' | 'calendar'
  currentProjectId: string | null
  isEditorBehind: boolean
  // At the side of them.
  selectedItemId: string | null
  itemPanelFullscreen: boolean
}

export function keepView(): void {
  const { currentProjectId, currentView, itemPanelFullscreen, selectedItemId } =
    useAppStore.getState()
  const isEditorBehind = useEditorStore.getState().editorMinimized
  const view: View = {
    ...{ currentProjectId, currentView, isEditorBehind },
    ...{ itemPanelFullscreen, selectedItemId },
  }
  places.setItem(KEY, JSON.stringify(view))
}

// To be called once, before the first render.
export function returnToView(): void {
  if (!isAfterLock) return
  onPlacesRead(() => {
    // Nothing but `keepView` writes it.
    const view = JSON.parse(places.getItem(KEY) || 'null') as View | null
    if (!view?.isEditorBehind) return
    const { currentProjectId, currentView, itemPanelFullscreen, selectedItemId } = view
    useAppStore.setState({ currentProjectId, currentView })
    // The tabs come back behind it.
    claimStartupLanding()
    useEditorStore.getState().minimizeEditor()
    if (selectedItemId) {
      workspacePorts.openAtSide(selectedItemId, itemPanelFullscreen).catch(() => {})
    }
  })
}
