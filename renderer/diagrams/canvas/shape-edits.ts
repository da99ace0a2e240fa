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

// The box whose text is being written on a canvas, as high as it was in the last report.
const written = new WeakMap<Api, { id: string; height: number }>()

// A box grows with its text. The whiteboard would leave its arrows where the edge was, behind the words.
export function keepArrowsAtEdge(api: Api | null, elements: readonly ExcalidrawElement[]): void {
  if (!api) return
  const former = written.get(api)
  const textId = api.getAppState().editingTextElement?.id
  const isAround = ({ boundElements }: ExcalidrawElement) =>
    boundElements?.some(({ id }) => id === textId)
  const box = textId ? elements.find(isAround) : undefined
  if (box) written.set(api, { id: box.id, height: box.height })
  else written.delete(api)
  if (!box || former?.id !== box.id || former.height === box.height) return
  const moved = (y: number) =>
    y + (box.height - former.height) * Math.min(Math.max((y - box.y) / former.height, 0), 1)
  for (const arrow of elements) {
    if (!isLinearElement(arrow) || !box.boundElements?.some(({ id }) => id === arrow.id)) continue
    const { points, startBinding, endBinding } = arrow
    const heights = points.map(([, y]) => arrow.y + y)
    if (startBinding?.elementId === box.id) heights[0] = moved(heights[0])
    if (endBinding?.elementId === box.id) heights[heights.length - 1] = moved(heights.at(-1))
    const [y] = heights
    mutateElement(arrow, { y, points: points.map(([x], at) => [x, heights[at] - y]) })
  }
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
