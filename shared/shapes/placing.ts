import { type Point, shapeBounds } from './geometry'
import type { ShapeElement, ShapeTemplate } from './template'

// Under this key each element of a placed shape tells which shape it belongs to.
export const SHAPE_MARK_KEY = 'zelkoraShape'

export interface ShapeMark {
  id: string
  // The corners of a line that was rounded, from its first point.
  sharp?: readonly Point[]
}

export interface ShapeStyle {
  strokeColor: string
  strokeWidth: number
  strokeStyle: string
  fontFamily: number
  roughness: number
}

export interface PlacedElement extends ShapeElement, ShapeStyle {
  customData: { [SHAPE_MARK_KEY]: ShapeMark }
}

export interface PlacingOptions {
  // What the middle of the whole shape comes to lie on.
  center: { x: number; y: number }
  style: ShapeStyle
  nextId(): string
}

export function materializeShape(
  template: ShapeTemplate,
  { center, style, nextId }: PlacingOptions,
): PlacedElement[] {
  const { elements } = template
  const { x, y, width, height } = shapeBounds(elements)
  const dx = center.x - (x + width / 2)
  const dy = center.y - (y + height / 2)
  const ids = elements.map(nextId)
  const groupId = nextId()
  return elements.map((element, at) => ({
    ...element,
    ...style,
    backgroundColor: 'transparent',
    id: ids[at] as string,
    x: element.x + dx,
    y: element.y + dy,
    groupIds: [groupId],
    customData: { [SHAPE_MARK_KEY]: { id: template.id } },
    seed: at + 1,
    versionNonce: at + 1,
  }))
}
