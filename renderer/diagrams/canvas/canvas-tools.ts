/*
 * Small actions that the toolbar runs on the whiteboard's API. They hold no state of their own:
 * what a toggle turns to is worked out from the app state at the moment of the press. Scene
 * updates made here stay out of the undo history.
 */
import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { SHAPE_PALETTE_SIDEBAR } from '../shapes/palette-sidebar'
import type { ToolId } from './tool-state'

type Api = ExcalidrawImperativeAPI

export function selectTool(api: Api, id: Exclude<ToolId, 'custom'>): void {
  // Whoever takes one no longer wants to look only.
  if (api.getAppState().viewModeEnabled) {
    api.updateScene({
      appState: { viewModeEnabled: false },
      captureUpdate: CaptureUpdateAction.NEVER,
    })
  }
  if (id === 'image') api.setActiveTool({ type: id, insertOnCanvasDirectly: true })
  else api.setActiveTool({ type: id })
}

export function toggleLock(api: Api): void {
  const { type, locked } = api.getAppState().activeTool
  // A custom tool is not locked but gives way to selection, as a locked one does. With the
  // rectangle active, one press locks it and the next goes back to selection.
  if (locked || type === 'custom') api.setActiveTool({ type: 'selection', locked: false })
  else api.setActiveTool({ type, locked: true })
}

export function toggleHand(api: Api): void {
  const isHand = api.getAppState().activeTool.type === 'hand'
  api.setActiveTool({ type: isHand ? 'selection' : 'hand' })
}

export function togglePen(api: Api): void {
  api.updateScene({
    appState: { penMode: !api.getAppState().penMode },
    captureUpdate: CaptureUpdateAction.NEVER,
  })
}

export function togglePalette(api: Api): void {
  api.toggleSidebar({ name: SHAPE_PALETTE_SIDEBAR })
}
