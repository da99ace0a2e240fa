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
import { onEditorHistoryDropped, useEditorStore } from '../../workspace'
import { tellFailure } from './canvas-files'
import { storeLatePictures } from './late-pictures'
import type { SceneView } from './scene'
import { dropUnseenPictures, hasUnseenPictures } from './unseen-pictures'
import type { Size } from './viewport-fit'

// Undoing is the whiteboard's own, and it lacks two things: a picture that came was no step, and went
// with whatever was taken back next; and whoever looked at another page could undo nothing any more.

interface Steps {
  undoStack: unknown[]
  redoStack: unknown[]
}

// It has more than it offers.
export interface Whiteboard extends Pick<AppClassProperties, 'files' | 'imageCache'> {
  history: Steps & {
    onHistoryChangedEmitter: {
      trigger(state: { isUndoStackEmpty: boolean; isRedoStackEmpty: boolean }): void
    }
  }
  // What has changed since becomes a step by the first, and none by the second.
  store: { captureIncrement: Capture; updateSnapshot: Capture; snapshot: { elements: Elements } }
}

type Elements = ReadonlyMap<string, ExcalidrawElement>
type Capture = (elements: Elements | undefined, state: unknown) => void

// By their drawings, while those have tabs.
const left = new Map<string, LeftDrawing>()
const MOST_LEFT = 10

interface LeftDrawing extends Steps {
  body: string
  view: LeftView
}

// Whoever goes on with another tool moves a photo instead of drawing on it.
type LeftView = SceneView & Size & Pick<AppState, 'activeTool' | 'penMode' | 'penDetected'>

onEditorHistoryDropped(itemId => {
  for (const id of itemId === null ? [...left.keys()] : [itemId]) forget(id)
})

function forget(itemId: string): void {
  const drawing = left.get(itemId)
  left.delete(itemId)
  // If that fails they go the next time.
  if (drawing && hasUnseenPictures(drawing.body)) dropUnseenPictures(itemId).catch(() => {})
}

// Where the user was in a drawing before he looked at another page, and with what in his hand.
export function leftView(itemId: string): LeftView | undefined {
  return left.get(itemId)?.view
}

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
    showSteps(history)
  }
  const stopNoting = notePictures(api, whiteboard, host, itemId)
  return () => {
    stopNoting()
    const body = readBody()
    if (body === null) return
    const { undoStack, redoStack } = history
    const state = api.getAppState()
    const { scrollX, scrollY, zoom, width, height, activeTool, penMode, penDetected } = state
    left.set(itemId, {
      ...{ undoStack: [...undoStack], redoStack: [...redoStack], body },
      view: { scrollX, scrollY, zoom, width, height, activeTool, penMode, penDetected },
    })
    if (!useEditorStore.getState().tabs.some(tab => tab.itemId === itemId)) forget(itemId)
    const [oldest] = left.keys()
    if (left.size > MOST_LEFT && oldest) left.delete(oldest)
  }
}

function showSteps({ undoStack, redoStack, onHistoryChangedEmitter }: Whiteboard['history']): void {
  onHistoryChangedEmitter.trigger({
    isUndoStackEmpty: undoStack.length === 0,
    isRedoStackEmpty: redoStack.length === 0,
  })
}

// Twenty scans take so long. Whoever closes the window meanwhile waits for them.
const ARRIVAL_MS = 10_000

// A picture is there before it is read, and gets its size then. Those that come together are one step,
// below what is drawn meanwhile. Whoever has taken that back means them next: his keys wait.
function notePictures(
  api: ExcalidrawImperativeAPI,
  whiteboard: Whiteboard,
  host: Element,
  itemId: string,
): () => void {
  const { history, imageCache, store } = whiteboard
  const { undoStack, redoStack } = history
  const coming = new Set<string>()
  let come: ExcalidrawImageElement[] = []
  // The steps from before them.
  let below = 0
  for (const name of ['captureIncrement', 'updateSnapshot'] as const) {
    const capture = store[name]
    store[name] = (elements, state) =>
      capture(elements && new Map([...elements].filter(([id]) => !coming.has(id))), state)
  }

  const isPicture = (element: ExcalidrawElement) => element.type === 'image' && !element.isDeleted
  const isRead = ({ fileId, status }: ExcalidrawImageElement) =>
    status === 'error' || (fileId && imageCache.get(fileId)?.image instanceof HTMLImageElement)
  const waiting: KeyboardEvent[] = []
  const letWait = (event: Event) => {
    if (!(event instanceof KeyboardEvent) || !isUndoKey(event)) return
    const isRedo = event.shiftKey || /y/i.test(event.key)
    const isAtHand = isRedo ? redoStack.length > 0 : undoStack.length > below
    if (come.length === 0 || (isAtHand && waiting.length === 0)) return
    event.preventDefault()
    event.stopPropagation()
    waiting.push(event)
  }
  const takeStep = () => {
    for (const { id } of come) coming.delete(id)
    come = []
    const [height, undone] = [undoStack.length, [...redoStack]]
    const elements = api.getSceneElementsIncludingDeleted()
    store.captureIncrement(new Map(elements.map(each => [each.id, each])), api.getAppState())
    undoStack.splice(below, 0, ...undoStack.splice(height))
    redoStack.splice(0, redoStack.length, ...undone)
    showSteps(history)
  }
  const goOn = () => {
    // The next shape may have been begun since.
    if (!come.every(isRead) || (come.length > 0 && isAtWork(api.getAppState()))) return
    if (come.length > 0) takeStep()
    for (const event of waiting.splice(0)) {
      event.target?.dispatchEvent(new KeyboardEvent(event.type, event))
    }
  }
  host.addEventListener('keydown', letWait, true)
  let endArrival: (() => void) | null = null
  const stopNoting = api.onChange((elements, state) => {
    const pictures = elements.filter(isPicture) as ExcalidrawImageElement[]
    for (const { id, fileId } of pictures) {
      // One that was pasted without its file is a step already, and never comes.
      if (fileId || coming.has(id) || store.snapshot.elements.has(id)) continue
      coming.add(id)
      below = undoStack.length
    }
    come = pictures.filter(({ id }) => coming.has(id))
    if (come.every(isRead)) {
      endArrival?.()
      endArrival = null
    } else if (!endArrival) {
      const arrival = new Promise<void>(resolve => {
        endArrival = resolve
      })
      void followArrival(arrival, ARRIVAL_MS)
    }
    const isOver = come.length === 0 ? waiting.length > 0 : come.every(isRead) && !isAtWork(state)
    // It gets its size right after it was read.
    if (isOver) setTimeout(goOn)
  })
  return () => {
    host.removeEventListener('keydown', letWait, true)
    stopNoting()
    if (come.length > 0)
      void followArrival(storeLatePictures(whiteboard, itemId, come).catch(tellFailure), ARRIVAL_MS)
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
