import { elementBox, finite } from '../../../shared/shapes/geometry'
import { readMark, type SceneElement } from './shape-mark'

// A placed shape is a group, and only its base can hold a label.

export interface LabelTarget {
  baseId: string
  groupId: string
}

// The base of the shape that lies on top at this point of the scene. Null when something else does.
export function shapeLabelTarget(
  elements: readonly SceneElement[],
  point: { x: number; y: number },
): LabelTarget | null {
  const top = elements.findLast(element => isHittable(element) && hitsElementBox(element, point))
  // A label belongs to the base that holds it.
  const part =
    top && !readMark(top) ? elements.find(element => element.id === top.containerId) : top
  return part && readMark(part) ? labelTargetIn(elements, part.groupIds?.[0]) : null
}

// That of the shape which all these elements belong to. Null when they are several, or none.
export function commonLabelTarget(elements: readonly SceneElement[]): LabelTarget | null {
  const [groupId, ...others] = new Set(elements.map(({ groupIds }) => groupIds?.[0]))
  return others.length === 0 ? labelTargetIn(elements, groupId) : null
}

function labelTargetIn(
  elements: readonly SceneElement[],
  groupId: string | undefined,
): LabelTarget | null {
  if (groupId === undefined) return null
  const base = elements.find(
    element =>
      isHittable(element) &&
      readMark(element) !== null &&
      BASE_TYPES.includes(element.type) &&
      element.groupIds?.[0] === groupId,
  )
  return base ? { baseId: base.id, groupId } : null
}

const BASE_TYPES = ['rectangle', 'ellipse', 'diamond']

function isHittable({ isDeleted, locked }: SceneElement): boolean {
  return !isDeleted && !locked
}

// Turned back with its element, the point lies in the upright box or it doesn't.
function hitsElementBox(element: SceneElement, point: { x: number; y: number }): boolean {
  const { x0, y0, x1, y1 } = elementBox(element)
  const [cx, cy] = [(x0 + x1) / 2, (y0 + y1) / 2]
  const angle = -finite(element.angle)
  const [dx, dy] = [point.x - cx, point.y - cy]
  const x = cx + dx * Math.cos(angle) - dy * Math.sin(angle)
  const y = cy + dx * Math.sin(angle) + dy * Math.cos(angle)
  return x >= x0 && x <= x1 && y >= y0 && y <= y1
}
