import { Excalidraw, getCommonBounds, MainMenu } from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type {
  AppState,
  BinaryFiles,
  ExcalidrawImperativeAPI,
  ExcalidrawProps,
} from '@excalidraw/excalidraw/types'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { observeSize, useLocaleTag, useTheme } from '../../ui'
import { ShapePalette } from '../shapes/shape-palette'
import { openCanvasLink } from './canvas-links'
import type { SceneSnapshot } from './save-gate'
import { editShapeLabel, followEdges } from './shape-edits'
import { isSameToolState, type ToolState, toolStateOf } from './tool-state'
import { fitToViewport, type Size } from './viewport-fit'
import '@excalidraw/excalidraw/index.css'
import './canvas.css'

// The scene as the canvas gets it: restored by its own rules, with the view it opens in.
export interface CanvasScene {
  elements: readonly ExcalidrawElement[]
  appState: Partial<AppState>
  files: BinaryFiles
}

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
  const size = useFirstSize(place)
  const api = useRef<ExcalidrawImperativeAPI>(null)
  const tools = useRef<ToolState>(null)

  const onChange: ExcalidrawProps['onChange'] = (elements, appState, files) => {
    // Frames of foreign pages would need the network.
    if (appState.activeTool.type === 'embeddable') api.current?.setActiveTool({ type: 'selection' })
    followEdges(api.current, elements)
    const next = toolStateOf(appState, elements)
    if (!tools.current || !isSameToolState(tools.current, next)) {
      tools.current = next
      onToolState(next)
    }
    onReport({ elements, appState, files })
  }

  useEffect(() => {
    const onDoubleClick = (event: MouseEvent) => {
      const isHere = event.target instanceof Node && place.current?.contains(event.target)
      if (api.current && isHere) editShapeLabel(api.current, event)
    }
    document.addEventListener('dblclick', onDoubleClick, true)
    return () => document.removeEventListener('dblclick', onDoubleClick, true)
  }, [])

  return (
    <div ref={place} className="h-full">
      {size && (
        <Excalidraw
          excalidrawAPI={next => {
            api.current = next
            onApi(next)
          }}
          initialData={{ ...scene, appState: { ...scene.appState, ...fittedView(scene, size) } }}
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
          <ShapePalette canvas={api} />
        </Excalidraw>
      )}
    </div>
  )
}

// Files go through the page's own menu.
const CANVAS_OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: {
    loadScene: false,
    export: false,
    saveToActiveFile: false,
    saveAsImage: false,
    toggleTheme: false,
  },
  // From here on the palette can stay open beside the drawing.
  dockedSidebarBreakpoint: 860,
}

function fittedView({ elements }: CanvasScene, size: Size): Partial<AppState> {
  const visible = elements.filter(element => !element.isDeleted)
  const fit = visible.length > 0 ? fitToViewport(getCommonBounds(visible), size) : null
  if (!fit) return {}
  const { scrollX, scrollY, zoom } = fit
  // The canvas marks zooms that passed its own limits.
  return { scrollX, scrollY, zoom: { value: zoom as AppState['zoom']['value'] } }
}

// The scene is fitted once, to the size that its place has when it first has one.
function useFirstSize(place: RefObject<HTMLElement | null>): Size | null {
  const [size, setSize] = useState<Size | null>(null)
  useLayoutEffect(() => {
    const element = place.current
    if (!element) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      if (width > 0 && height > 0) setSize(now => now ?? { width, height })
    }
    measure()
    return observeSize([element], measure)
  }, [place])
  return size
}
