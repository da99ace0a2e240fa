import type { Node, Slice } from 'prosemirror-model'
import { Plugin, type Transaction } from 'prosemirror-state'
import { Mapping, ReplaceAroundStep, ReplaceStep } from 'prosemirror-transform'
import { NOTE_HISTORY_APPLY_TR, OUTSIDE_TR } from '../core/transaction-metas'

// The id that links lead to stays with the text of its block. A line that is split would have it twice,
// one that was cut leaves it behind, what is pasted into a line would take that one's, and a new style
// comes without it.
export function anchorPlacesPlugin(): Plugin {
  // Of the first line that comes now: in an empty line only its words arrive.
  let arriving: string | null = null
  const expect = (slice: Slice) => {
    const { firstChild } = slice.content
    arriving = firstChild?.isTextblock ? firstChild.attrs.anchorId : null
    return false
  }
  return new Plugin({
    props: {
      handlePaste: (_view, _event, slice) => expect(slice),
      handleDrop: (_view, _event, slice) => expect(slice),
    },
    appendTransaction(transactions, before, { doc, tr }) {
      const came = transactions.find(each => /paste|drop/.test(each.getMeta('uiEvent')))
      const first = came && arriving ? { id: arriving, pos: beginningOf(came, doc) } : null
      if (came) arriving = null
      const isCut = transactions.some(each => each.getMeta('uiEvent') === 'cut')
      if (!first && !isCut && !transactions.some(bringsBlocks)) return null
      if (transactions.some(isNoEdit)) return null
      const mapping = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps))
      const places = placesOfText(before.doc, doc, mapping)
      if (first?.pos != null && !places.has(first.id)) places.set(first.id, first.pos)
      const now = anchorsIn(doc)
      for (const { id, pos, isEmpty } of now) {
        if (places.has(id) || [...places.values()].includes(pos)) continue
        const isBetter = now.some(other => other.id === id && !other.isEmpty)
        // The text may go to another page, where it brings the id along.
        const isLeft = isCut && before.doc.nodeAt(mapping.invert().map(pos))?.childCount
        if (!isEmpty || !(isBetter || isLeft)) places.set(id, pos)
      }
      for (const { id, pos } of now) {
        if (places.get(id) !== pos) tr.setNodeAttribute(pos, 'anchorId', null)
      }
      for (const [id, pos] of places) {
        if (tr.doc.nodeAt(pos)?.attrs.anchorId === null) tr.setNodeAttribute(pos, 'anchorId', id)
      }
      return tr.docChanged ? tr : null
    },
  })
}

// The line that begins with what came. Null: it goes on in one that was there.
function beginningOf({ steps, mapping }: Transaction, doc: Node): number | null {
  let at: number | null = null
  for (const [index, step] of steps.entries()) {
    step.getMap().forEach((_from, _to, start, end) => {
      if (end > start) at ??= mapping.slice(index + 1).map(start, -1)
    })
  }
  const $at = at === null ? null : doc.resolve(at)
  return $at?.parent.isTextblock && $at.parentOffset === 0 ? $at.before() : null
}

function bringsBlocks({ steps }: Transaction): boolean {
  return steps.some(
    step =>
      (step instanceof ReplaceStep || step instanceof ReplaceAroundStep) &&
      step.slice.content.firstChild?.isBlock === true,
  )
}

function isNoEdit(tr: Transaction): boolean {
  return Boolean(tr.getMeta(NOTE_HISTORY_APPLY_TR) || tr.getMeta(OUTSIDE_TR))
}

interface Anchor {
  id: string
  pos: number
  isEmpty: boolean
}

function anchorsIn(doc: Node): Anchor[] {
  const found: Anchor[] = []
  doc.descendants((node, pos) => {
    const id = node.attrs.anchorId
    if (id) found.push({ id, pos, isEmpty: node.isTextblock && node.childCount === 0 })
    return !node.isTextblock
  })
  return found
}

// Where the blocks that had an id before stand now. Missing are those whose text is gone.
function placesOfText(before: Node, now: Node, mapping: Mapping): Map<string, number> {
  const places = new Map<string, number>()
  for (const { id, pos, isEmpty } of anchorsIn(before)) {
    const { isLeaf = true, nodeSize = 1 } = before.nodeAt(pos) ?? {}
    const start = mapping.mapResult(isLeaf ? pos : pos + 1)
    // Where the first letters alone are gone, as a sign that makes a heading.
    const end = mapping.mapResult(pos + nodeSize - 1, -1)
    if (isEmpty || places.has(id) || (start.deletedAfter && (isLeaf || end.deletedBefore))) continue
    const $text = now.resolve(start.deletedAfter ? end.pos : start.pos)
    if (isLeaf) places.set(id, start.pos)
    else if ($text.depth > 0) places.set(id, $text.before())
  }
  return places
}
