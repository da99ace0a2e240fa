import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type {
  ExcalidrawElement,
  ExcalidrawImageElement,
} from '@excalidraw/excalidraw/element/types'
import type {
  AppClassProperties,
  AppState,
  ExcalidrawImperativeAPI,
} from '@excalidraw/excalidraw/types'
import { followArrival } from '../../transfer'
import { tellFailure } from './canvas-files'
import { storeLatePictures } from './late-pictures'

// Undoing is the whiteboard's own, and it lacks two things: a picture that came was no step, and went
// with whatever was taken back next; and whoever looked at another page could undo nothing any more.

interface Steps {
  undoStack: unknown[]
  redoStack: unknown[]
}

// It has more than it offers.
export interface Whiteboard
  extends Pick<AppClassProperties, 'files' | 'imageCache' | 'syncActionResult'> {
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
  const stopNoting = notePictures(api, whiteboard, host, itemId)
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

// Twenty scans take so long. Whoever closes the window meanwhile waits for them.
const ARRIVAL_MS = 10_000

// A picture is there before it is read, and gets its size then. Those that come together are one step,
// and whoever takes something back meanwhile means them: his keys wait.
function notePictures(
  api: ExcalidrawImperativeAPI,
  whiteboard: Whiteboard,
  host: Element,
  itemId: string,
): () => void {
  const noted = new Set(api.getSceneElementsIncludingDeleted().map(({ id }) => id))
  const newAmong = (elements: readonly ExcalidrawElement[]) =>
    elements.filter(
      element => element.type === 'image' && !element.isDeleted && !noted.has(element.id),
    ) as ExcalidrawImageElement[]
  const isRead = ({ fileId, status }: ExcalidrawImageElement) =>
    status === 'error' ||
    (fileId && whiteboard.imageCache.get(fileId)?.image instanceof HTMLImageElement)
  const waiting: KeyboardEvent[] = []
  const letWait = (event: Event) => {
    if (!(event instanceof KeyboardEvent) || !isUndoKey(event)) return
    // One that was pasted without its file never comes.
    if (newAmong(api.getSceneElements()).every(({ fileId }) => fileId)) return
    event.preventDefault()
    event.stopPropagation()
    waiting.push(event)
  }
  const goOn = () => {
    for (const event of waiting.splice(0)) {
      event.target?.dispatchEvent(new KeyboardEvent(event.type, event))
    }
  }
  host.addEventListener('keydown', letWait, true)
  const isComing = ({ fileId }: ExcalidrawImageElement) =>
    !fileId || whiteboard.imageCache.get(fileId)?.image instanceof Promise
  let come: ExcalidrawImageElement[] = []
  let endArrival: (() => void) | null = null
  const stopNoting = api.onChange((elements, state) => {
    come = newAmong(elements)
    if (!come.some(isComing)) {
      endArrival?.()
      endArrival = null
    } else if (!endArrival) {
      const arrival = new Promise<void>(resolve => {
        endArrival = resolve
      })
      void followArrival(arrival, ARRIVAL_MS)
    }
    // The step is there with the next change.
    if (come.length === 0 && waiting.length > 0) setTimeout(goOn)
    if (come.length === 0 || !come.every(isRead) || isAtWork(state)) return
    for (const { id } of come) noted.add(id)
    whiteboard.syncActionResult({ captureUpdate: CaptureUpdateAction.IMMEDIATELY })
  })
  return () => {
    host.removeEventListener('keydown', letWait, true)
    stopNoting()
    const late = come.filter(({ fileId }) => !fileId)
    if (late.length > 0)
      void followArrival(storeLatePictures(whiteboard, itemId, late).catch(tellFailure), ARRIVAL_MS)
    endArrival?.()
  }
}

function isUndoKey({ ctrlKey, key, metaKey, target }: KeyboardEvent): boolean {
  const isWriting = target instanceof Element && target.matches('input, textarea')
  return (ctrlKey || metaKey) && /^[yz]$/i.test(key) && !isWriting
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
