import { type Bounds, shapeBounds } from '../../../shared/shapes/geometry'
import type { ShapeElement, ShapeTemplate } from '../../../shared/shapes/template'

interface ShapeThumbProps {
  template: ShapeTemplate
  // Width to height of the place it is drawn in.
  aspect: number
  // Of its width.
  stroke: number
  className: string
}

// The share of the place that stays free on each side, so that no line is cut off.
const THUMB_PAD = 0.06

// The outline of a shape, in the colour of the text around it.
export function ShapeThumb({ template, aspect, stroke, className }: ShapeThumbProps) {
  const visible = template.elements.filter(({ opacity }) => opacity > 0)
  const { x, y, width, height } = thumbViewBox(shapeBounds(visible), aspect)
  return (
    <svg
      aria-hidden="true"
      viewBox={`${x} ${y} ${width} ${height}`}
      fill="none"
      stroke="currentColor"
      strokeWidth={width * stroke}
      strokeLinejoin="round"
      className={className}
    >
      {visible.map(element => (
        <ThumbPart key={element.id} element={element} />
      ))}
    </svg>
  )
}

function thumbViewBox({ x, y, width, height }: Bounds, aspect: number): Bounds {
  const wide = Math.max(width, height * aspect) / (1 - 2 * THUMB_PAD)
  const high = wide / aspect
  return { x: x + (width - wide) / 2, y: y + (height - high) / 2, width: wide, height: high }
}

function ThumbPart({ element }: { element: ShapeElement }) {
  const { type, x, y, width, height, points = [] } = element
  const dash = element.strokeStyle === 'dashed' ? '10 8' : undefined
  const [cx, cy] = [x + width / 2, y + height / 2]
  switch (type) {
    case 'rectangle': {
      const radius = element.roundness ? 14 : 0
      return <rect {...{ x, y, width, height }} rx={radius} strokeDasharray={dash} />
    }
    case 'ellipse':
      return <ellipse {...{ cx, cy }} rx={width / 2} ry={height / 2} strokeDasharray={dash} />
    case 'diamond': {
      const corners = [`${cx},${y}`, `${x + width},${cy}`, `${cx},${y + height}`, `${x},${cy}`]
      return <polygon points={corners.join(' ')} strokeDasharray={dash} />
    }
    case 'line': {
      const corners = points.map(([px, py]) => `${x + px},${y + py}`)
      return <polyline points={corners.join(' ')} strokeDasharray={dash} />
    }
  }
}
