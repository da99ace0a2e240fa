import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { type RefObject, useEffect } from 'react'
import type { SceneView } from '../canvas/scene'

// What the canvas shows of its drawing at first: the whole of it, or nothing when it is empty.
export interface FittedViews {
  alone: SceneView | null
  besidePalette: SceneView | null
  // Beside a palette that stood open by then.
  opened: SceneView | null
}

// While a docked sidebar covers a part of the canvas, the picture stands in the middle of the rest.
// As long as nobody has moved it, it is also fitted to that.
export function useFreeField(
  canvas: RefObject<ExcalidrawImperativeAPI | null>,
  findSidebar: () => Element | null,
  docked: boolean,
  { alone, besidePalette, opened }: FittedViews,
): void {
  useEffect(() => {
    if (!docked) return
    // Of the sidebar's width, on the screen.
    let half = 0
    let lastScroll: number | null = null
    const move = (from: SceneView | null, to: SceneView | null, distance: number) => {
      const now = canvas.current?.getAppState()
      if (!now || distance === 0) return
      const shifted = { scrollX: now.scrollX + distance / now.zoom.value }
      canvas.current?.updateScene({
        appState: from && to && isSameView(now, from) ? to : shifted,
        captureUpdate: CaptureUpdateAction.NEVER,
      })
    }
    // The canvas may still be moving to where it opens.
    const waitForRest = () => {
      const view = canvas.current?.getAppState()
      const sidebar = findSidebar()
      if (view && sidebar && view.scrollX === lastScroll) {
        half = sidebar.getBoundingClientRect().width / 2
        const isThere = opened && isSameView(view, opened)
        if (!isThere) move(alone, besidePalette, -half)
        return
      }
      lastScroll = view?.scrollX ?? null
      frame = requestAnimationFrame(waitForRest)
    }
    let frame = requestAnimationFrame(waitForRest)
    return () => {
      cancelAnimationFrame(frame)
      move(besidePalette, alone, half)
    }
  }, [canvas, findSidebar, docked, alone, besidePalette, opened])
}

// The whiteboard rounds the zoom.
function isSameView(a: SceneView, b: SceneView): boolean {
  const isSameZoom = Math.abs(a.zoom.value - b.zoom.value) < 1e-5
  return a.scrollX === b.scrollX && a.scrollY === b.scrollY && isSameZoom
}
