import { CaptureUpdateAction, Excalidraw, MainMenu } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI, ExcalidrawProps } from '@excalidraw/excalidraw/types'
import { useEffect, useMemo, useRef } from 'react'
import { useLocaleTag, useTheme, useToastStore } from '../../ui'
import { PALETTE_WIDTH_PX } from '../shapes/palette-sidebar'
import { ShapePalette } from '../shapes/shape-palette'
import { CANVAS_OPTIONS, DOCKED_ABOVE_PX } from './canvas-layout'
import { openCanvasLink } from './canvas-links'
import { pasteEachPicture, pasteTextOfWebPage, pasteWithoutPointer } from './canvas-pasting'
import type { SceneSnapshot } from './save-gate'
import { type CanvasScene, fittedView, type SceneView } from './scene'
import { editShapeLabel, followEdges } from './shape-edits'
import { isSameToolState, type ToolState, toolStateOf } from './tool-state'
import { useSize } from './use-size'
import type { Size } from './viewport-fit'
import '@excalidraw/excalidraw/index.css'
import './canvas.css'

export interface CanvasEditorProps {
  scene: CanvasScene
  onReport(snapshot: SceneSnapshot): void
  onApi(api: ExcalidrawImperativeAPI): void
  onToolState(state: ToolState): void
}

// The whiteboard itself, with the palette of shapes as its sidebar.
export function CanvasEditor({ scene, onReport, onApi, onToolState }: CanvasEditorProps) {
  const locale = useLocaleTag()
  const { resolved: theme } = useTheme()
  const place = useRef<HTMLDivElement>(null)
  const size = useSize(place)
  const api = useRef<ExcalidrawImperativeAPI>(null)
  const tools = useRef<ToolState>(null)
  const isSized = size !== null
  // Fitted once, to the size that the canvas first has.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const opening = useMemo(() => size && openingView(scene, size), [scene, isSized])

  const onChange: ExcalidrawProps['onChange'] = (elements, appState, files) => {
    // Frames of foreign pages would need the network.
    if (appState.activeTool.type === 'embeddable') api.current?.setActiveTool({ type: 'selection' })
    // The whiteboard's own dialog for errors has no way out by the keyboard.
    if (typeof appState.errorMessage === 'string') {
      useToastStore.getState().push(appState.errorMessage, 'error')
      api.current?.updateScene({
        appState: { errorMessage: null },
        captureUpdate: CaptureUpdateAction.NEVER,
      })
    }
    // Its keys also open dialogs, none of which is shown here, and colours where a shape has none. Escape would
    // be about them.
    const { openDialog, openPopup } = appState
    if (openDialog || (openPopup && !place.current?.querySelector('[data-state="open"]'))) {
      api.current?.updateScene({
        appState: { openDialog: null, openPopup: null },
        captureUpdate: CaptureUpdateAction.NEVER,
      })
    }
    followEdges(api.current, elements)
    const next = toolStateOf(appState, elements)
    if (!tools.current || !isSameToolState(tools.current, next)) {
      tools.current = next
      onToolState(next)
    }
    onReport({ elements, appState, files })
  }

  useEffect(() => (place.current ? pasteWithoutPointer(place.current) : undefined), [])
  useEffect(() => {
    const onDoubleClick = (event: MouseEvent) => {
      const isHere = event.target instanceof Node && place.current?.contains(event.target)
      if (api.current && isHere) editShapeLabel(api.current, event)
    }
    // The browser sends it to whatever holds the selection, not to the canvas.
    const onPaste = (event: ClipboardEvent) => {
      if (!place.current?.contains(document.activeElement)) return
      pasteEachPicture(event, place.current)
      pasteTextOfWebPage(event)
    }
    document.addEventListener('dblclick', onDoubleClick, true)
    document.addEventListener('paste', onPaste, true)
    return () => {
      document.removeEventListener('dblclick', onDoubleClick, true)
      document.removeEventListener('paste', onPaste, true)
    }
  }, [])

  return (
    <div ref={place} className="h-full">
      {opening && (
        <Excalidraw
          excalidrawAPI={next => {
            api.current = next
            onApi(next)
          }}
          initialData={opening.scene}
          langCode={locale === 'ru' ? 'ru-RU' : 'en'}
          theme={theme}
          onChange={onChange}
          onLinkOpen={(element, event) => {
            event.preventDefault()
            openCanvasLink(element.link, event.detail.nativeEvent)
          }}
          aiEnabled={false}
          validateEmbeddable={false}
          UIOptions={CANVAS_OPTIONS}
        >
          <MainMenu />
          <ShapePalette canvas={api} fitted={opening.fitted} />
        </Excalidraw>
      )}
    </div>
  )
}

// The buttons for undo and redo lie over the canvas there.
const BOTTOM_ROW_PX = 56

function openingView(scene: CanvasScene, size: Size) {
  const { elements, appState } = scene
  const isBeside = size.width > DOCKED_ABOVE_PX && Boolean(appState.openSidebar)
  const free = { ...size, width: size.width - PALETTE_WIDTH_PX }
  const alone = fittedView(elements, size, BOTTOM_ROW_PX)
  const besidePalette = fittedView(elements, free, BOTTOM_ROW_PX)
  const view = viewLeft(appState, size) ?? (isBeside ? besidePalette : alone)
  return {
    scene: { ...scene, appState: { ...appState, ...view } },
    fitted: { alone, besidePalette, opened: isBeside ? view : null },
  }
}

// Who looked at another page comes back to where he was. What stood in the middle stands there again.
function viewLeft(left: CanvasScene['appState'], size: Size): SceneView | null {
  const { scrollX = 0, scrollY = 0, zoom, width = size.width, height = size.height } = left
  if (!zoom) return null
  return {
    scrollX: scrollX + (size.width - width) / 2 / zoom.value,
    scrollY: scrollY + (size.height - height) / 2 / zoom.value,
    zoom,
  }
}
