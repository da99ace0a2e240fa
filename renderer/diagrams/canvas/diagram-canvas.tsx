/*
 * Puts the whiteboard of one diagram on the page and ties it to the tab, the toolbar and the
 * stored body. The restored scene goes both to the editor and to the saving object; the editor
 * then reports snapshots to that object, which hands bodies up through onChange. In the other
 * direction, a body that comes in through the props is merged into the open canvas where that can
 * be done. Much of the wiring waits until the API is there and the canvas has settled. Keys and
 * drops are caught on the host element before the whiteboard gets them.
 */
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import {
  type DragEvent,
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import {
  type ExcalidrawScenePayload,
  isExcalidrawFileName,
} from '../../../shared/pages/diagram-body'
import { ESC_OWNER_ATTR, translateCached, useToastStore } from '../../ui'
import {
  EditorToolbar,
  holdOpenTab,
  type ItemEditorProps,
  useCompactMode,
  useEditorStore,
} from '../../workspace'
import { type CanvasCommands, offerCanvasCommands } from '../canvas-commands'
import { isShapePaletteHotkey, SHAPE_PALETTE_SIDEBAR } from '../shapes/palette-sidebar'
import { loadShapePaletteState } from '../shapes/palette-state'
import { noteArrowMoves } from './arrow-moves'
import { createCanvasBackground } from './canvas-background'
import { CanvasEditor } from './canvas-editor'
import {
  clearCanvas,
  copyPng,
  exportPng,
  exportScene,
  exportSvg,
  importScene,
  showScene,
  tellFailure,
} from './canvas-files'
import {
  goOnWriting,
  hideWindowKeys,
  isClearKey,
  keepKeyboard,
  leaveFocusElsewhere,
  leaveFocusToText,
  leaveSelection,
  readInLatin,
  redoByY,
  stopHelpKey,
} from './canvas-keys'
import { keepClearOfPanels, keepMenuInside } from './canvas-layout'
import { dropEachPicture, refuseShapeLibrary } from './canvas-pasting'
import { DiagramToolbar } from './diagram-toolbar'
import { EmptyHint } from './empty-hint'
import { followScene, newsBetween } from './follow-scene'
import { keepPenAlone } from './pen-alone'
import type { SceneSnapshot } from './save-gate'
import { canvasScene } from './scene'
import { createSceneSaving } from './scene-saving'
import { nameChosenShape } from './shape-edits'
import type { ToolState } from './tool-state'
import { keepUndoSteps, leftView } from './undo-steps'

const TOOLBAR_COMPACT_BELOW_PX = 695

// From the last stroke on.
const REST_MS = 3000

export interface DiagramCanvasProps extends ItemEditorProps {
  // The body that the canvas begins with, and the scene in it.
  opened: string
  /**
   * Read at the first render only. Later changes come in through the body instead.
   */
  stored: ExcalidrawScenePayload
}

// The canvas of one diagram with its tools. Nobody can draw on it before it has loaded: what it
// changes on its own until then is no edit.
export default function DiagramCanvas(props: DiagramCanvasProps) {
  const { itemId, editable, pageActions } = props
  // Holds the newest props, so that the saving object, which is made once, calls the present
  // callbacks and not those of the first render. The layout effect that fills it stands ahead of
  // the others, as effects run in the order they are declared and some of those read it.
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const host = useRef<HTMLDivElement>(null)
  const { ref: rowRef, compact } = useCompactMode(TOOLBAR_COMPACT_BELOW_PX)
  const [api, setApi] = useState<ExcalidrawImperativeAPI | null>(null)
  const [tools, setTools] = useState<ToolState | null>(null)
  // Until this turns true the host is inert, the toolbar is an empty span, no handle is registered
  // and no incoming body is followed.
  const [isSettled, setSettled] = useState(false)
  const [isDrawing, setDrawing] = useState(false)
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Restored here already: what the canvas drops or renumbers at loading is then no loss to the
  // gate that compares the two.
  const [scene] = useState(() =>
    canvasScene(props.stored, { ...openingState(), ...leftView(itemId) }),
  )
  // The initializer of a state keeps one saving object for the life of the component. The scene it
  // compares with is the very one that the editor is given.
  const [saving] = useState(() =>
    createSceneSaving({
      stored: scene,
      body: props.opened,
      onBody: body => latest.current.onChange(body),
      onPendingEdit() {
        latest.current.onPendingEdit()
        setDrawing(true)
        // Each edit starts the wait anew. Strokes at 0 and 2000 ms keep the diagram in use until
        // 5000 ms, not 3000.
        clearTimeout(rest.current)
        rest.current = setTimeout(setDrawing, REST_MS, false)
      },
      onSettled: () => setSettled(true),
      onRefused: () => useToastStore.getState().push(translateCached('tabBar.saveFailed'), 'error'),
      whenFontsAreReady: () => document.fonts.ready,
    }),
  )
  const onReport = useCallback((snapshot: SceneSnapshot) => saving.report(snapshot), [saving])

  useLayoutEffect(() => saving.start(), [saving])
  useEffect(() => (host.current ? leaveFocusElsewhere(host.current) : undefined), [])
  useEffect(() => (host.current ? keepPenAlone(host.current) : undefined), [])
  useEffect(() => {
    if (isSettled && host.current) keepClearOfPanels(host.current)
  }, [isSettled])
  useEffect(() => (api ? noteArrowMoves(api) : undefined), [api])
  // The whiteboard still has its pictures when this ends.
  useLayoutEffect(() => {
    if (!api || !isSettled || !host.current) return
    const { opened } = latest.current
    // A body that cannot be read comes out as null, so that a throw does not reach keepUndoSteps.
    const readBody = () => {
      try {
        return saving.readBody()
      } catch {
        return null
      }
    }
    return keepUndoSteps(api, host.current, { itemId, opened, readBody })
  }, [api, isSettled, itemId, saving])
  useEffect(() => {
    if (!api || !isSettled) return
    return offerCanvasCommands(
      itemId,
      commandsOf(api, itemId, () => focusCanvas(host.current)),
    )
  }, [api, isSettled, itemId])
  useEffect(() => () => clearTimeout(rest.current), [])
  // Nothing changes under the user's hands.
  const isInUse = isDrawing || tools?.isWriting === true
  // What holdOpenTab returns runs as the cleanup: when neither drawing nor writing goes on any
  // longer, when the item changes, or at unmount.
  useEffect(() => (isInUse ? holdOpenTab(itemId) : undefined), [isInUse, itemId])
  const { body } = props
  useLayoutEffect(() => {
    if (!api || !isSettled) return
    // The callback compares the former body with the new one. Without news, as with a legacy body
    // or doubled ids, the shapes cannot be merged, so the epoch is bumped and null goes back.
    // Otherwise followScene changes the canvas and its snapshot goes back, which tells the saving
    // what the canvas now holds.
    saving.follow(body, former => {
      const news = newsBetween(former, body)
      if (!news) useEditorStore.getState().bumpDiagramBodyEpoch(itemId)
      return news && followScene(api, news)
    })
  }, [api, isSettled, itemId, saving, body])
  // Before it has loaded there is nothing to read, and nothing that could take the keyboard.
  useLayoutEffect(() => {
    if (!isSettled) return
    const { registerHandle } = latest.current
    registerHandle({
      itemId,
      readBody: saving.readBody,
      focus: () => focusCanvas(host.current),
    })
    // Taken back at the end, so that nobody reads or focuses a canvas that has gone.
    return () => registerHandle(null)
  }, [itemId, saving, isSettled])

  return (
    <div
      ref={rowRef}
      tabIndex={-1}
      className="flex h-full flex-col outline-none"
      onKeyDownCapture={event => {
        // Caught on the outer element, so that the hotkey works from the toolbar too. Stopping it
        // in the capture phase keeps it from the handlers of the host below.
        if (!api || !isShapePaletteHotkey(event)) return
        event.preventDefault()
        event.stopPropagation()
        openPalette(api, host.current)
      }}
    >
      <EditorToolbar end={pageActions}>
        {api && tools && isSettled ? (
          <DiagramToolbar
            api={api}
            state={tools}
            compact={compact}
            onDone={() => focusCanvas(host.current)}
          />
        ) : (
          <span />
        )}
      </EditorToolbar>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the canvas inside takes the presses */}
      <div
        ref={host}
        {...{ [ESC_OWNER_ATTR]: '' }}
        data-canvas-surface="page"
        data-fonts-settled={isSettled}
        className="relative min-h-0 flex-1"
        inert={!isSettled || !editable}
        onDropCapture={event => {
          // Several pictures are split into single drops here. Each of those is dispatched anew
          // and passes through this handler once more, now with one file, which dropEachPicture
          // leaves alone.
          dropEachPicture(event)
          if (api) takeSceneFile(event, api, itemId)
        }}
        onKeyDownCapture={event => {
          // The whiteboard would end the text by the Escape that drops a composed word.
          if (event.nativeEvent.isComposing) return event.stopPropagation()
          // True ends the handling, so that none of the steps below sees the key.
          if (api && goOnWriting(event, api)) return
          stopHelpKey(event)
          readInLatin(event)
          redoByY(event)
          hideWindowKeys(event)
          if (!api) return
          if (event.key === 'Enter') nameChosenShape(api, event.nativeEvent)
          leaveSelection(event, api)
          runCanvasKey(event, api, itemId)
        }}
        onFocus={event => {
          leaveFocusToText(event)
          keepKeyboard(event, () => focusCanvas(host.current))
        }}
        onContextMenu={keepMenuInside}
        onClickCapture={event => {
          const { target } = event
          // It goes when it was pressed, and would take the keyboard along.
          const isWayBack = target instanceof Element && target.closest('.scroll-back-to-content')
          if (isWayBack) focusCanvas(host.current)
        }}
        // The pane would take the keyboard from what is being written on the canvas.
        onMouseDown={event => event.stopPropagation()}
      >
        <CanvasEditor scene={scene} onApi={setApi} onToolState={setTools} onReport={onReport} />
        {isSettled && tools && isUntouched(tools) && <EmptyHint />}
      </div>
    </div>
  )
}

function commandsOf(
  api: ExcalidrawImperativeAPI,
  itemId: string,
  focus: () => void,
): CanvasCommands {
  // Makes a command without arguments from an action on this canvas. Its failure goes to
  // tellFailure, so no rejected promise is left over.
  const command = (run: (api: ExcalidrawImperativeAPI, itemId: string) => Promise<void>) => () =>
    void run(api, itemId).catch(tellFailure)
  // Importing and clearing give the focus back only once they have succeeded. Copying and
  // exporting leave it where it is.
  return {
    copyPng: command(copyPng),
    exportSvg: command(exportSvg),
    exportPng: command(exportPng),
    exportScene: command(exportScene),
    importScene: command((...canvas) => importScene(...canvas).then(focus)),
    clear: command((...canvas) => clearCanvas(...canvas).then(focus)),
    // With force the sidebar opens or stays open; without it a second call would close the search.
    search: () => api.toggleSidebar({ ...SEARCH_SIDEBAR, force: true }),
    background: createCanvasBackground(api),
    focus,
  }
}

// The whiteboard's own.
const SEARCH_SIDEBAR = { name: 'default', tab: 'search' }

/**
 * Only a starting point: the view from leftView is spread after these values and wins wherever
 * both set the same key.
 */
function openingState() {
  const openSidebar = loadShapePaletteState().open ? { name: SHAPE_PALETTE_SIDEBAR } : null
  // Smooth lines in place of sketchy ones.
  return { currentItemRoughness: 0, openSidebar }
}

// The whiteboard would replace everything without a question.
function takeSceneFile(event: DragEvent, api: ExcalidrawImperativeAPI, itemId: string): void {
  const [file] = event.dataTransfer.files
  // The refusal stands first because it acts as well as answers: it cancels the drop of a library
  // and shows the toast. A first file that is neither library nor scene goes on to the whiteboard.
  if (refuseShapeLibrary(event) || !file || !isExcalidrawFileName(file.name)) return
  // Both calls must come before the file is read. Reading ends later, and by then the drop would
  // have reached the whiteboard.
  event.preventDefault()
  event.stopPropagation()
  file
    .text()
    .then(json => showScene(api, itemId, json))
    .catch(tellFailure)
}

function runCanvasKey(event: KeyboardEvent, api: ExcalidrawImperativeAPI, itemId: string): void {
  if (!isClearKey(event)) return
  event.preventDefault()
  event.stopPropagation()
  clearCanvas(api, itemId).catch(tellFailure)
}

// The palette stays open. Whoever asks for it again looks for another shape.
function openPalette(api: ExcalidrawImperativeAPI, host: HTMLElement | null): void {
  api.toggleSidebar({ name: SHAPE_PALETTE_SIDEBAR, force: true })
  // Selecting the old search text lets typing replace it. If the field has not been rendered yet,
  // nothing happens here.
  host?.querySelector<HTMLInputElement>('[data-shape-search]')?.select()
}

/**
 * A blank canvas is not enough for the hint: an open sidebar or another tool shows that the user
 * has already begun.
 */
function isUntouched({ isBlank, sidebar, tool }: ToolState): boolean {
  return isBlank && sidebar === null && tool === 'selection'
}

/**
 * Falls back to the outer element, which can take the focus by its tabIndex of -1 and listens for
 * the palette hotkey. That also happens when the container is not there yet.
 */
function focusCanvas(host: HTMLElement | null): void {
  const canvas = host?.querySelector<HTMLElement>('.excalidraw-container')
  canvas?.focus()
  // A locked one takes no keys. Those of the window still hold.
  if (canvas !== document.activeElement) host?.parentElement?.focus()
}
