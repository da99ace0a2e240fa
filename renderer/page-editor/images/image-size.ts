// Widths of pictures in a page, in pixels.

const MIN_IMAGE_WIDTH = 40
const SCALE_EPSILON = 0.001

// The margins of the sheet belong to the element that is written in.
export function textWidth(page: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(page)
  const margins = (Number.parseFloat(paddingLeft) || 0) + (Number.parseFloat(paddingRight) || 0)
  return Math.max(0, page.clientWidth - margins)
}

// A picture with text beside it leaves half of the page to the text.
export function maxImageWidth(align: string, editorWidth: number): number {
  const width = editorWidth || 640
  return align === 'left' || align === 'right' ? Math.round(width / 2) : width
}

// In a page narrower than the smallest picture, the page wins.
export function clampImageWidth(width: number, max: number): number {
  return Math.min(max, Math.max(MIN_IMAGE_WIDTH, Math.round(width)))
}

// How many pixels of the screen show one pixel at zoom 1.
export function displayScaleOf(devicePixelRatio: number, uiZoom: number): number {
  const isKnown = [devicePixelRatio, uiZoom].every(each => Number.isFinite(each) && each > 0)
  return isKnown ? devicePixelRatio / uiZoom : 1
}

// A screenshot of a fine screen is shown as large as what it shows. Null: as it is.
export function pastedBitmapWidth(
  naturalWidth: number,
  displayScale: number,
  editorWidth: number,
): number | null {
  if (displayScale <= 1 + SCALE_EPSILON) return null
  return Math.min(Math.max(1, Math.round(naturalWidth / displayScale)), Math.round(editorWidth))
}

export function nextRotation(rotation: number): number {
  return (rotation + 90) % 360
}

// The room that a turned picture takes.
export function turnedBox(
  width: number,
  natural: { width: number; height: number } | null,
  rotation: number,
): { width: number; height: number } {
  const height = natural ? Math.max(1, Math.round((width * natural.height) / natural.width)) : width
  return rotation % 180 === 0 ? { width, height } : { width: height, height: width }
}
