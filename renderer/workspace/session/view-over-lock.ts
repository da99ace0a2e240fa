import {
  claimStartupLanding,
  isAfterExchange,
  onPlacesRead,
  places,
  useAppStore,
  workspacePorts,
} from '../../shell'
import { isBegunAnew } from '../../ui'
import { useEditorStore } from '../editor-store'

// The user finds what he locked: the board or the calendar of his project, or his pages. Where another
// store has come, he finds the same view of that.

const KEY = 'view-over-lock'
const KEY_OF_PAGE = `zelkora:${KEY}`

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
  // Those places go with the store, and this tells nothing of it.
  sessionStorage.setItem(KEY_OF_PAGE, JSON.stringify({ currentView, isEditorBehind }))
}

// To be called once, before the first render.
export function returnToView(): void {
  if (!isBegunAnew) return
  if (isAfterExchange) {
    returnToBareView()
    return
  }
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

function returnToBareView(): void {
  const view = JSON.parse(sessionStorage.getItem(KEY_OF_PAGE) ?? 'null') as Pick<
    View,
    'currentView' | 'isEditorBehind'
  > | null
  if (view?.isEditorBehind) useAppStore.setState({ currentView: view.currentView })
  else useEditorStore.getState().restoreEditor()
}
