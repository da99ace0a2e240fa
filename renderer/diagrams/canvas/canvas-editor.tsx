import { Excalidraw, getCommonBounds, MainMenu } from '@excalidraw/excalidraw'
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type {
  AppState,
  BinaryFiles,
  ExcalidrawImperativeAPI,
  ExcalidrawProps,
} from '@excalidraw/excalidraw/types'
import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { observeSize, useLocaleTag, useTheme } from '../../ui'
import { openCanvasLink } from './canvas-links'
import type { SceneSnapshot } from './save-gate'
import type { ToolState } from './tool-state'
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

// The whiteboard itself. What lives on it (sidebars, what corrects or follows its elements)
// stands in here as its children, or acts in `onChange`.
export function CanvasEditor({ scene, onReport, onApi, onToolState }: CanvasEditorProps) {
  const locale = useLocaleTag()
  const { resolved: theme } = useTheme()
  const place = useRef<HTMLDivElement>(null)
  const size = useFirstSize(place)
  const api = useRef<ExcalidrawImperativeAPI>(null)
  const tools = useRef<ToolState>(null)

  const onChange: ExcalidrawProps['onChange'] = (elements, appState, files) => {
    const { type, locked } = appState.activeTool
    // Frames of foreign pages would need the network.
    if (type === 'embeddable') api.current?.setActiveTool({ type: 'selection' })
    const { penMode, penDetected } = appState
    const next = { tool: type, locked, penMode, penDetected }
    if (!tools.current || !isSameToolState(tools.current, next)) {
      tools.current = next
      onToolState(next)
    }
    onReport({ elements, appState, files })
  }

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
}

function isSameToolState(a: ToolState, b: ToolState): boolean {
  return (
    a.tool === b.tool &&
    a.locked === b.locked &&
    a.penMode === b.penMode &&
    a.penDetected === b.penDetected
  )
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
