import {
  convertToExcalidrawElements,
  getCommonBounds,
  restoreElements,
} from '@excalidraw/excalidraw'
import type { ExcalidrawElement, ExcalidrawTextElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, BinaryFiles } from '@excalidraw/excalidraw/types'
import {
  type ExcalidrawScenePayload,
  isPlainObject,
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
    elements: restoredShapes(elements),
    appState: prepareExcalidrawAppStateForLoad(appState, view),
    files: files as CanvasScene['files'],
  }
}

// Any program may have written them, and the canvas mends what it can. One that it can't read would take
// the whole page along; left out, it would be gone for good with the next stroke.
export function restoredShapes(elements: readonly unknown[]): ExcalidrawElement[] {
  const shapes = elements.filter(isPlainObject).map(completed)
  try {
    return restore(shapes)
  } catch {
    const untied = { boundElements: null, elbowed: false, link: null }
    return restore(
      shapes.map(shape => ({ ...shape, ...(isReadable(shape) ? {} : untied), index: null })),
    )
  }
}

function restore(shapes: readonly object[]): ExcalidrawElement[] {
  const known = shapes as Parameters<typeof restoreElements>[0]
  return restoreElements(known, null, { repairBindings: true })
}

function isReadable(shape: object): boolean {
  try {
    return restore([shape]).length > 0
  } catch {
    return false
  }
}

type Shape = Record<string, unknown>

const LINES: readonly unknown[] = ['arrow', 'draw', 'freedraw', 'line']

function completed(shape: Shape): Shape {
  const { fontSize, height, points, pressures, text, type, width } = shape
  if (type === 'text') {
    return typeof text === 'string' && fontSize && height && width ? shape : withWords(shape)
  }
  const isDrawn = !LINES.includes(type) || (Array.isArray(points) && points.length > 0)
  const end = [width ?? 100, height ?? 0]
  const drawn = isDrawn ? shape : { ...shape, points: [[0, 0], end] }
  // The canvas looks for how hard the pen pressed at each point.
  return type === 'freedraw' && !pressures ? { ...drawn, pressures: [] } : drawn
}

// The canvas drops words that take no room.
function withWords(shape: Shape): Shape {
  // Null is what many programs write for whatever they leave open.
  const own = Object.fromEntries(Object.entries(shape).filter(([, value]) => value !== null))
  const text = String(own.text ?? own.originalText ?? '')
  const [whole] = convertToExcalidrawElements([{ x: 0, y: 0, ...own, type: 'text', text }])
  const { fontSize, height, width } = whole as ExcalidrawTextElement
  // Its font may be on its way yet, and be wider than the one that is measured in its place.
  const letters = Math.max(...text.split('\n').map(line => line.length))
  return {
    ...whole,
    ...own,
    text,
    originalText: String(own.originalText ?? text),
    height: own.height || height,
    width: own.width || Math.max(width, letters * fontSize * 0.6),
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
