import { Fragment, type Node, Slice } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'

// Plain text whose lines begin with dashes or numbers is a list.

interface MarkerLine {
  isOrdered: boolean
  indent: number
  text: string
}

const BULLET_RE = /^[-*+•·◦][ \t]+(.*)$/
const ORDERED_RE = /^\d{1,2}[.)][ \t]+(.*)$/
const LETTER_RE = /^[a-zа-яё][.)][ \t]+(.*)$/i

function parseMarkerLine(line: string, isInRun: boolean): MarkerLine | null {
  const [lead = ''] = /^[ \t]*/.exec(line) ?? []
  const rest = line.slice(lead.length)
  const indent = [...lead].reduce((width, sign) => width + (sign === '\t' ? 2 : 1), 0)
  const bullet = BULLET_RE.exec(rest)
  const letter = isInRun && indent >= 2 ? LETTER_RE.exec(rest) : null
  const text = (bullet ?? ORDERED_RE.exec(rest) ?? letter)?.[1]
  return text === undefined ? null : { isOrdered: !bullet, indent, text: text.trim() }
}

// Null: no list in it. One dash at the beginning of one line makes none.
export function parseMarkerLines(text: string): Slice | null {
  const blocks: Node[] = []
  let run: MarkerLine[] = []
  let hasList = false
  const closeRun = () => {
    if (run.length > 1) {
      hasList = true
      blocks.push(...listsOf(run))
    } else if (run[0]) {
      blocks.push(paragraph(runSource))
    }
    run = []
  }
  let runSource = ''
  for (const line of text.split(/\r\n?|\n/)) {
    const marker = parseMarkerLine(line, run.length > 0)
    if (marker) {
      runSource = line
      run.push(marker)
    } else if (line.trim() !== '') {
      closeRun()
      blocks.push(paragraph(line))
    }
  }
  closeRun()
  return hasList ? new Slice(Fragment.from(blocks), 0, 0) : null
}

function paragraph(text: string): Node {
  return zelkoraSchema.node('paragraph', null, text ? [zelkoraSchema.text(text)] : [])
}

// Neighbouring lines of the same depth and kind; what is deeper belongs to the line above.
function listsOf(lines: readonly MarkerLine[]): Node[] {
  const lists: Node[] = []
  let at = 0
  while (at < lines.length) {
    const first = lines[at]
    if (!first) break
    const items: Node[] = []
    for (;;) {
      const line = lines[at]
      const isHere = line && line.indent <= first.indent && line.isOrdered === first.isOrdered
      if (!line || !isHere) break
      const start = at + 1
      at = start
      while ((lines[at]?.indent ?? -1) > first.indent) at += 1
      const children = listsOf(lines.slice(start, at))
      items.push(zelkoraSchema.node('list_item', null, [paragraph(line.text), ...children]))
    }
    lists.push(zelkoraSchema.node(first.isOrdered ? 'ordered_list' : 'bullet_list', null, items))
  }
  return lists
}
