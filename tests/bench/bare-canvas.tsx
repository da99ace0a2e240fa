/*
 * Mounts the whiteboard library by itself and times one opening of a drawing, as a yardstick for
 * the program's own canvas. The body is parsed, its elements restored and the view fitted to their
 * bounds before a fresh root renders them. That root is kept so that the next opening can take it
 * down first.
 */
import { Excalidraw, getCommonBounds, restoreElements } from '@excalidraw/excalidraw'
import type { AppState, BinaryFiles } from '@excalidraw/excalidraw/types'
import { createRoot, type Root } from 'react-dom/client'
import { fitToViewport, type Size } from '../../renderer/diagrams/canvas/viewport-fit'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'

// The whiteboard alone, with the same drawing in the same view. Runs in the browser.

let root: Root | null = null

const bareCanvas = {
  // Answers how long it took until the drawing was there.
  async open(body: string, { width, height }: Size): Promise<number> {
    root?.unmount()
    const place = document.createElement('div')
    place.style.cssText = `width: ${width}px; height: ${height}px`
    document.body.replaceChildren(place)

    // Taking down the former drawing and laying the new container are over by now, so the figure
    // leaves them out.
    const start = performance.now()
    const scene = parseDiagramItemBody(body)
    if (scene.kind === 'legacy') throw new Error('No drawing')
    const { elements, files } = scene.payload
    const restored = restoreElements(elements as Parameters<typeof restoreElements>[0], null)
    const fit = fitToViewport(getCommonBounds(restored), { width, height })
    const view = fit && { ...fit, zoom: { value: fit.zoom as AppState['zoom']['value'] } }
    await new Promise<void>(resolve => {
      root = createRoot(place)
      const initialData = { elements: restored, appState: { ...view }, files: files as BinaryFiles }
      root.render(<Excalidraw initialData={initialData} onChange={() => resolve()} />)
    })
    await document.fonts.ready
    // Frame callbacks run before their frame is painted, so the second one comes after the first
    // has been drawn.
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    return performance.now() - start
  },
}

Object.assign(window, { bareCanvas })
