import { type Element, elementOf, partsOf } from '../text/html-parts'
import { nameOfTag } from '../text/html-tags'
import { plainText, wordsOf } from './changed-parts'
import { Unmergeable } from './merge-sequences'
import { hasTrait } from './merge-traits'

// A page, a block of it, or what that is made of, down to lines, pictures and code. Each is read when
// somebody asks: most of a page is the same in all its texts.
export class PagePart {
  private element: Element | undefined
  private ownKids: readonly PagePart[] | undefined
  private ownKind: string | undefined
  private ownWords: readonly string[] | undefined
  private ownCounts: ReadonlyMap<string, number> | undefined
  private ownText: string | undefined

  constructor(
    readonly html: string,
    readonly parent: PagePart | null = null,
    readonly place = 0,
  ) {}

  get open(): string {
    return this.read().open
  }

  get content(): string {
    return this.read().content
  }

  get close(): string {
    return this.read().close
  }

  // What stands in it. A line is whole.
  get kids(): readonly PagePart[] {
    this.ownKids ??= this.isWhole ? [] : this.parts()
    return this.ownKids
  }

  // Of a line, too, in which something else than words stands.
  parts(): readonly PagePart[] {
    if (this.ownKids && this.ownKids.length > 0) return this.ownKids
    const parts = partsOf(this.content)
    if (!parts) throw new Unmergeable()
    return parts.map((part, place) => new PagePart(part, this, place))
  }

  // All that it stands in, with something else in its place.
  pageWith(html: string): string {
    const { parent, place } = this
    if (!parent) return html
    const parts = parent.parts().map((part, at) => (at === place ? html : part.html))
    return parent.pageWith(parent.open + parts.join('') + parent.close)
  }

  // Where it stands, in numbers.
  get path(): string {
    return this.parent ? `${this.parent.path}.${this.place}` : ''
  }

  // Tells nothing.
  get isBlank(): boolean {
    return this.html === '<p><br></p>'
  }

  // Tables have them to be filled.
  get isEmptyRow(): boolean {
    return EMPTY_ROW.test(this.html)
  }

  // An entry that was ticked.
  get isDone(): boolean {
    return this.open.includes(' data-done="true"')
  }

  // Holds any number of blocks, entries or rows. Elsewhere each part has its place.
  get flows(): boolean {
    return !this.parent || hasTrait(this.open, 'flows')
  }

  // Parts of one kind can be made of each other.
  get kind(): string {
    this.ownKind ??= this.isLine
      ? 'line'
      : (nameOfTag(this.html, 0) ?? '').replace(/^[uo]l$/, 'list')
    return this.ownKind
  }

  // What it is known by: an entry by its own line, not by what stands below it, and a picture by its file.
  get words(): readonly string[] {
    this.ownWords ??= this.readWords()
    return this.ownWords
  }

  get text(): string {
    this.ownText ??= this.words.join(' ')
    return this.ownText
  }

  // How often it says each word.
  get wordCounts(): ReadonlyMap<string, number> {
    this.ownCounts ??= this.words.reduce(
      (counts, word) => counts.set(word, (counts.get(word) ?? 0) + 1),
      new Map<string, number>(),
    )
    return this.ownCounts
  }

  // Pictures, drawings, other pages.
  get hasFiles(): boolean {
    return this.html.search(FILES) >= 0
  }

  // Not ticked either.
  emptied(): PagePart {
    const open = this.kind === 'li' ? '<li>' : this.open
    return new PagePart(open + this.close, this.parent, this.place)
  }

  private get isLine(): boolean {
    return /^(?:<(?:p|h[1-6])\b|[^<])/.test(this.html)
  }

  private get isWhole(): boolean {
    return this.parent !== null && (this.isLine || !this.close || hasTrait(this.open, 'plain'))
  }

  private readWords(): string[] {
    if (this.isEmptyRow) return []
    const own = this.html.startsWith('<li') ? this.html.replace(/<[uo]l\b.*/s, '') : this.html
    const words = plainText(own)
      .split(ADDRESSES)
      .flatMap((text, at) => (at % 2 === 1 ? [text] : wordsOf(text)))
      .filter(word => /\S/.test(word))
    return this.isLine ? words : [...words, ...(own.match(FILES) ?? [])]
  }

  private read(): Element {
    this.element ??= this.parent
      ? (elementOf(this.html) ?? { open: this.html, content: '', close: '' })
      : { open: '', content: this.html, close: '' }
    return this.element
  }
}

const EMPTY_ROW = /^<tr\b[^>]*>(?:<t[dh]\b[^>]*><p><br><\/p><\/t[dh]>)+<\/tr>$/
// Two of them have much in common, and say different things.
const ADDRESSES = /(\b\w+:\/\/\S+)/
const FILES = /(?<= (?:src|data-[a-z]+-id)=")[^"]+/g
