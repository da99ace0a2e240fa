import { type Attrs, Fragment, type Node } from 'prosemirror-model'
import { fitted, Unwritable } from './fitting'
import type { PageRewriting } from './rewritten-page'

// A table in Markdown has a head, as many cells in each row and one line in each cell. What that
// leaves of a stored table must not come back in its place.

export function rewrittenTable(
  page: PageRewriting,
  attrs: Attrs,
  [stored, given, now]: readonly [stored: Node, given: Node, now: Node],
): Node[] {
  // One without a head got an empty one.
  const isHeadless = given.childCount > stored.childCount
  const rowsOf = ({ children, firstChild }: Node) =>
    isHeadless && firstChild && isBlank(firstChild) ? children.slice(1) : children
  const [read, come] = [rowsOf(given), rowsOf(now)]
  const isAsWide = now.firstChild?.childCount === given.firstChild?.childCount
  const spans = (name: string) =>
    stored.children.some(row => row.children.some(cell => cell.attrs[name] > 1))
  const isTorn =
    (!isAsWide && (spans('colspan') || spans('rowspan'))) ||
    (come.length !== read.length && spans('rowspan'))
  if (isTorn || read.length !== stored.childCount) throw new Unwritable('llmTrouble.mergedCells')
  const rows = page.list(
    stored.children,
    read.map(row => [row]),
    come,
  )
  const table = stored.type.create(
    isAsWide || hasSameStart(given, now) ? attrs : { ...attrs, ...noColumns },
    rows.filter(row => !page.isLine(row)),
  )
  return [table, ...rows.filter(page.isLine)]
}

// They name columns by their places.
const noColumns = { sortCol: null, sortDir: null, filters: null, aggs: null, formats: null }

function hasSameStart(given: Node, now: Node): boolean {
  const [names, others] = [given, now].map(
    table => table.firstChild?.children.map(cell => cell.textContent) ?? [],
  ) as [string[], string[]]
  return names.slice(0, others.length).every((name, index) => name === others[index])
}

function isBlank({ textContent }: Node): boolean {
  return textContent.trim() === ''
}

export function rewrittenRow(page: PageRewriting, stored: Node, given: Node, now: Node): Node[] {
  // It was filled up to the width of the others.
  const isFilled = given.childCount > stored.childCount
  const added = now.children.slice(stored.childCount)
  if (isFilled && !added.every(isBlank)) throw new Unwritable('llmTrouble.mergedCells')
  const come = isFilled ? now.children.slice(0, stored.childCount) : now.children
  const read = given.children.slice(0, stored.childCount)
  const cells =
    come.length === read.length
      ? stored.children.flatMap((cell, index) =>
          page.heir(cell, read.slice(index, index + 1), come.slice(index, index + 1)),
        )
      : page.list(
          stored.children,
          read.map(cell => [cell]),
          come,
        )
  const row = stored.copy(Fragment.from(cells.filter(cell => !page.isLine(cell))))
  return [row, ...cells.filter(page.isLine)]
}

export function rewrittenCell(
  page: PageRewriting,
  attrs: Attrs,
  [stored, given, now]: readonly [stored: Node, given: Node, now: Node],
): Node[] {
  const type = now.type === given.type ? stored.type : now.type
  const isOneLine = stored.childCount === 1 && stored.firstChild?.isTextblock
  const linesOf = (cell: Node) => (isOneLine ? cell.children : cell.children.flatMap(cutAtBreaks))
  const read = linesOf(given)
  // Of a list or of code only its words were read.
  const isWhole = stored.children.every(node => node.isTextblock)
  if (!isWhole) throw new Unwritable('llmTrouble.mergedCells')
  return fitted(type, attrs, page.blocks(stored.children, read, linesOf(now)))
}

function cutAtBreaks(block: Node): Node[] {
  const lines: Node[] = []
  let start = 0
  block.forEach((child, offset) => {
    if (child.type.name !== 'hard_break') return
    lines.push(block.cut(start, offset))
    start = offset + 1
  })
  return [...lines, start > 0 ? block.cut(start) : block]
}
