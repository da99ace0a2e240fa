/*
 * Turns a sketch of named boxes on a grid, with arrows between them, into the serialized body of
 * an Excalidraw drawing. Boxes go in first, each followed by its text, then the arrows; add
 * collects them all and derives each order key from the one before. Ids built from the box names
 * tie the parts together: a box lists its arrows under the same from-to id that the arrow gets
 * later, so both places must change together. An unknown box or shape throws, and no body is
 * returned.
 */
import { keyAfter } from '../../shared/board/order-keys'
import { serializeExcalidrawDiagramBody } from '../../shared/pages/diagram-body'
import { buildShapeList } from '../../shared/shapes/catalog'
import { materializeShape } from '../../shared/shapes/placing'

// Boxes on a grid and arrows between them.
export interface DiagramSketch {
  boxes: Record<string, SketchBox>
  /**
   * Both names must be keys of boxes. The pair makes up the arrow's id, so list each pair once.
   */
  arrows: [from: string, to: string][]
}

interface SketchBox {
  text: string
  // On the grid.
  at: [column: number, row: number]
  color?: keyof typeof fills
  // A ready-made one in place of a box, by its id in the catalogue. It has no colour.
  shape?: string
}

const fills = {
  blue: '#a5d8ff',
  green: '#b2f2bb',
  yellow: '#ffec99',
  red: '#ffc9c9',
  grey: '#e9ecef',
}

const WIDTH = 200
const HEIGHT = 80
const COLUMN = 300
const ROW = 160
const GAP = 8
const FONT_SIZE = 20
// The whiteboard's own for new texts.
const FONT_FAMILY = 5
const LINE_HEIGHT = 1.25
// A letter is about this much wider than high.
const LETTER_WIDTH = 0.55

export function diagramBody({ boxes, arrows }: DiagramSketch): string {
  const elements: object[] = []
  let index: string | null = null
  function add(id: string, element: object): void {
    index = keyAfter(index)
    // The canvas draws its uneven lines from the seed.
    const seed = elements.length + 1
    // index, seed and versionNonce come last, so that they win over whatever a ready-made element
    // brings along.
    elements.push({ id, ...common, ...element, index, seed, versionNonce: seed })
  }

  for (const [id, { text, at, color = 'blue', shape }] of Object.entries(boxes)) {
    const center = centerOf(at)
    const lines = text.split('\n')
    // The longest line counts: 13 letters give 13 * 20 * 0.55, about 143 of the 200 a box has.
    const width = Math.max(...lines.map(line => line.length)) * FONT_SIZE * LETTER_WIDTH
    const height = lines.length * FONT_SIZE * LINE_HEIGHT
    const bound = arrows.flatMap(([from, to]) =>
      from === id || to === id ? [{ id: `${from}-${to}`, type: 'arrow' }] : [],
    )
    const boundElements = [{ id: `${id}-text`, type: 'text' }, ...bound]
    // Without a shape the list is empty, base is undefined and the plain rectangle is drawn.
    const [base, ...outline] = shape ? readyMade(shape, id, center) : []
    if (base) {
      add(id, { ...base, boundElements })
      for (const line of outline) add(line.id, line)
    } else {
      add(id, {
        type: 'rectangle',
        x: center.x - WIDTH / 2,
        y: center.y - HEIGHT / 2,
        width: WIDTH,
        height: HEIGHT,
        backgroundColor: fills[color],
        roundness: { type: 3 },
        boundElements,
      })
    }
    add(`${id}-text`, {
      type: 'text',
      x: center.x - width / 2,
      y: center.y - height / 2,
      width,
      height,
      text,
      originalText: text,
      fontSize: FONT_SIZE,
      fontFamily: FONT_FAMILY,
      textAlign: 'center',
      verticalAlign: 'middle',
      containerId: id,
      autoResize: true,
      lineHeight: LINE_HEIGHT,
    })
  }
  for (const [from, to] of arrows) {
    const [start, end] = [boxes[from], boxes[to]]
    if (!start || !end) throw new Error(`No such box: ${from} or ${to}`)
    add(`${from}-${to}`, { type: 'arrow', ...arrowLine(start, end), ...arrowEnds(from, to) })
  }
  return serializeExcalidrawDiagramBody({
    type: 'excalidraw',
    elements,
    appState: { viewBackgroundColor: '#ffffff' },
    files: {},
  })
}

function centerOf([column, row]: SketchBox['at']) {
  // Column 1, row 2 gives x = 300 + 100 = 400 and y = 320 + 40 = 360.
  return { x: column * COLUMN + WIDTH / 2, y: row * ROW + HEIGHT / 2 }
}

function templateOf(shape: string) {
  const template = buildShapeList().find(({ id }) => id === shape)
  if (!template) throw new Error(`No such shape: ${shape}`)
  return template
}

// Its first element holds the text and the arrows.
function readyMade(shape: string, id: string, center: { x: number; y: number }) {
  let part = 0
  const { strokeColor, strokeWidth, strokeStyle, roughness } = common
  return materializeShape(templateOf(shape), {
    center,
    style: { strokeColor, strokeWidth, strokeStyle, roughness, fontFamily: FONT_FAMILY },
    // The first id handed out is the box's own, which its text and arrows refer to; the next are
    // id-2, id-3 and so on.
    nextId: () => (part++ === 0 ? id : `${id}-${part}`),
  })
}

function sizeOf({ shape }: SketchBox) {
  return (shape && templateOf(shape).elements[0]) || { width: WIDTH, height: HEIGHT }
}

// From edge to edge: sideways between columns, up or down within one.
function arrowLine(start: SketchBox, end: SketchBox) {
  const across = Math.sign(end.at[0] - start.at[0])
  // Rows count only within one column: from [0, 0] to [1, 1] the arrow leaves sideways at (208,
  // 40) and arrives at (292, 200).
  const down = across === 0 ? Math.sign(end.at[1] - start.at[1]) : 0
  const edge = (box: SketchBox, side: 1 | -1) => {
    const { x, y } = centerOf(box.at)
    const { width, height } = sizeOf(box)
    return [x + side * across * (width / 2 + GAP), y + side * down * (height / 2 + GAP)] as const
  }
  const [x, y] = edge(start, 1)
  const [toX, toY] = edge(end, -1)
  const [dx, dy] = [toX - x, toY - y]
  const points = [
    [0, 0],
    [dx, dy],
  ]
  // The points are relative to x and y and may be negative, while width and height are sizes,
  // hence Math.abs.
  return { x, y, width: Math.abs(dx), height: Math.abs(dy), points }
}

function arrowEnds(from: string, to: string) {
  return {
    startBinding: { elementId: from, focus: 0, gap: GAP },
    endBinding: { elementId: to, focus: 0, gap: GAP },
    startArrowhead: null,
    endArrowhead: 'arrow',
    lastCommittedPoint: null,
    elbowed: false,
  }
}

/**
 * Elements that bring no groupIds or boundElements of their own share these arrays, so don't
 * change them in place.
 */
const common = {
  angle: 0,
  strokeColor: '#1e1e1e',
  backgroundColor: 'transparent',
  fillStyle: 'solid',
  strokeWidth: 2,
  strokeStyle: 'solid',
  roughness: 0,
  opacity: 100,
  groupIds: [],
  frameId: null,
  roundness: null,
  boundElements: [],
  version: 1,
  isDeleted: false,
  updated: 1,
  link: null,
  locked: false,
}
