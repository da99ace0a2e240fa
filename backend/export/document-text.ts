import { decodeHtmlEntities } from '../../shared/items/links'
import { tokenizeHtml } from '../../shared/pages/rich-to-text'
import { spanOf } from '../../shared/text/html-parts'
import { boxSign, numberSign } from '../../shared/text/list-signs'

const BLOCKS = /^(?:p|div|h[1-6]|ul|ol|blockquote|pre|figure|figcaption|hr)$/

// A stored document to be read in any program: blocks with a blank line between them, entries of
// lists with their signs, cells of tables with tabs.
export function documentText(html: string): string {
  const writer = new TextWriter()
  for (const { kind, value, tag } of tokenizeHtml(html)) {
    if (kind === 'text') writer.write(decodeHtmlEntities(value))
    else if (tag === 'br') writer.write('\n')
    else if (tag === 'table') writer.table()
    else if (tag === 'td' || tag === 'th') writer.cell(kind, value)
    else if (tag === 'tr') writer.row(kind)
    else if (tag === 'li') writer.entry(kind, value)
    else if (tag === 'ul' || tag === 'ol') writer.list(kind, tag === 'ol' ? numbersOf(value) : null)
    else if (BLOCKS.test(tag)) writer.breakLines(2)
  }
  return writer.text()
}

type Side = 'open' | 'close'

// Of a list: the number of its next entry, and by which letters it counts.
interface Numbers {
  next: number
  letters: string | undefined
}

class TextWriter {
  private readonly parts: string[] = []
  // Written before the next text, if any comes.
  private breaks = 0
  // Of an entry that has no text yet: its first block goes on in the same line.
  private sign = ''
  // Null: without numbers.
  private readonly lists: (Numbers | null)[] = []
  // Of the table that is being read. One in another is a part of its cell.
  private cells: string[] = []
  private cellText: string[] = []
  private openCells = 0
  private span = { width: 1, height: 1 }
  // By column, in how many rows from this one on a merged cell stands there.
  private taken: number[] = []

  text(): string {
    return `${this.parts.join('').trimEnd()}\n`
  }

  write(text: string): void {
    if (text === '' && this.sign === '') return
    if (this.openCells > 0) {
      this.cellText.push(text)
      return
    }
    if (this.parts.length > 0) this.parts.push('\n'.repeat(this.breaks))
    this.parts.push(this.sign, text)
    this.breaks = 0
    this.sign = ''
  }

  breakLines(count: number): void {
    if (this.openCells > 0) this.cellText.push(' ')
    else if (this.sign === '')
      this.breaks = Math.max(this.breaks, this.lists.length > 0 ? 1 : count)
  }

  list(side: Side, numbers: Numbers | null): void {
    this.breakLines(2)
    if (side === 'open') this.lists.push(numbers)
    else this.lists.pop()
    this.breakLines(2)
  }

  entry(side: Side, tag: string): void {
    if (this.openCells === 0) this.write('')
    this.breakLines(1)
    if (side === 'close') return
    const sign = '  '.repeat(Math.max(0, this.lists.length - 1)) + this.signOf(tag)
    if (this.openCells > 0) this.write(sign)
    else this.sign = sign
  }

  table(): void {
    this.breakLines(2)
    if (this.openCells === 0) this.taken = []
  }

  cell(side: Side, tag: string): void {
    if (side === 'open' && this.openCells === 0) {
      this.span = { width: spanOf(tag, 'colspan'), height: spanOf(tag, 'rowspan') }
    }
    this.openCells += side === 'open' ? 1 : -1
    if (side === 'open' || this.openCells > 0) return
    this.skipTaken()
    const text = this.cellText.join('').replace(/\s+/g, ' ').trim()
    for (let place = 0; place < this.span.width; place++) {
      this.taken[this.cells.length] = this.span.height
      this.cells.push(place === 0 ? text : '')
    }
    this.cellText = []
  }

  private skipTaken(): void {
    while (this.taken[this.cells.length]) this.cells.push('')
  }

  row(side: Side): void {
    if (side === 'open' || this.openCells > 0) return
    this.skipTaken()
    this.write(this.cells.join('\t'))
    this.cells = []
    this.taken = this.taken.map(rows => Math.max(0, rows - 1))
    this.breaks = 1
  }

  private signOf(tag: string): string {
    const done = / data-done="(\w+)"/.exec(tag)?.[1]
    if (done) return `${boxSign(done === 'true')} `
    const numbers = this.lists.at(-1)
    return numbers ? `${numberSign(numbers.next++, numbers.letters)} ` : '- '
  }
}

function numbersOf(tag: string): Numbers {
  const next = Number(/ start="(\d+)"/.exec(tag)?.[1] ?? 1)
  return { next, letters: / data-letters="([^"]*)"/.exec(tag)?.[1] }
}
