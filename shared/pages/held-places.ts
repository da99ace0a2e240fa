export type Fields = Record<string, unknown>
export type Shapes = ReadonlyMap<unknown, Fields>
// The drawing that a shape's place is from, and the other one.
export type Sides = readonly [Shapes, Shapes]

type Point = readonly [x: number, y: number]

const MIDDLE: Point = [0.5, 0.5]
const ENDS = ['startBinding', 'endBinding'] as const

// Words stand in a shape, and arrows hold on to shapes. Where two drawings became one, such a shape can
// stand elsewhere than for whoever drew them: they go along.
export function followHolders(
  shapes: readonly Fields[],
  old: Shapes,
  sides: ReadonlyMap<unknown, Sides>,
): Fields[] {
  const now = new Map<unknown, Fields>(shapes.map(shape => [shape.id, shape]))
  // Arrows first: words can stand on one.
  for (const follow of [followEnds, followContainer]) {
    for (const [id, shape] of now) {
      const from = sides.get(id)
      if (from && shape.isDeleted !== true) now.set(id, follow(shape, now, from, old.get(id)))
    }
  }
  return [...now.values()]
}

function followContainer(words: Fields, now: Shapes, [drawn]: Sides): Fields {
  const own = drawn.get(words.id)
  const at: Point = [shareOf(words.textAlign), shareOf(words.verticalAlign)]
  const move = moveOf(words.containerId, drawn, now, at)
  if (!own || !move) return words
  const [x, y] = add(startOf(own), move)
  return isNear([x, y], startOf(words)) ? words : { ...words, x, y }
}

// Each end lies at its shape as in the drawing that has this where it stands now. What is free is as it
// was left last.
function followEnds(arrow: Fields, now: Shapes, sides: Sides, before?: Fields): Fields {
  const [own, others] = sides.map(side => side.get(arrow.id))
  const isHeld = ENDS.some(end => arrow[end])
  if (!own || !isHeld || !Array.isArray(own.points)) return arrow
  const [mine, theirs, was] = [pointsOf(own), pointsOf(others), pointsOf(before)]
  const isBent = arrow.elbowed === true
  const left = isBent && areNear(mine, was) && others ? theirs : mine
  const isAlike = !isBent && theirs.length === mine.length && was.length === mine.length
  const tied = left.map((point, at) => {
    const end = at === 0 ? ENDS[0] : at === left.length - 1 ? ENDS[1] : null
    const held = end && heldEnd(arrow, end, now, sides)
    return held ?? (isAlike && isNear(point, was[at]) ? theirs[at] : point) ?? point
  })
  // Parts that somebody has moved by hand have a place of their own.
  const isFixed = isBent && !!arrow.fixedSegments
  const next = isFixed ? left : isBent ? keepAngles(tied, left) : tied
  if (areNear(next, pointsOf(arrow))) return arrow
  const [start = MIDDLE] = next
  const { width, height } = boxOf(next)
  const points = next.map(([x, y]) => [x - start[0], y - start[1]])
  return { ...arrow, x: start[0], y: start[1], width, height, points }
}

// The corner beside an end goes along with it, so that all angles stay right ones.
function keepAngles(points: readonly Point[], before: readonly Point[]): readonly Point[] {
  const last = points.length - 1
  // A straight one has no corner.
  if (last < 2) return before
  return points.map((point, at) => {
    let [x, y] = point
    for (const [corner, end] of [
      [1, 0],
      [last - 1, last],
    ] as const) {
      const [was, tied, wasTied] = [before[corner], points[end], before[end]]
      if (at !== corner || !was || !tied || !wasTied) continue
      if (Math.abs(was[0] - wasTied[0]) < 0.01) x = tied[0]
      else y = tied[1]
    }
    return [x, y]
  })
}

function heldEnd(arrow: Fields, end: string, now: Shapes, sides: Sides): Point | null {
  const hold = arrow[end] as { elementId?: unknown } | null | undefined
  const holder = now.get(hold?.elementId)
  if (!hold || !holder) return null
  const tied = sides.filter(
    side => JSON.stringify(side.get(arrow.id)?.[end]) === JSON.stringify(hold),
  )
  const isHere = (side: Shapes) =>
    areNear(cornersOf(side.get(hold.elementId) ?? {}), cornersOf(holder))
  const side = tied.find(isHere) ?? tied[0]
  const point = pointsOf(side?.get(arrow.id)).at(end === ENDS[0] ? 0 : -1)
  const move = side && moveOf(hold.elementId, side, now, MIDDLE)
  return point && move ? add(point, move) : null
}

// How far a shape stands from where `then` has it, measured at this part of it.
function moveOf(id: unknown, then: Shapes, now: Shapes, [across, down]: Point): Point | null {
  const [from, to] = [then, now].map(shapes => {
    const shape = shapes.get(id)
    if (!shape) return null
    const { x, y, width, height } = boxOf(cornersOf(shape))
    return [x + width * across, y + height * down] as const
  })
  return from && to ? [to[0] - from[0], to[1] - from[1]] : null
}

function cornersOf(shape: Fields): Point[] {
  if (Array.isArray(shape.points)) return pointsOf(shape)
  const start = startOf(shape)
  return [start, add(start, [Number(shape.width ?? 0), Number(shape.height ?? 0)])]
}

function boxOf(points: readonly Point[]) {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

// Where they lie in the drawing. A line keeps them as seen from its start.
function pointsOf(line: Fields | undefined): Point[] {
  const points = Array.isArray(line?.points) ? (line.points as Point[]) : []
  return line ? points.map(point => add(startOf(line), point)) : []
}

function startOf({ x, y }: Fields): Point {
  return [Number(x ?? 0), Number(y ?? 0)]
}

function shareOf(align: unknown): number {
  if (align === 'left' || align === 'top') return 0
  return align === 'right' || align === 'bottom' ? 1 : 0.5
}

function add([x, y]: Point, [right, down]: Point): Point {
  return [x + right, y + down]
}

function areNear(points: readonly Point[], others: readonly Point[]): boolean {
  return points.length === others.length && points.every((point, at) => isNear(point, others[at]))
}

// Sums of fractions differ in their last digits.
function isNear([x, y]: Point, other: Point | undefined): boolean {
  return !!other && Math.hypot(x - other[0], y - other[1]) < 0.01
}
