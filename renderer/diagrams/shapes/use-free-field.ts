import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import { type RefObject, useEffect } from 'react'

// While a docked sidebar covers a part of the canvas, the picture stands in the middle of the rest.
export function useFreeField(
  canvas: RefObject<ExcalidrawImperativeAPI | null>,
  findSidebar: () => Element | null,
  docked: boolean,
): void {
  useEffect(() => {
    if (!docked) return
    let shift = 0
    let lastScroll: number | null = null
    const scrollBy = (distance: number) => {
      const api = canvas.current
      if (!api || distance === 0) return
      api.updateScene({
        appState: { scrollX: api.getAppState().scrollX + distance },
        captureUpdate: CaptureUpdateAction.NEVER,
      })
    }
    // The canvas may still be moving to where it opens.
    const waitForRest = () => {
      const view = canvas.current?.getAppState()
      const sidebar = findSidebar()
      if (view && sidebar && view.scrollX === lastScroll) {
        shift = sidebar.getBoundingClientRect().width / 2 / view.zoom.value
        scrollBy(-shift)
        return
      }
      lastScroll = view?.scrollX ?? null
      frame = requestAnimationFrame(waitForRest)
    }
    let frame = requestAnimationFrame(waitForRest)
    return () => {
      cancelAnimationFrame(frame)
      scrollBy(shift)
    }
  }, [canvas, findSidebar, docked])
}
