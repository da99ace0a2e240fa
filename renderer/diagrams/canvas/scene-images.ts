import { exportToSvg } from '@excalidraw/excalidraw'
import type { NonDeletedExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { BinaryFiles } from '@excalidraw/excalidraw/types'

// A scene as a picture for others: light on white, whatever the program looks like.

const BACKGROUND = '#ffffff'
// Browsers draw no larger picture.
const MAX_PNG_SIDE_PX = 8192
const PNG_SCALE = 2

export function drawSvg(
  elements: readonly NonDeletedExcalidrawElement[],
  files: BinaryFiles,
): Promise<SVGSVGElement> {
  return exportToSvg({
    elements,
    files,
    appState: {
      exportBackground: true,
      viewBackgroundColor: BACKGROUND,
      exportWithDarkMode: false,
    },
  })
}

export async function pngOf(svg: SVGSVGElement): Promise<Uint8Array> {
  const { width, height } = svg.viewBox.baseVal
  const scale = Math.min(PNG_SCALE, MAX_PNG_SIDE_PX / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.floor(width * scale))
  canvas.height = Math.max(1, Math.floor(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The browser gives no canvas')
  context.fillStyle = BACKGROUND
  context.fillRect(0, 0, canvas.width, canvas.height)

  const address = URL.createObjectURL(new Blob([svg.outerHTML], { type: 'image/svg+xml' }))
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
  } finally {
    URL.revokeObjectURL(address)
  }
  const png = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve))
  if (!png) throw new Error('The browser drew no picture')
  return new Uint8Array(await png.arrayBuffer())
}
