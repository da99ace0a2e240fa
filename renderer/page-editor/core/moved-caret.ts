import type { Node, ResolvedPos } from 'prosemirror-model'
import { Selection, TextSelection } from 'prosemirror-state'

// Somebody else has moved the line in which the caret stood, or the row: it goes along. Null: it did,
// or nobody can tell the line from another one.
export function movedCaret(left: Selection, now: Selection): Selection | null {
  if (!(left instanceof TextSelection) || !left.empty) return null
  return caretInLine(left, now) ?? caretInRow(left, now)
}

function caretInLine({ $head }: Selection, { $head: $now }: Selection): Selection | null {
  const text = $head.parent.textContent.trimEnd()
  if (text === '' || $now.parent.textContent.trimEnd() === text) return null
  const isSame = (node: Node) => node.isTextblock && node.textContent.trimEnd() === text
  const start = onlyPlace($head.doc, $now.doc, isSame)
  if (start === null) return null
  const end = $now.doc.resolve(start).end()
  return TextSelection.create($now.doc, Math.min(start + $head.parentOffset, end))
}

// Many cells are empty, or say the same. A row is known by its first one, else by all of them.
function caretInRow({ $head }: Selection, { $head: $now }: Selection): Selection | null {
  const [depth, depthNow] = [rowDepth($head), rowDepth($now)]
  if (depth === null) return null
  const row = $head.node(depth)
  const column = $head.index(depth)
  const name = row.firstChild?.textContent
  const isNamedSo = (node: Node) =>
    isRow(node) && node.childCount === row.childCount && node.firstChild?.textContent === name
  const isSame = name && placesOf($head.doc, isNamedSo).length === 1 ? isNamedSo : row.eq.bind(row)
  const rowNow = depthNow === null ? null : $now.node(depthNow)
  if (depthNow !== null && rowNow && isSame(rowNow) && $now.index(depthNow) === column) return null
  const start = onlyPlace($head.doc, $now.doc, isSame)
  if (start === null) return null
  const $cell = $now.doc.resolve($now.doc.resolve(start).posAtIndex(column) + 1)
  const place = $cell.pos + $head.pos - $head.start(depth + 1)
  return Selection.near($now.doc.resolve(Math.min(place, $cell.end())), -1)
}

function isRow({ type }: Node): boolean {
  return type.spec.tableRole === 'row'
}

function rowDepth($pos: ResolvedPos): number | null {
  for (let { depth } = $pos; depth > 0; depth--) {
    if (isRow($pos.node(depth))) return depth
  }
  return null
}

// Where the content of the block begins, if there is only one in either version.
function onlyPlace(before: Node, doc: Node, isSame: (node: Node) => boolean): number | null {
  const [start, ...others] = placesOf(doc, isSame)
  const isOnly = others.length === 0 && placesOf(before, isSame).length === 1
  return start !== undefined && isOnly ? start : null
}

function placesOf(doc: Node, isSame: (node: Node) => boolean): number[] {
  const starts: number[] = []
  doc.descendants((node, pos) => {
    if (isSame(node)) starts.push(pos + 1)
    return !node.isTextblock
  })
  return starts
}
