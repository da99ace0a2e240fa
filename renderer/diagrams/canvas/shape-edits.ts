import {
  CaptureUpdateAction,
  isLinearElement,
  mutateElement,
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

// The shapes of a canvas as its last report had them.
const reported = new WeakMap<Api, ReadonlyMap<string, { height: number; version: number }>>()

// Gives the lines of placed shapes the points that their edges want, and arrows their place at boxes
// that grew, once the canvas has finished its report. It is part of the change that caused it, and no
// step of its own to undo.
export function followEdges(api: Api | null, elements: readonly ExcalidrawElement[]): void {
  if (!api) return
  const lines = reconcileShapeRoundness(elements as readonly SceneElement[])
  const patches = [...lines, ...arrowsAtEdge(api, elements)]
  reported.set(api, new Map(elements.map(({ id, height, version }) => [id, { height, version }])))
  if (patches.length === 0) return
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

// A box grows with its text and with the size of its letters. The whiteboard would leave its arrows
// where the edge was, behind the words. After other changes it has moved them itself.
function arrowsAtEdge(api: Api, elements: readonly ExcalidrawElement[]): ExcalidrawElement[] {
  const former = reported.get(api)
  const formerHeight = ({ id, height }: ExcalidrawElement) => former?.get(id)?.height ?? height
  const grown = elements.filter(box => formerHeight(box) !== box.height)
  if (grown.length === 0) return []
  const moved = (y: number, binding: { elementId: string } | null) => {
    const box = grown.find(({ id }) => id === binding?.elementId)
    if (!box) return y
    const height = formerHeight(box)
    return y + (box.height - height) * Math.min(Math.max((y - box.y) / height, 0), 1)
  }
  const isWriting = api.getAppState().editingTextElement !== null
  return elements.filter(isLinearElement).flatMap(arrow => {
    const heights = arrow.points.map(([, y]) => arrow.y + y)
    const y = moved(heights[0], arrow.startBinding)
    const end = moved(heights.at(-1), arrow.endBinding)
    const isLeft = former?.get(arrow.id)?.version === arrow.version
    if (!isLeft || (y === heights[0] && end === heights.at(-1))) return []
    const points = [y, ...heights.slice(1, -1), end].map((at, index) => [
      arrow.points[index][0],
      at - y,
    ])
    const before = { ...arrow }
    // Only so does an elbow arrow find its way.
    mutateElement(arrow, { y, points }, isWriting)
    // What is written becomes a step once it is done, with all that has changed until then.
    if (isWriting) return []
    const after = { ...arrow }
    Object.assign(arrow, before)
    return [after]
  })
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
