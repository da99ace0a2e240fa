/*
 * Describes a whiteboard element as loosely as its data may come, and reads a shape's mark and a
 * line's points from it, with null where the data has another form.
 */
import type { Point } from '../../../shared/shapes/geometry'
import { SHAPE_MARK_KEY, type ShapeMark } from '../../../shared/shapes/placing'

// What the whiteboard keeps of an element and any program may have written.
export interface SceneElement {
  id: string
  type: string
  isDeleted?: boolean
  locked?: boolean
  x: number
  y: number
  width: number
  height: number
  angle?: number
  roundness?: object | null
  points?: unknown
  groupIds?: readonly string[]
  containerId?: string | null
  customData?: Record<string, unknown>
}

// Null for what wasn't placed from the catalogue.
export function readMark({ customData }: Pick<SceneElement, 'customData'>): ShapeMark | null {
  const mark = customData?.[SHAPE_MARK_KEY] as Partial<ShapeMark> | null | undefined
  // Only the id is checked. The other fields of the mark are still unproven and need a check by
  // whoever reads them.
  return typeof mark?.id === 'string' ? (mark as ShapeMark) : null
}

/**
 * One bad point makes the whole list null, while an empty array comes back empty.
 */
export function readPoints(value: unknown): Point[] | null {
  if (!Array.isArray(value)) return null
  const points = value.map((point): Point | null =>
    Array.isArray(point) && Number.isFinite(point[0]) && Number.isFinite(point[1])
      ? [point[0], point[1]]
      : null,
  )
  return points.every(point => point !== null) ? points : null
}
