// The factors between which the interface zoom moves.
const UI_ZOOM_STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2] as const
export const UI_ZOOM_MIN = 0.5
export const UI_ZOOM_MAX = 2
export const UI_ZOOM_DEFAULT = 1

// Browsers report factors such as 1.7499….
const EPS = 0.000001

// The nearest step; halfway between two it is the lower one.
export function sanitizeUiZoom(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return UI_ZOOM_DEFAULT
  const factor = Math.min(UI_ZOOM_MAX, Math.max(UI_ZOOM_MIN, value))
  return UI_ZOOM_STEPS.reduce<number>(
    (nearest, step) => (Math.abs(step - factor) < Math.abs(nearest - factor) ? step : nearest),
    UI_ZOOM_MIN,
  )
}

export function stepUiZoom(current: unknown, direction: 'in' | 'out'): number {
  const factor = sanitizeUiZoom(current)
  return direction === 'in'
    ? (UI_ZOOM_STEPS.find(step => step > factor + EPS) ?? UI_ZOOM_MAX)
    : (UI_ZOOM_STEPS.findLast(step => step < factor - EPS) ?? UI_ZOOM_MIN)
}
