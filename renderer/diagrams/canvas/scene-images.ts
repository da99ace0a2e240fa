import { exportToCanvas, exportToSvg } from '@excalidraw/excalidraw'
import type { NonDeletedExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { BinaryFiles } from '@excalidraw/excalidraw/types'
import { svgFileText } from '../../document'
import { translateCached, userError } from '../../ui'

// A scene as a picture for others: light on white, whatever the program looks like.

const LOOK = {
  exportBackground: true,
  viewBackgroundColor: '#ffffff',
  exportWithDarkMode: false,
}
// Browsers draw no larger picture.
const MAX_PNG_SIDE_PX = 8192
const PNG_SCALE = 2

export async function drawSvg(
  elements: readonly NonDeletedExcalidrawElement[],
  files: BinaryFiles,
): Promise<string> {
  return svgFileText(await exportToSvg({ elements, files, appState: LOOK }))
}

// Not by way of the SVG: a browser draws that before its fonts are there, without any text.
export async function drawPng(
  elements: readonly NonDeletedExcalidrawElement[],
  files: BinaryFiles,
): Promise<Uint8Array> {
  const canvas: HTMLCanvasElement = await exportToCanvas({
    elements,
    files,
    appState: LOOK,
    getDimensions(width: number, height: number) {
      const scale = Math.min(PNG_SCALE, MAX_PNG_SIDE_PX / Math.max(width, height))
      const pixels = (length: number) => Math.max(1, Math.floor(length * scale))
      return { width: pixels(width), height: pixels(height), scale }
    },
  })
  const png = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
  if (!png) throw userError(translateCached('diagram.pngFailed'))
  return new Uint8Array(await png.arrayBuffer())
}
