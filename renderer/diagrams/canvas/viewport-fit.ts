// How the canvas first shows a scene: whole and in the middle, but never enlarged.

export type Bounds = readonly [minX: number, minY: number, maxX: number, maxY: number]

export interface Size {
  width: number
  height: number
}

// The share of the viewport that stays free on each side.
const PADDING = 0.06
const MIN_ZOOM = 0.1
const MAX_ZOOM = 1

// What would reach into the part that is covered below stands in the middle of the rest.
export function fitToViewport(
  [minX, minY, maxX, maxY]: Bounds,
  { width, height }: Size,
  coveredBelowPx = 0,
) {
  if (![minX, minY, maxX, maxY].every(Number.isFinite) || width <= 0 || height <= 0) return null
  const usable = 1 - 2 * PADDING
  const free = height - coveredBelowPx
  const wanted = Math.min(
    (width * usable) / Math.max(maxX - minX, 1),
    (free * usable) / Math.max(maxY - minY, 1),
  )
  const zoom = Math.min(Math.max(wanted, MIN_ZOOM), MAX_ZOOM)
  const isClear = (height + zoom * (maxY - minY)) / 2 <= free
  return {
    scrollX: width / (2 * zoom) - (minX + maxX) / 2,
    scrollY: (isClear ? height : free) / (2 * zoom) - (minY + maxY) / 2,
    zoom,
  }
}
