import { Fragment, type Mark, type Node, Slice } from 'prosemirror-model'
import { lettersOf, numbersOf } from '../../../shared/editor/foreign/list-marks'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'

// Plain text whose lines begin with dashes or numbers is a list, one with boxes a checklist.

interface MarkerLine {
  // What its mark can count. Null: a dash.
  numbers: number[] | null
  letters: string | null
  // Null: it has no box.
  isDone: boolean | null
  indent: number
  text: string
  source: string
}

const BULLET_RE = /^[-*+•·◦][ \t]+(.*)$/
const BOX_RE = /^\[([ x])\](?:[ \t]+|$)/i
const ORDERED_RE = /^(\d{1,2}[.)])[ \t]+(.*)$/
const LETTER_RE = /^([a-zа-яё][.)])[ \t]+(.*)$/i

function parseMarkerLine(line: string, isInRun: boolean): MarkerLine | null {
  const [lead = ''] = /^[ \t]*/.exec(line) ?? []
  const rest = line.slice(lead.length)
  const indent = [...lead].reduce((width, sign) => width + (sign === '\t' ? 2 : 1), 0)
  const bullet = BULLET_RE.exec(rest)
  const letter = isInRun && indent >= 2 ? LETTER_RE.exec(rest) : null
  const [, mark = '', words] = ORDERED_RE.exec(rest) ?? letter ?? []
  const text = bullet?.[1] ?? words
  if (text === undefined) return null
  const numbers = numbersOf(mark)
  const letters = lettersOf(mark, numbers) || null
  const [box = '', sign = ''] = (bullet && BOX_RE.exec(text)) ?? []
  const isDone = box ? sign.toLowerCase() === 'x' : null
  return { numbers, letters, isDone, indent, text: text.slice(box.length).trim(), source: line }
}

// A plus beside a dash or a star says more than that a line begins: died and born, for and against.
function hasWords(lines: readonly MarkerLine[]): boolean {
  const signs = new Set(lines.map(({ source }) => /^\s*[-*+]/.exec(source)?.[0] ?? ''))
  return [...signs].some(
    sign => sign.endsWith('+') && ['-', '*'].some(other => signs.has(sign.replace('+', other))),
  )
}

// Null: no list in it. One dash at the beginning of one line makes none, but one box does.
export function parseMarkerLines(text: string): Slice | null {
  const blocks: Node[] = []
  let run: MarkerLine[] = []
  let hasList = false
  const closeRun = () => {
    if ((run.length > 1 || run[0]?.isDone != null) && !hasWords(run)) {
      hasList = true
      blocks.push(...listsOf(run))
    } else blocks.push(...run.map(({ source }) => paragraph(source)))
    run = []
  }
  for (const line of text.split(/\r\n?|\n/)) {
    const marker = parseMarkerLine(line, run.length > 0)
    if (marker) run.push(marker)
    else if (line.trim() !== '') {
      closeRun()
      blocks.push(paragraph(line))
    }
  }
  closeRun()
  return hasList ? new Slice(Fragment.from(blocks), 0, 0) : null
}

// The library leaves out the empty ones.
export function plainLines(text: string, marks?: readonly Mark[]): Fragment {
  return Fragment.from(text.split(/\r\n?|\n/).map(line => paragraph(line, marks)))
}

function paragraph(text: string, marks?: readonly Mark[]): Node {
  return zelkoraSchema.node('paragraph', null, text ? [zelkoraSchema.text(text, marks)] : [])
}

function checklistOf(lines: readonly MarkerLine[]): Node {
  const { checklist, checklist_item: item } = zelkoraSchema.nodes
  const items = lines.map(({ isDone, text }) =>
    item.create({ done: isDone }, text ? zelkoraSchema.text(text) : null),
  )
  return checklist.create(null, items)
}

// Neighbouring lines of the same depth and kind; what is deeper belongs to the line above. Each keeps
// the number that others know it by, unless all have a one.
function listsOf(lines: readonly MarkerLine[]): Node[] {
  const lists: Node[] = []
  let at = 0
  while (at < lines.length) {
    const first = lines[at]
    if (!first) break
    if (first.isDone !== null) {
      // Its items hold one line each: inner ones follow right behind.
      const end = lines.findIndex(({ isDone }, index) => index > at && isDone === null)
      const tasks = lines.slice(at, end < 0 ? lines.length : end)
      lists.push(checklistOf(tasks))
      at += tasks.length
      continue
    }
    const items: Node[] = []
    const order = first.numbers && Math.min(...first.numbers)
    let hasOnes = true
    for (;;) {
      const line = lines[at]
      if (line?.isDone !== null || line.indent > first.indent) break
      hasOnes &&= line.numbers?.includes(1) === true
      const isNext = order === null ? !line.numbers : line.numbers?.includes(order + items.length)
      if (!isNext && !hasOnes) break
      const start = at + 1
      at = start
      while ((lines[at]?.indent ?? -1) > first.indent) at += 1
      const children = listsOf(lines.slice(start, at))
      items.push(zelkoraSchema.node('list_item', null, [paragraph(line.text), ...children]))
    }
    const { ordered_list: ordered, bullet_list: bullets } = zelkoraSchema.nodes
    const { letters } = first
    lists.push(
      order === null ? bullets.create(null, items) : ordered.create({ order, letters }, items),
    )
  }
  return lists
}
