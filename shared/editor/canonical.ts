import type { Node } from 'prosemirror-model'
import { isSeenEmpty, writeBlock } from './write-html'

// Blocks that are one thing: a key selects such a block before another one deletes it.
export function isObjectBlock({ isBlock, isAtom, type }: Node): boolean {
  return (isBlock && isAtom) || type.spec.tableRole === 'table'
}

export function docToHtml(doc: Node): string {
  let html = ''
  doc.forEach(block => {
    html += writeBlock(block)
  })
  return html
}

// The stored body of a page: loading and saving it without an edit gives the same text.
// Empty lines at the end are not kept, and an empty page is the empty text.
export function canonicalizeNoteDocForPersist(doc: Node): string {
  const end = keptCount(doc)
  if (end === 1 && doc.firstChild && isSeenEmpty(doc.firstChild)) return ''
  let html = ''
  for (let index = 0; index < end; index++) html += writeBlock(doc.child(index))
  return html
}

// How many of its blocks are stored.
export function keptCount(doc: Node): number {
  let end = doc.childCount
  while (end > 1 && isGhost(doc, end - 1)) end -= 1
  return end
}

// Behind an object the empty line stays: it is the only place for the caret there. Behind a
// comparison it was never stored.
function isGhost(doc: Node, index: number): boolean {
  const before = doc.child(index - 1)
  const isPlace = isObjectBlock(before) && before.type.name !== 'html_block'
  return isSeenEmpty(doc.child(index)) && !isPlace
}
