import {
  claimStartupLanding,
  isAfterExchange,
  onPlacesRead,
  places,
  useAppStore,
  workspacePorts,
} from '../../shell'
import { isBegunAnew, pageBridge } from '../../ui'
import { useEditorStore } from '../editor-store'

// The user finds what he locked: the board or the calendar of his project, or his pages. Where another
// store has come, he finds the same view of that.

const KEY = 'view-over-lock'
const KEY_OF_PAGE = `zelkora:${KEY}`

// Each window has its own.
interface View {
  // Of the window that notes it.
  id: string
  currentView: 'board' | 'calendar'
  isEditorBehind: boolean
}

interface Place {
  currentProjectId: string | null
  // At the side of them.
  selectedItemId: string | null
  itemPanelFullscreen: boolean
}

// Noted twice, the same view is no change: a restore asks again whether anything has changed.
const id = crypto.randomUUID()

// Nobody tells when a window is gone for good.
const OTHERS_MAX = 9

export function keepView(): void {
  const { currentProjectId, currentView, itemPanelFullscreen, selectedItemId } =
    useAppStore.getState()
  const view: View = { id, currentView, isEditorBehind: useEditorStore.getState().editorMinimized }
  const place: Place = { currentProjectId, itemPanelFullscreen, selectedItemId }
  // What tells something of the store goes with it. There all windows note theirs.
  const others = Object.entries(notedPlaces()).filter(([each]) => each !== id)
  const noted = Object.fromEntries(others.slice(-OTHERS_MAX))
  places.setItem(KEY, JSON.stringify({ ...noted, [id]: place }))
  sessionStorage.setItem(KEY_OF_PAGE, JSON.stringify(view))
}

// To be called once, before the first render.
export function returnToView(): void {
  if (!isBegunAnew) return
  // Nothing but `keepView` writes them.
  const view = JSON.parse(sessionStorage.getItem(KEY_OF_PAGE) ?? 'null') as View | null
  if (isAfterExchange) {
    if (view?.isEditorBehind) useAppStore.setState({ currentView: view.currentView })
    else useEditorStore.getState().restoreEditor()
    return
  }
  if (!view?.isEditorBehind) return
  const stop = onPlacesRead(() => {
    // This page may stay over the next lock, with another view.
    stop()
    const place = notedPlaces()[view.id]
    useAppStore.setState({ currentView: view.currentView })
    // The tabs come back behind it.
    claimStartupLanding()
    useEditorStore.getState().minimizeEditor()
    // They have single keys, and a place for a text only at their side.
    if (!place?.selectedItemId) pageBridge()?.takeFirstLetters()
    if (!place) return
    const { currentProjectId, itemPanelFullscreen, selectedItemId } = place
    useAppStore.setState({ currentProjectId })
    if (selectedItemId) {
      workspacePorts.openAtSide(selectedItemId, itemPanelFullscreen).catch(() => {})
    }
  })
}

function notedPlaces(): Record<string, Place> {
  return JSON.parse(places.getItem(KEY) || '{}') as Record<string, Place>
}
