// What one sees of the page's table, and what is to stand there if exactly that has changed which one saw
// and meant. Knows the screen alone, and nothing of the editor's state.

export interface Point {
  x: number
  y: number
}

export interface Cell {
  row: number
  column: number
  // With the looks of its letters.
  text: string
  // Without what is struck out.
  left: string
  isShown: boolean
  // Has the caret, or is shown as selected.
  isSelected: boolean
  // Where the mouse reaches it: on its text, and beside it.
  points: Point[]
}

type Line = Pick<Cell, 'text' | 'isSelected' | 'points'>

// What can be pressed of each row or column. Null: it isn't to be seen.
type Buttons = (Point | null)[]

export interface Sight {
  // By row and column. A merged cell stands in its first place.
  rows: Cell[][]
  hasHead: boolean
  // The lines before and behind the table.
  around: Line[]
  selected: 'nothing' | 'caret' | 'text' | 'cells' | 'more'
  totals: (number | null)[]
  numbers: Buttons
  rowStrip: Buttons
  columnStrip: Buttons
  filters: Buttons
  // The copy of the header that stays in sight.
  headOnTop: Buttons
  calloutSign: Point | null
}

// As the page writes them.
export const LOOKS = ['strong', 'em', 's'] as const
export type Look = (typeof LOOKS)[number]

// In the browser.
export async function readSight(known: readonly string[]): Promise<Sight> {
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  const editor = document.querySelector('.ProseMirror') as HTMLElement
  const table = editor.querySelector<HTMLTableElement>('.tableWrapper > table')
  const lines = [...(table?.tBodies[0]?.rows ?? [])]
  const selection = getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  const hasCells = editor.querySelector('.selectedCell') !== null

  const isSelected = (element: Element) =>
    hasCells ? element.matches('.selectedCell') : range?.intersectsNode(element) === true
  const textOf = (element: Element) => {
    const parts = element.matches('td, th') ? [...element.querySelectorAll('p')] : [element]
    const looks = known.filter(look => element.querySelector(look))
    const breaks = /<br(?! class="ProseMirror-trailingBreak")[^>]*>/g
    const lines = parts.map(part => part.innerHTML.replace(breaks, '\n').replace(/<[^>]*>/g, ''))
    // An empty line at the end doesn't travel by the clipboard.
    return [lines.join('\n').trimEnd(), ...looks].join(' +')
  }
  const leftOf = (cell: Element) => {
    const copy = cell.cloneNode(true) as Element
    for (const struck of copy.querySelectorAll('s')) struck.remove()
    for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
    return [...copy.querySelectorAll('p')].map(part => part.textContent).join('\n')
  }
  const pointIn = (element: Element, box = element.getBoundingClientRect()): Point | null => {
    // The mouse knows whole pixels.
    const point = { x: Math.round(box.x + box.width / 2), y: Math.round(box.y + box.height / 2) }
    const hit = document.elementFromPoint(point.x, point.y)
    const button = hit?.closest('button, .ProseMirror-widget') ?? element
    const isHit = element.contains(hit) && button.contains(element)
    return isHit && box.width > 0 ? point : null
  }
  const pointsIn = (element: Element) => {
    const { x, width, bottom } = element.getBoundingClientRect()
    const text = document.createRange()
    text.selectNodeContents(element.querySelector('p') ?? element)
    // In a header beside its button.
    const beside = element.matches('th') ? new DOMRect(x, bottom - 5, width, 4) : undefined
    const points = [pointIn(element, text.getBoundingClientRect()), pointIn(element, beside)]
    return points.filter(point => point !== null)
  }

  const rows: Cell[][] = lines.map(() => [])
  const blank = (row: number, column: number): Cell => {
    const isShown = (lines[row]?.offsetHeight ?? 0) > 0
    return { row, column, text: '', left: '', isShown, isSelected: false, points: [] }
  }
  for (const [row, line] of lines.entries()) {
    for (const cell of line.cells) {
      let column = 0
      while (rows[row]?.[column]) column += 1
      for (let at = 0; at < cell.rowSpan * cell.colSpan; at++) {
        const place = [row + Math.floor(at / cell.colSpan), column + (at % cell.colSpan)] as const
        const covered = rows[place[0]]
        if (covered) covered[place[1]] = blank(...place)
      }
      const first = rows[row]?.[column]
      if (!first) continue
      first.text = textOf(cell)
      first.left = leftOf(cell)
      first.isSelected = first.isShown && isSelected(cell)
      first.points = pointsIn(cell)
    }
  }
  // Some rows are too short.
  const width = Math.max(0, ...rows.map(({ length }) => length))
  for (const [row, cells] of rows.entries()) {
    for (let column = 0; column < width; column++) cells[column] ??= blank(row, column)
  }

  const strip = (
    name: string,
    beside: Element[],
    boxOf: (own: DOMRect, strip: DOMRect) => DOMRect,
  ) => {
    const element = table?.parentElement?.querySelector(`.note-table-gutter--${name}`)
    return beside.map(each => {
      const own = each.getBoundingClientRect()
      return element && own.height > 0
        ? pointIn(element, boxOf(own, element.getBoundingClientRect()))
        : null
    })
  }
  const head = [...(lines.find(line => line.offsetHeight > 0)?.cells ?? [])]
  const cellOrLine = (node: Node) => {
    const element = node instanceof Element ? node : node.parentElement
    return element?.closest('td, th') ?? element?.closest('p')
  }
  const isInOne =
    range !== null && cellOrLine(range.startContainer) === cellOrLine(range.endContainer)
  const kind = range?.collapsed ? 'caret' : isInOne ? 'text' : 'more'
  const calloutSign = editor.querySelector('.note-callout-icon')
  return {
    rows,
    hasHead: lines[0]?.querySelector('th') != null,
    around: [...editor.querySelectorAll('p, h1, h2, h3')]
      .filter(line => !line.closest('table'))
      .map(line => ({
        text: textOf(line),
        isSelected: !hasCells && isSelected(line),
        points: pointsIn(line),
      })),
    selected: hasCells ? 'cells' : range ? kind : 'nothing',
    totals: [...(table?.tFoot?.rows[0]?.cells ?? [])].map(({ childNodes }) => {
      const text = childNodes[1]?.textContent?.replace(/\s/g, '') ?? ''
      return /^\d+$/.test(text) ? Number(text) : null
    }),
    numbers: lines.map(line => {
      const number = line.querySelector('.note-table-rownum-badge--draggable')
      return number && pointIn(number)
    }),
    rowStrip: strip('row', lines, (own, { x, width }) => new DOMRect(x, own.y, width, own.height)),
    columnStrip: strip(
      'col',
      head,
      (own, { y, height }) => new DOMRect(own.x, y, own.width, height),
    ),
    filters: head.map(cell => {
      const button = cell.querySelector('.note-table-filter-btn')
      return button && pointIn(button)
    }),
    headOnTop: [...editor.querySelectorAll('.note-table-sticky-head.is-stuck th')].map(cell =>
      pointIn(cell),
    ),
    calloutSign: calloutSign && pointIn(calloutSign),
  }
}

export const selectedIn = ({ rows }: Sight) => rows.flat().filter(({ isSelected }) => isSelected)

// All that is shown between two cells.
function between({ rows }: Sight, [one, other]: Ends): Cell[] {
  const isWithin = (at: number, from: number, to: number) =>
    Math.min(from, to) <= at && at <= Math.max(from, to)
  return rows
    .flat()
    .filter(({ isShown }) => isShown)
    .filter(({ row }) => isWithin(row, one.row, other.row))
    .filter(({ column }) => isWithin(column, one.column, other.column))
}

export type Ends = readonly [Cell, Cell]

// Null: it may be anything.
type Text = string | null

export interface Wanted {
  rows: Text[][]
  around: Text[] | null
  // What is selected then, from one cell to another.
  ends?: Ends | undefined
  // Rows that were written in stay in sight, whatever is filtered.
  isWritten?: boolean
}

// All stays, but for what is said of some cells.
export function unless(
  { rows, around }: Sight,
  textOf: (cell: Cell) => Text | undefined = () => undefined,
): Wanted {
  const wanted = (cell: Cell) => {
    const text = textOf(cell)
    return text === undefined ? cell.text : text
  }
  return { rows: rows.map(row => row.map(wanted)), around: around.map(({ text }) => text) }
}

// Only what is selected may change, as it likes.
export function besideSelected(sight: Sight): Wanted {
  const wanted = unless(sight, ({ isSelected }) => (isSelected ? null : undefined))
  const isAround = sight.around.some(({ isSelected }) => isSelected)
  return isAround ? { ...wanted, around: null } : { ...wanted, isWritten: true }
}

export function emptied(sight: Sight): Wanted {
  if (sight.selected !== 'cells') return besideSelected(sight)
  const wanted = unless(sight, ({ isSelected }) => (isSelected ? '' : undefined))
  return { ...wanted, isWritten: true }
}

// Every selected cell has a look then, or none has it.
export function withLook(sight: Sight, look: Look, isOn: boolean): Wanted {
  if (sight.selected !== 'cells') return besideSelected(sight)
  return unless(sight, ({ isSelected, text }) => {
    const [letters = '', ...before] = text.split(' +')
    if (!isSelected || letters === '') return undefined
    const looks = LOOKS.filter(each => (each === look ? isOn : before.includes(each)))
    return [letters, ...looks].join(' +')
  })
}

// Who presses on one of several that are selected means them all.
export function meantBy(sight: Sight, pressed: readonly Cell[]): readonly Cell[] {
  const isSelected = pressed.every(cell => cell.isSelected || !cell.isShown)
  return sight.selected === 'cells' && isSelected ? selectedIn(sight) : pressed
}

export function endsOf(cells: readonly Cell[] = []): Ends | undefined {
  const [from, to] = [cells[0], cells.at(-1)]
  return from && to && [from, to]
}

type Command = (sight: Sight, about: readonly Cell[], pressed: readonly Cell[]) => Wanted
// By their names in the menu.
export type Commands = Readonly<Record<string, Command>>

const addRow =
  (placeIn: (rows: number[]) => number): Command =>
  (sight, about) => {
    const wanted = unless(sight)
    const row = sight.rows[0]?.map(() => '') ?? []
    return { ...wanted, rows: wanted.rows.toSpliced(placeIn(about.map(({ row }) => row)), 0, row) }
  }

const addColumn =
  (placeIn: (columns: number[]) => number): Command =>
  (sight, about) => {
    const wanted = unless(sight)
    const at = placeIn(about.map(({ column }) => column))
    return { ...wanted, rows: wanted.rows.map(row => row.toSpliced(at, 0, '')) }
  }

export const rowCommands: Commands = {
  'Строка выше': addRow(rows => Math.min(...rows)),
  'Строка ниже': addRow(rows => Math.max(...rows) + 1),
  'Удалить строку': (sight, about) => {
    const wanted = unless(sight)
    const rows = wanted.rows.filter((_, at) => !about.some(({ row }) => row === at))
    return rows.length > 0 ? { ...wanted, rows } : wanted
  },
  'Выделить строку': (sight, _about, [pressed]) => ({
    ...unless(sight),
    ends: endsOf(sight.rows[pressed?.row ?? -1]),
  }),
}

export const columnCommands: Commands = {
  'Столбец слева': addColumn(columns => Math.min(...columns)),
  'Столбец справа': addColumn(columns => Math.max(...columns) + 1),
  'Удалить столбец': (sight, about) => {
    const wanted = unless(sight)
    const isKept = (_: unknown, at: number) => !about.some(({ column }) => column === at)
    const rows = wanted.rows.map(row => row.filter(isKept))
    return rows[0]?.length ? { ...wanted, rows } : wanted
  },
  'Выделить столбец': (sight, _about, [pressed]) => ({
    ...unless(sight),
    ends: endsOf(sight.rows.flatMap(row => row[pressed?.column ?? -1] ?? [])),
  }),
}

// In lines, so that one reads what differs.
export function compare(before: Sight, now: Sight, wanted: Wanted) {
  const { ends, isWritten = false } = wanted
  // Rows that were selected with the text behind the table can be gone.
  const kept = wanted.rows.filter(row => row.some(text => text !== null))
  const rows = now.rows.length === kept.length ? kept : wanted.rows
  const texts = now.rows.map(row => row.map(({ text }) => text))
  const meant = rows.map((row, at) => row.map((text, column) => text ?? texts[at]?.[column] ?? ''))
  const lines = now.around.map(({ text }) => text)
  const around = (wanted.around ?? lines).map((text, at) => text ?? lines[at] ?? '')
  const vanished = texts.map((row, at) => {
    const [was, is] = [before.rows[at], now.rows[at]]
    const isChanged = row.some((text, column) => text !== was?.[column]?.text)
    return isWritten && isChanged && was?.[0]?.isShown && !is?.[0]?.isShown
  })
  return {
    there: [...drawn(texts, at => (vanished[at] ? '  (hidden)' : '')), ...lines],
    meant: [...drawn(meant), ...around],
    selected: ends && marked(now.rows, selectedIn(now)),
    meantSelected: ends && marked(now.rows, between(now, ends)),
  }
}

export function textsOf({ rows, around }: Sight): string[] {
  return [...drawn(rows.map(row => row.map(({ text }) => text))), ...around.map(({ text }) => text)]
}

// Tab makes empty rows at the end.
function drawn(rows: string[][], signOf: (row: number) => string = () => ''): string[] {
  const end = rows.findLastIndex(row => row.some(Boolean))
  return rows.slice(0, end + 1).map((row, at) => `${at}: ${row.join(' | ')}${signOf(at)}`)
}

function marked(rows: Cell[][], cells: readonly Cell[]): string[] {
  const mark = (cell: Cell) => {
    const isMarked = cells.some(({ row, column }) => row === cell.row && column === cell.column)
    return isMarked ? `[${cell.text}]` : cell.text
  }
  return rows.map(
    (row, at) => `${at}: ${row.map(mark).join(' | ')}${row[0]?.isShown ? '' : '  (hidden)'}`,
  )
}

// With what is selected in brackets.
export function tell(sight: Sight): string {
  const around = sight.around.map(({ text, isSelected }) => (isSelected ? `[${text}]` : text))
  return [`selected: ${sight.selected}`, ...marked(sight.rows, selectedIn(sight)), ...around].join(
    '\n',
  )
}

// What the totals are to say.
export function sumsOf({ rows, totals }: Sight): (number | null)[] {
  return totals.map((total, column) => {
    if (total === null) return null
    const cells = rows.flatMap(row => (row[column]?.isShown ? row[column] : []))
    // A number that is struck out counts as long as no other one stands beside it.
    const numbers = cells.flatMap(
      ({ left, text }) => /^\s*\d+\s*$/.exec(left) ?? /^\s*\d+\s*(?= \+|$)/.exec(text) ?? [],
    )
    return numbers.reduce((sum, number) => sum + Number(number), 0)
  })
}
