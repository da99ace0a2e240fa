import {
  CaptureUpdateAction,
  newElementWith,
  sceneCoordsToViewportCoords,
  viewportCoordsToSceneCoords,
} from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { commonLabelTarget, type LabelTarget, shapeLabelTarget } from '../shapes/shape-label'
import type { SceneElement } from '../shapes/shape-mark'
import { reconcileShapeRoundness } from '../shapes/shape-rounding'

type Api = ExcalidrawImperativeAPI

// Gives the lines of placed shapes the points that their edges want, once the canvas has finished
// its report. It is part of the change that caused it, and no step of its own to undo.
export function followEdges(api: Api | null, elements: readonly ExcalidrawElement[]): void {
  const patches = reconcileShapeRoundness(elements as readonly SceneElement[])
  if (!api || patches.length === 0) return
  const patchOf = new Map(patches.map(({ id, ...patch }) => [id, patch]))
  queueMicrotask(() =>
    api.updateScene({
      elements: api.getSceneElementsIncludingDeleted().map(element => {
        const patch = patchOf.get(element.id)
        return patch ? newElementWith(element, patch as Partial<typeof element>) : element
      }),
      captureUpdate: CaptureUpdateAction.NEVER,
    }),
  )
}

// True while the canvas gets a double click again.
let isReplaying = false

// The canvas would enter the group of a placed shape and leave it at that. So the shape's base is
// chosen in it first, and the canvas gets the double click a moment later.
export function editShapeLabel(api: Api, event: MouseEvent): void {
  const surface = event.target
  const view = api.getAppState()
  if (isReplaying || event.defaultPrevented || !isCanvasSurface(surface)) return
  if (!isPlainClick(event) || !isChoosing(view)) return
  const elements = api.getSceneElements() as readonly SceneElement[]
  const target = shapeLabelTarget(elements, viewportCoordsToSceneCoords(event, view))
  if (target) beginLabel(api, surface, event, target)
}

// Enter does the same for the shape that is chosen.
export function nameChosenShape(api: Api, event: KeyboardEvent): void {
  const view = api.getAppState()
  const surface = (event.target as Element).querySelector('.excalidraw__canvas.interactive')
  if (!isChoosing(view) || !isCanvasSurface(surface)) return
  const chosen = api.getSceneElements().filter(({ id }) => view.selectedElementIds[id])
  const target = commonLabelTarget(chosen as readonly SceneElement[])
  if (target) beginLabel(api, surface, event, target)
}

function beginLabel(
  api: Api,
  surface: HTMLCanvasElement,
  event: Event,
  { baseId, groupId }: LabelTarget,
): void {
  const base = api.getSceneElements().find(({ id }) => id === baseId)
  if (!base) return
  event.preventDefault()
  event.stopPropagation()
  api.updateScene({
    appState: {
      selectedElementIds: { [base.id]: true },
      selectedGroupIds: {},
      editingGroupId: groupId,
    },
    captureUpdate: CaptureUpdateAction.NEVER,
  })
  const middle = { sceneX: base.x + base.width / 2, sceneY: base.y + base.height / 2 }
  const { x: clientX, y: clientY } = sceneCoordsToViewportCoords(middle, api.getAppState())
  requestAnimationFrame(() => {
    isReplaying = true
    try {
      const init = { bubbles: true, cancelable: true, clientX, clientY }
      surface.dispatchEvent(new MouseEvent('dblclick', init))
    } finally {
      isReplaying = false
    }
  })
}

function isCanvasSurface(target: unknown): target is HTMLCanvasElement {
  return target instanceof HTMLCanvasElement && target.matches('.excalidraw__canvas.interactive')
}

function isPlainClick({ ctrlKey, metaKey, altKey, shiftKey }: MouseEvent): boolean {
  return !ctrlKey && !metaKey && !altKey && !shiftKey
}

function isChoosing({ activeTool, editingTextElement, viewModeEnabled }: AppState): boolean {
  return activeTool.type === 'selection' && !editingTextElement && !viewModeEnabled
}
