import { type Attrs, Fragment, type Node } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor'
import { fitted, Unwritable } from './fitting'

// What Markdown can't hold stands in the text of a page as lines with a number: pictures, files and
// embedded pages as one, "{{2: файл «смета.xlsx»}}"; sections and columns as one before what they
// hold and one behind it, "{{/3}}".

type Part = { kind: 'object'; node: Node } | FramePart

// `layout`: of a column.
type FramePart = { kind: 'frame'; node: Node; layout?: Node }

interface PartLine {
  part: Part
  isEnd: boolean
  // Tells it from all others when texts are compared, and is like none.
  sign: string
}

// No text has these letters.
const PRIVATE = 0xf0000

const PART = /\{\{(\/?\d+)(?::[^{}]*)?\}\}/g
const TITLE = /«(.*)»/

export class PageParts {
  // The page with its lines, as it is written for the assistant.
  readonly told: Node
  private readonly lines = new Map<Node, PartLine>()
  private readonly byNumber = new Map<string, Node>()
  // Of sections that the assistant has renamed.
  private readonly titles = new Map<Node, string>()
  private last: number

  constructor(page: Node) {
    // What the user has written like that himself means nothing.
    this.last = Math.max(0, ...[...page.textContent.matchAll(/\{\{\/?(\d{1,9})/g)].map(numberOf))
    this.told = this.withLines(page)
  }

  // Undefined: it is none of the lines.
  signOf(node: Node): string | undefined {
    return this.lines.get(node)?.sign
  }

  // All in a node, itself included.
  linesIn(node: Node): Node[] {
    if (this.lines.has(node)) return [node]
    if (node.isTextblock) return []
    return node.children.flatMap(child => this.linesIn(child))
  }

  // A text that came back: its lines are the same nodes again, each on its own.
  found(node: Node): Node {
    if (node.isTextblock || node.isLeaf) return node
    return node.copy(Fragment.from(node.children.flatMap(child => this.foundIn(child))))
  }

  // Puts the parts back in the place of their lines. `isKept`: the assistant kept the line.
  restored(parent: Node, isKept: (line: Node) => boolean): Node[] {
    const frames = [new Frame()]
    for (const node of parent.children) {
      const line = this.lines.get(node)
      const frame = frames.at(-1)
      if (!line) frame?.content.push(...this.withRestored(node, isKept))
      else if (line.part.kind === 'object') frame?.content.push(line.part.node)
      else if (!line.isEnd) frames.push(new Frame(node))
      else {
        const content = frames.pop()?.whole() ?? []
        const around = frames.at(-1)
        if (!around || !frame?.start || this.lines.get(frame.start)?.part !== line.part) {
          throw new Unwritable('llmTrouble.mixedFrames')
        }
        // Without these lines and its text it was deleted.
        if (content.length === 0 && !isKept(frame.start)) continue
        around.add(line.part, content, this.renamed(line.part.node))
      }
    }
    const [page, ...open] = frames
    if (!page || open.length > 0) throw new Unwritable('llmTrouble.mixedFrames')
    return page.whole()
  }

  private renamed(node: Node): Attrs {
    const [attribute] = node.type.spec.traits?.namedBy ?? []
    const title = this.titles.get(node)
    return attribute === undefined || title === undefined ? {} : { [attribute]: title }
  }

  private withRestored(node: Node, isKept: (line: Node) => boolean): Node[] {
    if (node.isTextblock || node.isLeaf || this.linesIn(node).length === 0) return [node]
    return fitted(node.type, node.attrs, this.restored(node, isKept))
  }

  private withLines(node: Node): Node {
    if (node.isTextblock || node.isLeaf) return node
    return node.copy(Fragment.from(node.children.flatMap(child => this.linesFor(child))))
  }

  private linesFor(node: Node): Node[] {
    const columns = columnsIn(node)
    if (columns.length > 0) {
      return columns.flatMap(column =>
        this.frame({ kind: 'frame', node: column, layout: node }, nameOf(column) ?? ''),
      )
    }
    const name = nameOf(node)
    if (name === null) return [this.withLines(node)]
    if (!node.isLeaf) return this.frame({ kind: 'frame', node }, name)
    this.last += 1
    return [this.line(String(this.last), name, { kind: 'object', node })]
  }

  private frame(part: FramePart, name: string): Node[] {
    this.last += 1
    const number = this.last
    return [
      this.line(String(number), name, part),
      ...this.withLines(part.node).children,
      this.line(`/${number}`, '', part),
    ]
  }

  private line(number: string, name: string, part: Part): Node {
    const text = name ? `{{${number}: ${name}}}` : `{{${number}}}`
    const node = zelkoraSchema.node('paragraph', null, zelkoraSchema.text(text))
    const sign = String.fromCodePoint(PRIVATE + this.lines.size)
    this.lines.set(node, { part, isEnd: number.startsWith('/'), sign })
    this.byNumber.set(number, node)
    return node
  }

  private foundIn(node: Node): Node[] {
    if (!node.isTextblock) return [this.found(node)]
    const text = node.textBetween(0, node.content.size, '', '\n')
    const known = [...text.matchAll(PART)].flatMap(({ 0: whole, 1: number = '', index }) => {
      const line = this.byNumber.get(number)
      if (!line) return []
      const [title, former] = [whole, line.textContent].map(text => TITLE.exec(text)?.[1])
      const part = this.lines.get(line)?.part
      if (part?.kind === 'frame' && title && title !== former) this.titles.set(part.node, title)
      return { line, start: index, end: index + whole.length }
    })
    // An item of a checklist can't be cut.
    if (known.length === 0 || !node.type.isInGroup('block')) return [node]
    const blocks: Node[] = []
    let at = 0
    for (const { end, line, start } of [...known, { line: null, start: text.length, end: 0 }]) {
      const piece = text.slice(at, start)
      const from = at + piece.length - piece.trimStart().length
      if (piece.trim() !== '') blocks.push(node.cut(from, from + piece.trim().length))
      if (line) blocks.push(line)
      at = end
    }
    return blocks
  }
}

function numberOf([, number]: RegExpMatchArray): number {
  return Number(number)
}

// What stands between the two lines of a part, or on the page.
class Frame {
  readonly content: Node[] = []
  // By the layout that stands for them in the content.
  private readonly columns = new Map<Node, Map<Node, Node>>()

  constructor(readonly start?: Node) {}

  add({ layout, node }: FramePart, content: readonly Node[], attrs: Attrs): void {
    const [first, ...rest] = fitted(node.type, { ...node.attrs, ...attrs }, content)
    const columns = layout && (this.columns.get(layout) ?? new Map<Node, Node>())
    if (!columns || !first) this.content.push(...(first ? [first] : []), ...rest)
    else if (columns.has(node)) this.content.push(...content)
    else {
      if (columns.size === 0) this.content.push(layout)
      this.columns.set(layout, columns.set(node, first))
    }
  }

  whole(): Node[] {
    return this.content.map(node => {
      const columns = this.columns.get(node)
      return columns ? withColumns(node, columns) : node
    })
  }
}

function withColumns(layout: Node, columns: ReadonlyMap<Node, Node>): Node {
  const rows = layout.children.map(row =>
    row.copy(Fragment.from(row.children.map(column => columns.get(column) ?? emptied(column)))),
  )
  return layout.copy(Fragment.from(rows))
}

function emptied(column: Node): Node {
  return column.type.createAndFill(column.attrs) ?? column
}

// Of a grid whose cells Markdown can't hold. A row is a grid too, and has no rows of its own.
function columnsIn(node: Node): Node[] {
  const isGrid = ({ type }: Node) => type.spec.traits?.isGrid
  if (!isGrid(node) || !node.children.every(isGrid)) return []
  const columns = node.children.flatMap(row => row.children)
  return columns.filter(column => nameOf(column) !== null)
}

// Null: Markdown holds it.
function nameOf({ attrs, type }: Node): string | null {
  const { namedBy = [], toldAs } = type.spec.traits ?? {}
  if (toldAs === undefined) return null
  const name = namedBy.map(attribute => attrs[attribute]).find(Boolean)
  return toldAs + (name ? quoted(name) : '')
}

function quoted(name: string): string {
  const text = name.replace(/[{}\s]+/g, ' ').trim()
  return text && ` «${text.slice(0, 100)}»`
}
