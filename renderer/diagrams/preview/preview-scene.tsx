/*
 * Mounts a view-only Excalidraw for a stored scene and keeps the scene fitted to its place. The
 * place is measured first, and the whiteboard mounts only once there is a size, with the fitted
 * view in its initial data. Later sizes give a new view, which the effect sends through the API.
 * Keys, drops and the context menu are handled on the element around it.
 */
import { CaptureUpdateAction, Excalidraw, MainMenu } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { type DragEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { ExcalidrawScenePayload } from '../../../shared/pages/diagram-body'
import { useLocaleTag, useTheme } from '../../ui'
import { hideWindowKeys, stopHelpKey } from '../canvas/canvas-keys'
import { CANVAS_OPTIONS, keepMenuInside } from '../canvas/canvas-layout'
import { openCanvasLink } from '../canvas/canvas-links'
import { refuseShapeLibrary } from '../canvas/canvas-pasting'
import { canvasScene, fittedView } from '../canvas/scene'
import { useSize } from '../canvas/use-size'
import '@excalidraw/excalidraw/index.css'
import '../canvas/canvas.css'

// The whiteboard to look at only, with the whole scene in its middle whatever its size.
export default function PreviewScene({ payload }: { payload: ExcalidrawScenePayload }) {
  const locale = useLocaleTag()
  const { resolved: theme } = useTheme()
  const place = useRef<HTMLDivElement>(null)
  const size = useSize(place)
  const [api, setApi] = useState<ExcalidrawImperativeAPI | null>(null)
  // A new payload alone would move the view but not replace the drawn elements, as the initial
  // data is read once. DiagramPreview keys its boundary by the body, so another body mounts a new
  // whiteboard.
  const scene = useMemo(
    () => canvasScene(payload, { viewModeEnabled: true, zenModeEnabled: true }),
    [payload],
  )
  const view = useMemo(() => size && fittedView(scene.elements, size), [scene, size])
  useEffect(() => {
    // NEVER keeps the fitting out of the undo history. It also runs once when the API arrives,
    // with the view already shown.
    if (view) api?.updateScene({ appState: view, captureUpdate: CaptureUpdateAction.NEVER })
  }, [api, view])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the canvas inside takes the presses
    <div
      ref={place}
      className="size-full"
      onKeyDownCapture={event => {
        // In the capture phase, so both run before the key handlers of the whiteboard inside.
        stopHelpKey(event)
        hideWindowKeys(event)
      }}
      onDropCapture={dropBeside}
      onContextMenu={keepMenuInside}
    >
      {size && (
        <Excalidraw
          excalidrawAPI={setApi}
          // Read once; later sizes come by the effect.
          initialData={{ ...scene, appState: { ...scene.appState, ...view } }}
          langCode={locale === 'ru' ? 'ru-RU' : 'en'}
          theme={theme}
          onLinkOpen={(element, event) => {
            // Stops the whiteboard from opening the link itself, which leaves it to
            // openCanvasLink.
            event.preventDefault()
            openCanvasLink(element.link, event.detail.nativeEvent)
          }}
          viewModeEnabled
          zenModeEnabled
          autoFocus={false}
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

// The whiteboard would show the file in place of the diagram. It comes to the page around, beside it.
function dropBeside(event: DragEvent): void {
  if (refuseShapeLibrary(event)) return
  // Stopped on the way down, the drop never reaches the whiteboard. Without an embed block around,
  // it ends here.
  event.preventDefault()
  event.stopPropagation()
  const block = event.currentTarget.closest('.note-diagram-embed')
  // The native event serves as the init object, so position and dataTransfer carry over. The block
  // lies outside this element, so the new event doesn't come back to this handler.
  block?.dispatchEvent(new globalThis.DragEvent('drop', event.nativeEvent))
}
