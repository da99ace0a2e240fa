/*
 * Merges randomly changed pairs of pages and checks that the result is the same either way round,
 * valid, stable and complete in its words. For each seed one Writer marks the lines of a random
 * page and makes two changed versions of it. All three are merged as stored HTML, and wordsIn
 * compares what they held with what came out. The Writer counts on through both versions, so a
 * word new in one is not in the other.
 */
import { JSDOM } from 'jsdom'
import type { Node } from 'prosemirror-model'
import { Transform } from 'prosemirror-transform'
import { expect, it } from 'vitest'
import { mergeTexts } from '../merging/merge-texts'
import { canonicalizeNoteDocForPersist, NoteReader, zelkoraSchema } from './index'
import { randomDoc, randomOf } from './testing'

const reader = new NoteReader(new JSDOM('<!doctype html>').window.document)
const RUNS = Number(process.env.SEEDS ?? 150)

it('pages of all kinds, changed by two at once, keep each word and open as they were merged', () => {
  let refused = 0
  for (let seed = 1; seed <= RUNS; seed++) {
    const writer = new Writer(seed)
    const base = writer.numbered(randomDoc(seed, 5))
    const pages = [base, writer.changed(base), writer.changed(base)]
    const [old, one, other] = pages.map(canonicalizeNoteDocForPersist) as [string, string, string]
    const merged = mergeTexts(old, one, other, 'html')
    expect(mergeTexts(old, other, one, 'html'), `seed ${seed}`).toBe(merged)
    if (merged === null) refused += 1
    else {
      const doc = reader.htmlToDoc(merged)
      doc.check()
      expect(canonicalizeNoteDocForPersist(doc), `seed ${seed}`).toBe(merged)
      const [known, mine, theirs] = pages.map(wordsIn) as [Set<string>, Set<string>, Set<string>]
      const found = wordsIn(doc)
      // A word of the base that one side deleted may go. A new word, or one that both sides kept,
      // has to be found.
      const isWanted = (word: string) => !known.has(word) || (mine.has(word) && theirs.has(word))
      const lost = [...mine, ...theirs].filter(word => isWanted(word) && !found.has(word))
      expect(lost, `seed ${seed}`).toEqual([])
    }
  }
  // With the default 150 seeds, 14 refusals pass and 15 fail. With SEEDS=5 a single one is too
  // many.
  expect(refused).toBeLessThan(RUNS / 10)
  // A busy machine takes its time for them.
})

/**
 * Text blocks give their text, with a blank for each leaf so that words beside a break stay apart.
 * Other nodes give their attributes, where code and captions are held. The letter ё lies outside
 * the range а-к, so it marks both ends of a word.
 */
function wordsIn(doc: Node): Set<string> {
  const words = new Set<string>()
  doc.descendants(node => {
    const text = node.isTextblock
      ? node.textBetween(0, node.content.size, '', ' ')
      : JSON.stringify(node.attrs)
    for (const [word] of text.matchAll(/ё[а-к]+ё/g)) words.add(word)
  })
  return words
}

const BLOCK_TEXTS = ['source', 'caption', 'title', 'filename', 'html']

interface Place {
  node: Node
  pos: number
}

class Writer {
  private count = 1000
  private readonly random: () => number

  constructor(private readonly seed: number) {
    this.random = randomOf(-seed)
  }

  // With a word of its own in each line.
  numbered(doc: Node): Node {
    const tr = new Transform(doc)
    // Back to front, because an insertion shifts the positions behind it and the places still to
    // come lie before it.
    for (const { node, pos } of placesIn(doc, ({ isTextblock }) => isTextblock).reverse()) {
      tr.insert(pos + 1 + node.content.size, this.word())
    }
    return stored(tr.doc)
  }

  changed(doc: Node): Node {
    let now = doc
    for (let changes = 1 + this.below(4); changes > 0; changes--) {
      const tr = new Transform(now)
      try {
        this.change(tr)
        tr.doc.check()
        now = stored(tr.doc)
      } catch (error) {
        // There is no place for that.
        if (!/^(?:Range|Transform)Error$/.test((error as Error).name)) throw error
      }
    }
    return now
  }

  private change(tr: Transform): void {
    const line = this.pick(placesIn(tr.doc, ({ isTextblock }) => isTextblock))
    const block = this.pick(placesIn(tr.doc, ({ isBlock }) => isBlock))
    const [from, to] = [line.pos + 1, line.pos + 1 + line.node.content.size]
    const [start, end] = [block.pos, block.pos + block.node.nodeSize]
    const elsewhere = this.pick(placesIn(tr.doc, ({ type }) => type === block.node.type)).pos
    const blanks = [...line.node.textContent.matchAll(/ /g)]
    // An index in the text is a position in the line only while no leaf stands among the letters.
    // Otherwise, and in a line without blanks, the end is taken.
    const isPlain = line.node.textContent.length === line.node.content.size
    const between = isPlain && blanks.length > 0 ? from + this.pick(blanks).index : to
    // One of these runs for each change; those listed twice have 2 chances in 12. In the move, the
    // delete is done before its mapping is asked, so the mapping already carries the target over
    // to the shortened page.
    const changes = [
      () => tr.insert(to, this.word()),
      () => tr.insert(between, this.word()),
      () => tr.insert(between, this.word()),
      () => tr.addMark(from, between, zelkoraSchema.mark('bold')),
      () => tr.removeMark(from, to),
      () => tr.split(between),
      () => tr.delete(start, end),
      () => tr.insert(start, this.numbered(randomDoc(this.seed + this.below(99), 1)).child(0)),
      () => tr.insert(end, zelkoraSchema.node('paragraph', null, [this.word()])),
      () => tr.delete(start, end).insert(tr.mapping.map(elsewhere), block.node),
      () => this.writeInBlock(tr),
      () => this.writeInBlock(tr),
    ]
    this.pick(changes)()
  }

  // Code, a caption, a title: a text that isn't made of lines of the page.
  private writeInBlock(tr: Transform): void {
    const textIn = ({ attrs }: Node) => BLOCK_TEXTS.find(name => name in attrs)
    const blocks = placesIn(tr.doc, node => textIn(node) !== undefined)
    if (blocks.length === 0) return
    const { node, pos } = this.pick(blocks)
    const name = textIn(node) ?? ''
    const text = String(node.attrs[name])
    // Of a comparison what stands in its tags.
    const places = [...text.matchAll(name === 'html' ? /(?<=store">)/g : /^|(?<=\n)|$/g)]
    // In "a\nb" the places are 0, 2 and 3: the start of each line and the very end. An empty text
    // has one, at 0.
    if (places.length === 0) return
    const { index } = this.pick(places)
    const written = text.slice(0, index) + this.word().text + text.slice(index)
    tr.setNodeAttribute(pos, name, written)
  }

  private word(): Node {
    this.count += 1
    // The count 1001 gives "бааб", so the word is " ёбаабё ", with blanks that part it from its
    // neighbours.
    const letters = String(this.count).replace(/\d/g, digit => 'абвгдежзик'[Number(digit)] ?? '')
    return zelkoraSchema.text(` ё${letters}ё `)
  }

  private below(limit: number): number {
    return Math.floor(this.random() * limit)
  }

  private pick<Value>(values: readonly Value[]): Value {
    return values[this.below(values.length)] as Value
  }
}

function placesIn(doc: Node, isWanted: (node: Node) => boolean): Place[] {
  const places: Place[] = []
  doc.descendants((node, pos) => {
    if (isWanted(node)) places.push({ node, pos })
  })
  return places
}

function stored(doc: Node): Node {
  // A page can come back without a line of text, and pick gives undefined for an empty list. This
  // paragraph leaves the next change at least one line.
  const line = zelkoraSchema.node('paragraph')
  const read = reader.htmlToDoc(canonicalizeNoteDocForPersist(doc))
  return read.copy(read.content.addToEnd(line))
}
