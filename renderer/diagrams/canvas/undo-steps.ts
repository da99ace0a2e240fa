import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImageElement } from '@excalidraw/excalidraw/element/types'
import type {
  AppClassProperties,
  AppState,
  ExcalidrawImperativeAPI,
} from '@excalidraw/excalidraw/types'

// Undoing is the whiteboard's own, and it lacks two things: a picture that came was no step, and went
// with whatever was taken back next; and whoever looked at another page could undo nothing any more.

interface Steps {
  undoStack: unknown[]
  redoStack: unknown[]
}

// It has more than it offers.
interface Whiteboard extends Pick<AppClassProperties, 'imageCache' | 'syncActionResult'> {
  history: Steps & {
    onHistoryChangedEmitter: {
      trigger(state: { isUndoStackEmpty: boolean; isRedoStackEmpty: boolean }): void
    }
  }
}

// By their drawings, while the window is open.
const left = new Map<string, Steps & { body: string }>()
const MOST_LEFT = 10

export interface UndoneDrawing {
  itemId: string
  // The body that the canvas began with, and the one that it leaves, if that can be saved.
  opened: string
  readBody(): string | null
}

// For a canvas that has loaded. Answers how to stop.
export function keepUndoSteps(
  api: ExcalidrawImperativeAPI,
  host: Element,
  { itemId, opened, readBody }: UndoneDrawing,
): () => void {
  const whiteboard = whiteboardIn(host)
  if (!whiteboard) return () => {}
  const { history } = whiteboard
  const former = left.get(itemId)
  left.delete(itemId)
  // What has changed elsewhere since may lack the shapes that the steps speak of.
  if (former?.body === opened) {
    history.undoStack.push(...former.undoStack)
    history.redoStack.push(...former.redoStack)
    history.onHistoryChangedEmitter.trigger({
      isUndoStackEmpty: history.undoStack.length === 0,
      isRedoStackEmpty: history.redoStack.length === 0,
    })
  }
  const stopNoting = notePictures(api, whiteboard)
  return () => {
    stopNoting()
    const body = readBody()
    if (body === null) return
    const { undoStack, redoStack } = history
    left.set(itemId, { undoStack: [...undoStack], redoStack: [...redoStack], body })
    const [oldest] = left.keys()
    if (left.size > MOST_LEFT && oldest) left.delete(oldest)
  }
}

// A picture is there before it is read, and gets its size then. Those that come together are one step.
function notePictures(api: ExcalidrawImperativeAPI, whiteboard: Whiteboard): () => void {
  const noted = new Set(api.getSceneElementsIncludingDeleted().map(({ id }) => id))
  const isRead = ({ fileId, status }: ExcalidrawImageElement) =>
    status === 'error' ||
    (fileId && whiteboard.imageCache.get(fileId)?.image instanceof HTMLImageElement)
  return api.onChange((elements, state) => {
    const come = elements.filter(
      element => element.type === 'image' && !element.isDeleted && !noted.has(element.id),
    ) as ExcalidrawImageElement[]
    if (come.length === 0 || !come.every(isRead) || isAtWork(state)) return
    for (const { id } of come) noted.add(id)
    whiteboard.syncActionResult({ captureUpdate: CaptureUpdateAction.IMMEDIATELY })
  })
}

// What is half done would become a step, too.
function isAtWork(state: AppState): boolean {
  return (
    state.selectedElementsAreBeingDragged ||
    [state.newElement, state.multiElement, state.resizingElement].some(Boolean) ||
    [state.editingTextElement, state.pendingImageElementId].some(Boolean)
  )
}

interface Fiber {
  return: Fiber | null
  stateNode: unknown
}

// Nothing that it hands out leads to the whiteboard itself. React notes at each element what has drawn it.
function whiteboardIn(host: Element): Whiteboard | null {
  const container = host.querySelector('.excalidraw-container')
  const entry = Object.entries(container ?? {}).find(([name]) => name.startsWith('__reactFiber$'))
  let fiber: Fiber | null = entry?.[1] ?? null
  while (fiber && !isWhiteboard(fiber.stateNode)) fiber = fiber.return
  return fiber ? (fiber.stateNode as Whiteboard) : null
}

function isWhiteboard(node: unknown): boolean {
  return typeof node === 'object' && node !== null && 'history' in node && 'imageCache' in node
}
