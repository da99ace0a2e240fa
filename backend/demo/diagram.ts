import { keyAfter } from '../../shared/board/order-keys'
import { serializeExcalidrawDiagramBody } from '../../shared/pages/diagram-body'

// Boxes on a grid and arrows between them.
export interface DiagramSketch {
  // `at`: column and row of the grid.
  boxes: Record<
    string,
    { text: string; at: [column: number, row: number]; color?: keyof typeof fills }
  >
  arrows: [from: string, to: string][]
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
    elements.push({ id, ...common, ...element, index, seed, versionNonce: seed })
  }

  for (const [id, { text, at, color = 'blue' }] of Object.entries(boxes)) {
    const [x, y] = [at[0] * COLUMN, at[1] * ROW]
    const lines = text.split('\n')
    const width = Math.max(...lines.map(line => line.length)) * FONT_SIZE * LETTER_WIDTH
    const height = lines.length * FONT_SIZE * LINE_HEIGHT
    const bound = arrows.flatMap(([from, to]) =>
      from === id || to === id ? [{ id: `${from}-${to}`, type: 'arrow' }] : [],
    )
    add(id, {
      type: 'rectangle',
      x,
      y,
      width: WIDTH,
      height: HEIGHT,
      backgroundColor: fills[color],
      roundness: { type: 3 },
      boundElements: [{ id: `${id}-text`, type: 'text' }, ...bound],
    })
    add(`${id}-text`, {
      type: 'text',
      x: x + (WIDTH - width) / 2,
      y: y + (HEIGHT - height) / 2,
      width,
      height,
      text,
      originalText: text,
      fontSize: FONT_SIZE,
      fontFamily: 5,
      textAlign: 'center',
      verticalAlign: 'middle',
      containerId: id,
      autoResize: true,
      lineHeight: LINE_HEIGHT,
    })
  }
  for (const [from, to] of arrows) {
    const [start, end] = [boxes[from]?.at, boxes[to]?.at]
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

// From edge to edge: sideways between columns, up or down within one.
function arrowLine([column, row]: [number, number], [toColumn, toRow]: [number, number]) {
  const across = Math.sign(toColumn - column)
  const down = across === 0 ? Math.sign(toRow - row) : 0
  const edge = (at: number, size: number, side: number) => at + size / 2 + side * (size / 2 + GAP)
  const x = edge(column * COLUMN, WIDTH, across)
  const y = edge(row * ROW, HEIGHT, down)
  const dx = edge(toColumn * COLUMN, WIDTH, -across) - x
  const dy = edge(toRow * ROW, HEIGHT, -down) - y
  const points = [
    [0, 0],
    [dx, dy],
  ]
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
