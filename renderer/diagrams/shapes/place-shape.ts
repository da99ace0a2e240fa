/*
 * Turns a shape template into whiteboard elements, either straight into the scene or as the data
 * of a drag. Both ways build them through shapeElements, with the colours, strokes and font now
 * set in the editor.
 */
import { CaptureUpdateAction, viewportCoordsToSceneCoords } from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { materializeShape, type PlacedElement } from '../../../shared/shapes/placing'
import type { ShapeTemplate } from '../../../shared/shapes/template'

type Api = ExcalidrawImperativeAPI

// The whiteboard's own kind of drag: it places what comes so where it is dropped.
export const SHAPE_LIBRARY_MIME = 'application/vnd.excalidrawlib+json'

// Puts the shape in the middle of what the sidebar leaves free of the canvas, and selects it.
export function placeInMiddle(api: Api, template: ShapeTemplate, sidebar: Element | null): void {
  const view = api.getAppState()
  const { offsetLeft, offsetTop, width, height } = view
  // With the canvas at 100, 1000 wide, and a sidebar starting at 858, the middle is 479; without a
  // sidebar it is 600.
  const right = sidebar?.getBoundingClientRect().left ?? offsetLeft + width
  const middle = { clientX: (offsetLeft + right) / 2, clientY: offsetTop + height / 2 }
  const placed = shapeElements(api, template, viewportCoordsToSceneCoords(middle, view))
  // The given list replaces the scene's, so the deleted elements must be in it too. IMMEDIATELY
  // makes the placing an undo step of its own.
  api.updateScene({
    elements: [
      ...api.getSceneElementsIncludingDeleted(),
      // Whole elements of the whiteboard's kind, but for the layer, which it gives them itself.
      ...(placed as unknown as ExcalidrawElement[]),
    ],
    appState: {
      selectedElementIds: chosen(placed.map(({ id }) => id)),
      selectedGroupIds: chosen(placed.flatMap(({ groupIds }) => groupIds)),
    },
    captureUpdate: CaptureUpdateAction.IMMEDIATELY,
  })
  // With a drawing tool still active, the next press would draw instead of moving the shape.
  api.setActiveTool({ type: 'selection' })
}

export function dragShape(api: Api, template: ShapeTemplate, data: DataTransfer): void {
  // Centred on the origin, as the place of the drop isn't known yet.
  const elements = shapeElements(api, template, { x: 0, y: 0 })
  const payload = {
    type: 'excalidrawlib',
    version: 2,
    source: 'zelkora',
    libraryItems: [{ id: template.id, elements }],
  }
  // Browsers accept data only while dragstart is handled, so this must be called from there,
  // without waiting.
  data.setData(SHAPE_LIBRARY_MIME, JSON.stringify(payload))
  data.effectAllowed = 'copy'
}

function shapeElements(
  api: Api,
  template: ShapeTemplate,
  center: { x: number; y: number },
): PlacedElement[] {
  return materializeShape(template, {
    center,
    style: editorStyle(api.getAppState()),
    // Fresh ids let the same template be placed many times in one scene.
    nextId: () => crypto.randomUUID(),
  })
}

function editorStyle(view: AppState) {
  return {
    strokeColor: view.currentItemStrokeColor,
    strokeWidth: view.currentItemStrokeWidth,
    strokeStyle: view.currentItemStrokeStyle,
    fontFamily: view.currentItemFontFamily,
    roughness: view.currentItemRoughness,
  }
}

/**
 * The whiteboard keeps a selection as a map by id. A group id shared by several elements ends up
 * as one key.
 */
function chosen(ids: readonly string[]): Record<string, true> {
  return Object.fromEntries(ids.map(id => [id, true]))
}
