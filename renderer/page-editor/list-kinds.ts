/*
 * Turns the chosen lines and list points into a list of another kind within one transaction. A
 * range inside a single list is cut out of it, with the points before and after kept as lists of
 * their own; a range of whole blocks is replaced as it stands. ListMaker builds the new nodes from
 * the old ones without touching the document, and replaceLines then puts them in, restores the
 * selection by counting letters and joins the result with like lists at its edges.
 */
import {
  Fragment,
  type Node,
  type NodeRange,
  type NodeType,
  type ResolvedPos,
} from 'prosemirror-model'
import { TextSelection, type Transaction } from 'prosemirror-state'
import type { Transform } from 'prosemirror-transform'

// Makes points of one kind out of those of another, and of lines between them.

// False: there is no list among what is chosen.
export function changeListKind(tr: Transaction, range: NodeRange, kind: NodeType): boolean {
  const { $from, $to } = range
  const points = pointsIn(range)
  // Without a common list, the range itself supplies the parent and the indexes, and its children
  // are whole blocks instead of points.
  const { parent, startIndex, endIndex, start } = points ?? range
  const lines = parent.children.slice(startIndex, endIndex)
  const chosen = points ? lines : withoutLastLine(lines)
  // A line with a caret in it gets tasks below it, whatever it is.
  const isOther = (it: Node) =>
    isList(it) || (it.type.name === 'heading' && kind.name !== 'checklist')
  // Points always qualify. Blocks do only if each is a list or a line and at least one really is
  // to be changed: two plain paragraphs give false, a paragraph and a bullet list give true.
  const isOurs = points || (chosen.some(isOther) && chosen.every(it => isList(it) || isLine(it)))
  if (!isOurs) return false

  // Both comparisons are strict, so a node that merely touches an end of the selection isn't
  // chosen. With a selection from 10 to 20, a node from 4 to 10 stays out.
  const isChosen = (pos: number, node: Node) => pos < $to.pos && $from.pos < pos + node.nodeSize
  const made = new ListMaker(kind, isChosen).lists(chosen, start)
  if (!points) {
    const now = Fragment.from(chosen)
    // An unchanged result adds no step, yet the answer is still true, because a list was found.
    if (!now.eq(Fragment.from(made))) replaceLines(tr, start, start + now.size, made)
    return true
  }
  // The same kind again.
  const isSame = made.length === 1 && made[0]?.type === parent.type
  // Only the points are compared, not the attributes of the list: the new one is made with default
  // attributes, and a differing start number alone is no reason to replace anything.
  if (!isSame || !made[0]?.content.eq(Fragment.from(chosen))) replacePoints(tr, points, made)
  return true
}

// Null: what is chosen isn't within one list.
export function pointsIn({ $from, $to }: NodeRange): NodeRange | null {
  // The innermost list that holds both ends. Both must also reach it through lists, points and
  // lines alone, or the range is refused.
  const inList = $from.blockRange($to, isList)
  return inList && [$from, $to].every($end => isPointOf($end, inList.depth)) ? inList : null
}

/**
 * Replaces the whole list node, not just the points. If the second of three points is changed, the
 * first goes into a list before the new one and the third into a list after it.
 */
export function replacePoints(tr: Transaction, points: NodeRange, made: readonly Node[]): void {
  const { $from, depth, parent, startIndex, endIndex } = points
  const before = startIndex > 0 ? [partOf(parent, 0, startIndex)] : []
  const after = endIndex < parent.childCount ? [partOf(parent, endIndex, parent.childCount)] : []
  replaceLines(tr, $from.before(depth), $from.after(depth), [...before, ...made, ...after])
}

// The empty line below a list, where one goes on, is selected with the whole page. It is no point.
function withoutLastLine(lines: readonly Node[]): readonly Node[] {
  const last = lines.at(-1)
  // A single empty line is kept, since it is all that was chosen.
  const isBelowList = lines.length > 1 && last && isLine(last) && last.childCount === 0
  return isBelowList ? lines.slice(0, -1) : lines
}

// What was selected stays so.
export function replaceLines(
  tr: Transaction,
  from: number,
  to: number,
  blocks: readonly Node[],
): void {
  const { selection } = tr
  // Counted before the replacement, while the old positions still fit the document.
  const ends = [selection.anchor, selection.head].map(pos => ({
    pos,
    letters: lettersTo(tr.doc, from, pos),
  }))
  tr.replaceWith(from, to, blocks)
  if (selection instanceof TextSelection) {
    // Nothing ahead of the replaced part moves, so an end that lies there keeps its position.
    const [anchor = from, head] = ends.map(({ pos, letters }) =>
      pos < from ? pos : placeBehind(tr.doc, from, letters),
    )
    tr.setSelection(TextSelection.create(tr.doc, anchor, head))
  }
  // Joining comes last; the transaction maps the selection just set through the joins.
  joinAlike(tr, from, from + Fragment.from(blocks).size)
}

export function isList({ type }: Node): boolean {
  return /^(?:bullet_list|ordered_list|checklist)$/.test(type.name)
}

export function isLine({ type }: Node): boolean {
  return type.name === 'paragraph' || type.name === 'heading'
}

// Not in a table, say, that stands in the point.
function isPointOf($pos: ResolvedPos, depth: number): boolean {
  for (let inner = depth + 1; inner <= $pos.depth; inner++) {
    const node = $pos.node(inner)
    if (!isList(node) && !isLine(node) && !/list_item$/.test(node.type.name)) return false
  }
  return true
}

// The numbers go on.
export function partOf(list: Node, first: number, last: number): Node {
  // A numbered list that starts at 3 and is cut before its third point continues with 5, which is
  // 3 + 2. Lists without this attribute keep theirs unchanged.
  const { order } = list.attrs
  const attrs = order === undefined ? list.attrs : { ...list.attrs, order: order + first }
  return list.type.create(attrs, list.children.slice(first, last))
}

/**
 * Collects points until something that can't be one comes along, then closes the list and starts
 * another. An instance serves one call of lists, since what it has made is never cleared.
 */
class ListMaker {
  private readonly made: Node[] = []
  private points: Node[] = []

  constructor(
    private readonly kind: NodeType,
    private readonly isChosen: (pos: number, node: Node) => boolean,
  ) {}

  lists(blocks: readonly Node[], start: number): Node[] {
    let pos = start
    for (const block of blocks) {
      this.add(block, pos)
      pos += block.nodeSize
    }
    this.endList()
    return this.made
  }

  private add(block: Node, pos: number): void {
    if (isList(block)) {
      block.forEach((point, offset) => {
        // The 1 steps over the opening of the list, as offsets count from the start of its
        // content.
        this.add(point, pos + 1 + offset)
      })
    } else if (block.type.name === 'list_item') this.addPoint(block, pos)
    else if (block.isTextblock) this.addLine(block)
    else this.addBlock(block)
  }

  private addLine(line: Node): void {
    const { schema } = this.kind
    if (this.kind.name === 'checklist') {
      const isPoint = line.type.name === 'checklist_item'
      this.points.push(isPoint ? line : schema.node('checklist_item', line.attrs, line.content))
    } else {
      // A list item gets a paragraph: headings and tasks are turned into one, with their content
      // kept.
      const text =
        line.type.name === 'paragraph' ? line : schema.node('paragraph', line.attrs, line.content)
      this.points.push(schema.node('list_item', null, text))
    }
  }

  private addPoint(point: Node, pos: number): void {
    if (this.kind.name !== 'checklist') {
      // The point stays a point and only its chosen inner lists are remade, each by a maker of its
      // own, so that nesting survives. Their positions are summed up from the parts before them,
      // because isChosen compares places in the document.
      const parts = point.children.flatMap((part, index) => {
        const at =
          pos + 1 + point.children.slice(0, index).reduce((size, it) => size + it.nodeSize, 0)
        const isInner = isList(part) && this.isChosen(at, part)
        return isInner ? new ListMaker(this.kind, this.isChosen).lists([part], at) : part
      })
      this.points.push(point.type.create(point.attrs, parts))
      return
    }
    // A task is text only: its paragraphs are lines of it.
    let isOpen = false
    // Lines that follow each other are merged with a hard break: paragraphs 'a' and 'b' make one
    // task of two lines. Anything between them closes the task, so a line behind an inner list
    // starts a new one. Points of a chosen inner list become tasks on the same level.
    point.forEach((part, offset) => {
      const last = this.points.at(-1)
      if (isLine(part) && isOpen && last) {
        const lines = last.content
          .addToEnd(this.kind.schema.node('hard_break'))
          .append(part.content)
        this.points.splice(-1, 1, last.copy(lines))
      } else if (isList(part) && !this.isChosen(pos + 1 + offset, part)) this.addBlock(part)
      else this.add(part, pos + 1 + offset)
      isOpen = isLine(part)
    })
  }

  private addBlock(block: Node): void {
    // The list so far has to be closed first, or the block would land ahead of points that stood
    // before it.
    this.endList()
    this.made.push(block)
  }

  private endList(): void {
    // Without points no list is made, so two blocks in a row leave no empty one between them.
    if (this.points.length > 0) this.made.push(this.kind.create(null, this.points))
    this.points = []
  }
}

// Places survive as letters of the text: a line's end counts as much as the break that it can
// become.
function lettersTo(doc: Node, from: number, pos: number): number {
  // With lines 'ab' and 'cd', a caret before 'd' counts 2 + 1 + 1 = 4. Merged into one task with a
  // break, offset 4 is again the place before 'd'.
  let letters = 0
  doc.nodesBetween(from, Math.max(from, pos), (node, start) => {
    if (!node.isTextblock || start < from) return
    letters += pos <= start + 1 + node.content.size ? pos - start - 1 : node.content.size + 1
  })
  return letters
}

/**
 * Undoes the count of lettersTo in the new document. If there are more letters than text, the
 * place is the end of the last text block.
 */
function placeBehind(doc: Node, from: number, letters: number): number {
  let left = letters
  let place = from
  let isFound = false
  doc.nodesBetween(from, doc.content.size, (node, start) => {
    if (isFound || !node.isTextblock || start < from) return !isFound
    isFound = left <= node.content.size
    place = start + 1 + Math.min(left, node.content.size)
    left -= node.content.size + 1
    return false
  })
  return place
}

// Points that were changed one after the other make one list.
export function joinAlike(tr: Transform, from: number, to: number): void {
  // The far edge goes first: a join at the near one would shorten the document and shift the other
  // position.
  for (const pos of [to, from]) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(pos)
    if (nodeBefore && isList(nodeBefore) && nodeBefore.type === nodeAfter?.type) tr.join(pos)
  }
}
