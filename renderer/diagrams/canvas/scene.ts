import { getCommonBounds, restoreElements } from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, BinaryFiles } from '@excalidraw/excalidraw/types'
import {
  type ExcalidrawScenePayload,
  prepareExcalidrawAppStateForLoad,
} from '../../../shared/pages/diagram-body'
import { fitToViewport, type Size } from './viewport-fit'

// The scene as the canvas gets it: restored by its own rules, with the view it opens in.
export interface CanvasScene {
  elements: readonly ExcalidrawElement[]
  appState: Partial<AppState>
  files: BinaryFiles
}

export function canvasScene(
  { elements, appState, files }: ExcalidrawScenePayload,
  view: Partial<AppState>,
): CanvasScene {
  return {
    // Any program may have written them; the canvas mends what it can.
    elements: restoreElements(elements as Parameters<typeof restoreElements>[0], null, {
      repairBindings: true,
    }),
    appState: prepareExcalidrawAppStateForLoad(appState, view),
    files: files as CanvasScene['files'],
  }
}

export type SceneView = Pick<AppState, 'scrollX' | 'scrollY' | 'zoom'>

export function fittedView(
  elements: readonly ExcalidrawElement[],
  size: Size,
  coveredBelowPx = 0,
): SceneView | null {
  const visible = elements.filter(element => !element.isDeleted)
  const fit =
    visible.length > 0 ? fitToViewport(getCommonBounds(visible), size, coveredBelowPx) : null
  // The canvas marks zooms that passed its own limits.
  return fit && { ...fit, zoom: { value: fit.zoom as AppState['zoom']['value'] } }
}
