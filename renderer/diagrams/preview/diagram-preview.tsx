import { lazy, Suspense, useEffect, useMemo, useRef, useState } from 'react'
import {
  type DiagramBody,
  type ExcalidrawScenePayload,
  parseDiagramItemBody,
  withoutPictures,
} from '../../../shared/pages/diagram-body'
import { ErrorBoundary } from '../../shell'
import { DOM_TIP_ATTR, useT } from '../../ui'

// Large, and only loaded with the first diagram that comes into view.
const PreviewScene = lazy(() => import('./preview-scene'))

interface DiagramPreviewProps {
  body: string | null
  // Absent: it can only be looked at.
  onOpen?(): void
}

// A diagram to look at. It fills its place.
export function DiagramPreview({ body, onOpen }: DiagramPreviewProps) {
  const t = useT()
  const pictures = useRef<ExcalidrawScenePayload['files']>({})
  const scene = useMemo(() => readScene(body ?? '', pictures.current), [body])
  useEffect(() => {
    if (scene.kind === 'excalidraw') pictures.current = scene.payload.files
  }, [scene])
  const host = useRef<HTMLDivElement>(null)
  const isSeen = useSeen(host)
  if (scene.kind === 'legacy') return <LegacyNotice onOpen={onOpen} />
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: there are buttons that open it too
    <div
      ref={host}
      data-canvas-surface="preview"
      className="size-full overflow-hidden"
      {...{ [DOM_TIP_ATTR]: onOpen && t('diagramEmbed.openHint') }}
      onDoubleClick={({ target }) => target instanceof HTMLCanvasElement && onOpen?.()}
      // The page scrolls on over it. With Ctrl the wheel zooms.
      onPointerDownCapture={event => event.pointerType === 'touch' && event.stopPropagation()}
      onWheelCapture={event => {
        if (!event.ctrlKey && !event.metaKey) event.stopPropagation()
      }}
    >
      {isSeen && (
        <Suspense>
          <ErrorBoundary key={body} label="errorZone.editor">
            <PreviewScene payload={scene.payload} />
          </ErrorBoundary>
        </Suspense>
      )}
    </div>
  )
}

// It is read anew after each stroke that is drawn beside the page, mostly with the same pictures.
function readScene(body: string, known: ExcalidrawScenePayload['files']): DiagramBody {
  const scene = parseDiagramItemBody(withoutPictures(body))
  if (scene.kind === 'legacy') return scene
  const ids = Object.keys(scene.payload.files)
  if (!ids.every(id => id in known)) return parseDiagramItemBody(body)
  const files = Object.fromEntries(ids.map(id => [id, known[id]]))
  return { ...scene, payload: { ...scene.payload, files } }
}

function LegacyNotice({ onOpen }: Pick<DiagramPreviewProps, 'onOpen'>) {
  const t = useT()
  const text = t('legacyDiagram.embed')
  return (
    <div
      data-legacy-diagram-embed
      className="grid size-full place-items-center p-4 text-center text-chrome-sm text-subtle"
    >
      {onOpen ? (
        <button type="button" className="hover:text-fg" onClick={onOpen}>
          {text}
        </button>
      ) : (
        <p>{text}</p>
      )}
    </div>
  )
}

const NEARLY_IN_VIEW = { rootMargin: '300px' }

// A page may hold many diagrams, and each canvas costs time.
function useSeen(host: React.RefObject<HTMLElement | null>): boolean {
  const [isSeen, setSeen] = useState(false)
  useEffect(() => {
    const element = host.current
    if (!element) return
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return
      setSeen(true)
      observer.disconnect()
    }, NEARLY_IN_VIEW)
    observer.observe(element)
    return () => observer.disconnect()
  }, [host])
  return isSeen
}
