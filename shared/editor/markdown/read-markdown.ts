import { decodeHTMLStrict } from 'entities'
import { Lexer, Marked, type Token, Tokenizer, type Tokens, type TokensList } from 'marked'
import { blockLanguage, fenceLanguage } from '../../code/languages'
import { canonicalZelkoraUri } from '../../items/links'
import { withAllBlanks, withoutLastBlanks } from '../../text/kept-blanks'
import { exponentSigns, smallLetters } from '../../text/small-letters'
import { headingAnchor } from '../anchors'
import { escapeAttribute, escapeText } from '../html-text'
import { CAPTION_CLASS, FILE_CHIP_CLASS } from '../schema/atom-nodes'
import { CODE_BLOCK_CLASS, CODE_STORE_CLASS, type CodeBlockAttrs } from '../schema/code-block'
import {
  COMPARE_CLASS,
  comparisonHtml,
  emptyPane,
  isComparisonHtml,
  preservedHtml,
} from '../schema/html-block'
import { CHECKLIST_CLASS, normalizeOrderedListStart } from '../schema/list-nodes'
import { DATA_ZELKORA_ITEM_ID, ZELKORA_ITEM_LINK_CLASS } from '../schema/marks'
import { calloutHtml } from './callouts'
import { hideFormulaLines, hideFormulas, showSigns } from './formulas'
import {
  decodePercent,
  documentPath,
  isImageFileName,
  isInnerFile,
  isSafeBodyLinkHref,
  relativePath,
  wikilinkAlias,
  wikilinkTargets,
} from './link-targets'

// Markdown as HTML of a page. What a page can't hold stays readable as text.

export interface MarkdownRenderContext {
  // A relative link to another Markdown document.
  resolveDocLink?(target: string): ItemTarget | null
  resolveWikilink?(target: string): ItemTarget | null
  resolvePageEmbed?(target: string): EmbedTarget | null
  resolveImage?(src: string): ImageTarget | null
  // Any other file that a relative link or an embed names or holds itself, and what is written there
  // for it.
  resolveFile?(path: string, words: string): ItemTarget | FileTarget | null
  // Addresses of items stay links: the text comes from this store, not from outside.
  keepsItemLinks?: boolean
  // "[name]: address" is text too where no link of that name is.
  keepsUnusedAddresses?: boolean
  // As programs for notes show it: the lines of a paragraph stay lines, and <br>, <u> and <mark> do
  // what they say.
  isNote?: boolean
  // Each block tells where in the text it came from.
  blockSrcOffsets?: boolean
}

export interface ItemTarget {
  itemId: string
  href: string
}

export interface ImageTarget {
  url: string
  attachmentId: string
}

export type EmbedTarget = { pageId: string } | { diagramId: string }

export interface FileTarget {
  fileId: string
  filename: string
  mime: string
}

export interface MarkdownRenderResult {
  html: string
  warnings: string[]
  resolvedLinkIds: string[]
  unresolvedLinks: string[]
}

export function markdownToZelkoraHtml(
  markdown: string,
  context: MarkdownRenderContext = {},
): MarkdownRenderResult {
  const reader = new MarkdownReader(context, markdown)
  return {
    html: htmlOf(markdown, context, reader),
    warnings: reader.warnings,
    resolvedLinkIds: [...reader.resolvedLinkIds],
    unresolvedLinks: [...reader.unresolvedLinks],
  }
}

function htmlOf(
  markdown: string,
  { blockSrcOffsets }: MarkdownRenderContext,
  reader: MarkdownReader,
): string {
  // The mark at the start of some files would hide a heading. The places stay the same.
  const unmarked = markdown.replace(/^\ufeff/, '\n')
  const text = hideFormulaLines(blockSrcOffsets ? unmarked.replace(/\r\n?/g, '\n') : unmarked)
  try {
    const [head = '', fields] = FRONT_MATTER.exec(text) ?? []
    const tokens: Token[] = new NoteLexer(parser.defaults).lex(text.slice(head.length))
    if (fields) tokens.unshift({ type: 'code', lang: 'yaml', raw: head, text: fields })
    const offsets = blockSrcOffsets ? computeBlockSrcOffsets(text, tokens) : null
    return showSigns(reader.topBlocks(tokens, offsets), escapeAttribute)
  } catch (error) {
    // Thousands of quotes or lists within each other overflow the stack. Nobody wrote
    // such a text to be a page: it stays as it is.
    if (!(error instanceof RangeError)) throw error
    return codeHtml({ type: 'code', raw: unmarked, text: unmarked })
  }
}

// The fields that programs put above a text. Read as Markdown, their lines would run
// together and become a heading. With blanks in its name, the first could also be a sentence
// between two rules: then no line is empty.
const FRONT_MATTER =
  /^\n?---[ \t]*\r?\n([\p{L}\w-]+:[\s\S]*?|[\p{L}\w][^:\r\n]{0,60}:\s(?:(?!\n\s*\n)[\s\S])*?)\r?\n---[ \t]*(?:\r?\n|$)/u

const parser = new Marked({
  gfm: true,
  tokenizer: {
    // Taken for the address of a link, a footnote or a line such as "[when]: 10:30" would be
    // gone from the page. `false` leaves it to the parser's own rule.
    def: source => (LINK_ADDRESS.test(source) ? false : undefined),
    // "1~2 cups, 3~4 eggs" strikes nothing out.
    del: (source, _masked, before = '') => {
      const isRange = /^~(?!~)/.test(source) && (IN_WORD.test(before) || TO_WORD.test(source))
      return isRange ? undefined : false
    },
    // The parser takes "_" at the end of an address for a sign behind it: the link would lead to another
    // page.
    url(source) {
      const link = Tokenizer.prototype.url.call(this, source)
      const end = link && /^_+/.exec(source.slice(link.raw.length))?.[0]
      if (!end) return link
      const raw = link.raw + end
      return {
        ...link,
        raw,
        text: raw,
        href: link.href + end,
        tokens: [{ type: 'text', raw, text: raw }],
      }
    },
  },
})
const IN_WORD = /[\p{L}\p{N}]$/u
const TO_WORD = /^~[^~]+~[\p{L}\p{N}]/u
const LINK_ADDRESS =
  /^ {0,3}\[(?!\^)(?:[^\]\\]|\\.)*\]:\s*(?:[</#.]|[a-z][a-z\d+.-]*:|\S*\.[a-z])/is

// Lists of which one has a plus and the next another sign, without an empty line between them: the signs
// say something, such as died and born, or for and against.
const SIGNED_LINES = 'signed lines'

class NoteLexer extends Lexer {
  override blockTokens(text: string, tokens?: TokensList, isClipped?: boolean): TokensList {
    const blocks = super.blockTokens(text, tokens, isClipped)
    let lists: Token[] = []
    for (const block of [...blocks, null]) {
      if (block?.type === 'list' && !block.ordered && !block.items.some(isTaskItem)) {
        lists.push(block)
        continue
      }
      const hasPlus = lists.some(({ raw }) => raw.trimStart().startsWith('+'))
      if (hasPlus && lists.length > 1) for (const list of lists) list.type = SIGNED_LINES
      lists = []
    }
    // The list that came in.
    return blocks as TokensList
  }

  override inlineTokens(text: string, tokens?: Token[]): Token[] {
    return super.inlineTokens(hideFormulas(text), tokens)
  }
}

// Null when the blocks do not add up to the text: then no place is told at all.
export function computeBlockSrcOffsets(text: string, tokens: readonly Token[]): number[] | null {
  const offsets: number[] = []
  let position = 0
  for (const { raw } of tokens) {
    if (!text.startsWith(raw, position)) return null
    offsets.push(position)
    position += raw.length
  }
  return position === text.length ? offsets : null
}

// What stands in brackets and is not itself the beginning of a "[name]: address".
function linkNamesIn(markdown: string): Set<string> {
  const names = new Set<string>()
  for (const [, name = '', colon] of markdown.matchAll(/\[((?:[^[\]\\]|\\.)+)\](:?)/gs)) {
    if (!colon) names.add(name.trim().replace(/\s+/g, ' ').toLowerCase())
  }
  return names
}

const PICTURE_SIZE = /(?:^|\|)\s*([1-9]\d{1,3})(?:x\d+)?\s*$/
const WIKILINK_RE = /(!?)\[\[([^[\]\r\n]+?)\]\]/g

class MarkdownReader {
  readonly warnings: string[] = []
  readonly resolvedLinkIds = new Set<string>()
  readonly unresolvedLinks = new Set<string>()

  private isInLink = false
  private hasInnerBlocks = false

  private linkNames: Set<string> | undefined

  constructor(
    private readonly context: MarkdownRenderContext,
    private readonly markdown: string,
  ) {}

  topBlocks(tokens: readonly Token[], offsets: readonly number[] | null): string {
    const compared = this.comparisonsIn(tokens)
    return written(tokens, (token, index) => {
      const block = compared.get(index) ?? this.block(token)
      return offsets
        ? block.replace(/^<[a-z0-9]+/, start => `${start} data-src="${offsets[index]}"`)
        : block
    })
  }

  private blocks(tokens: readonly Token[]): string {
    const compared = this.comparisonsIn(tokens)
    return written(tokens, (token, index) => compared.get(index) ?? this.block(token))
  }

  // Two pieces of code that stood side by side in a page. Elsewhere one follows the other.
  private comparisonsIn(tokens: readonly Token[]): ReadonlyMap<number, string> {
    const found = new Map<number, string>()
    const blocks = [...tokens.entries()].filter(([, { type }]) => type !== 'space')
    for (const [at, [start, { raw }]] of blocks.entries()) {
      if (raw.trim() !== COMPARISON) continue
      const [left, right, end] = blocks.slice(at + 1, at + 4)
      if (left?.[1].type !== 'code' || right?.[1].type !== 'code') continue
      if (end?.[1].raw.trim() !== '</div>') continue
      found.set(end[0], '')
      found.set(start, '')
      if (!this.context.isNote) continue
      const panes = [paneOf(left[1] as Tokens.Code), paneOf(right[1] as Tokens.Code)] as const
      const html = comparisonHtml({ panes, isDiffShown: false, diffIndex: null })
      found.set(start, preservedHtml(html)).set(left[0], '').set(right[0], '')
    }
    return found
  }

  private block(token: Token): string {
    switch (token.type) {
      case 'space':
        return ''
      case 'def':
        return this.address(token as Tokens.Def)
      case 'heading': {
        return this.line(`h${Math.min(token.depth, 3)}`, this.inline(token.tokens))
      }
      case 'paragraph':
        return this.paragraph(this.inline(withoutIndent(token.tokens ?? [])))
      case 'code': {
        const code = token as Tokens.Code
        // "```words" with nothing below: the words are no language but a text.
        const isText = code.text === '' && code.lang && !fenceLanguage(code.lang)
        return isText ? `<p>${escapeText(code.raw.trim())}</p>` : codeHtml(code)
      }
      case 'blockquote': {
        const quote = this.blocks(token.tokens ?? [])
        return calloutHtml(quote) ?? `<blockquote>${quote}</blockquote>`
      }
      case 'list':
        return this.list(token as Tokens.List)
      case SIGNED_LINES:
        return this.signedLines(token as Tokens.List)
      case 'table':
        return this.table(token as Tokens.Table)
      case 'hr':
        return '<hr>'
      case 'html': {
        const text = this.withoutComments(showSigns(token.raw.trim()))
        if (text === '') return ''
        if (this.context.isNote && LINE_BREAK.test(text)) return ''
        if (this.context.isNote && isComparisonHtml(text)) return preservedHtml(text)
        if (this.context.isNote && FRAME.test(text)) return this.framed(text)
        if (this.context.resolveImage && HTML_IMAGE.test(text)) return this.htmlImages(text)
        return this.htmlText(text)
      }
      case 'text':
        return this.paragraph(
          token.tokens ? this.inline(withoutIndent(token.tokens)) : this.text(token.text),
        )
      // The box of a task; the item itself says whether it is ticked.
      case 'checkbox':
        return ''
      default:
        return `<p>${escapeText(token.raw)}</p>`
    }
  }

  // Of two addresses for a name the first one counts.
  private address({ tag, raw }: Tokens.Def): string {
    if (!this.context.keepsUnusedAddresses) return ''
    this.linkNames ??= linkNamesIn(this.markdown)
    return this.linkNames.delete(tag) ? '' : `<p>${escapeText(raw.trim())}</p>`
  }

  private paragraph(inline: string): string {
    return inline && this.line('p', inline)
  }

  // A picture or an embedded page is a block of its own: the text around it makes lines,
  // and no line is left where there was no text. Tags alone stay: a link or bold text may
  // go on after the picture.
  private line(tag: string, inline: string, attributes = ''): string {
    const line = (text: string) => `<${tag}${attributes}>${withoutLastBlanks(text)}</${tag}>`
    if (!this.hasInnerBlocks || inline === '') return line(inline)
    const files = inline.match(FILE_CHIPS) ?? []
    const names = files.map(file => plainOf(/data-filename="([^"]*)"/.exec(file)?.[1] ?? ''))
    return inline
      .replace(FILE_CHIPS, '')
      .replace(
        CAPTION,
        (_, text: string) =>
          `<figcaption class="${CAPTION_CLASS}">${text.replace(TAG, '')}</figcaption></figure>`,
      )
      .split(INNER_BLOCK)
      .map((part, index) => {
        if (index % 2 === 1) return part
        let text = part.trim()
        while (text.startsWith('<br>')) text = text.slice(4).trimStart()
        while (text.endsWith('<br>')) text = text.slice(0, -4).trimEnd()
        // A line that only names its files isn't left either.
        const words = names.reduce((rest, name) => rest.replace(name, ''), plainOf(text))
        if (words.trim() !== '') return line(text)
        return (text.match(TAG) ?? []).filter(tag => tag !== '<br>').join('')
      })
      .concat(files)
      .join('')
  }

  // Each item keeps the number that others know it by, unless all have a one.
  private list({ items, ordered }: Tokens.List): string {
    const numbers = items.map(({ raw }) => Number.parseInt(raw, 10))
    const isCounted = !ordered || numbers.every(number => number === 1)
    // Alike for items that count on.
    const starts = numbers.map((number, index) => (isCounted ? 1 : number - index))
    let html = ''
    for (let first = 0; first < items.length; ) {
      const isTask = isTaskItem(items[first])
      const start = starts[first] ?? 1
      let end = first
      while (
        end < items.length &&
        isTaskItem(items[end]) === isTask &&
        (isTask || starts[end] === start)
      ) {
        end += 1
      }
      const run = items.slice(first, end)
      html += isTask ? this.checklist(run) : this.plainList(run, ordered, start + first)
      first = end
    }
    return html
  }

  private signedLines({ items }: Tokens.List): string {
    return written(items, ({ raw, tokens }) => {
      const sign = `<p>${raw.trimStart().charAt(0)}`
      const text = this.blocks(tokens)
      return text.startsWith('<p>') ? `${sign} ${text.slice(3)}` : `${sign}</p>${text}`
    })
  }

  private plainList(items: readonly Tokens.ListItem[], ordered: boolean, start: number): string {
    const block = (token: Token) =>
      token.type === 'text' && 'tokens' in token && token.tokens
        ? this.paragraph(this.inline(withoutIndent(token.tokens))) || '<p></p>'
        : this.block(token)
    const content = written(items, item => `<li>${written(item.tokens, block)}</li>`)
    if (!ordered) return `<ul>${content}</ul>`
    const order = normalizeOrderedListStart(String(start))
    return order === 1 ? `<ol>${content}</ol>` : `<ol start="${order}">${content}</ol>`
  }

  // An item of a checklist holds one line; what else stood in it follows right behind. Of inner tasks
  // that makes one list with the outer ones.
  private checklist(items: readonly Tokens.ListItem[]): string {
    const lists = written(items, item => {
      let rest = ''
      const texts: string[] = []
      for (const token of item.task ? item.tokens : []) {
        if (token.type === 'space' || token.type === 'checkbox') continue
        if (token.type === 'text' || token.type === 'paragraph') {
          const inline = 'tokens' in token && token.tokens ? this.inline(token.tokens) : ''
          for (const [index, part] of inline.split(INNER_BLOCK).entries()) {
            if (index % 2 === 1) rest += part
            else texts.push(part.trim())
          }
        } else rest += this.block(token)
      }
      const isDone = item.checked || /^\[x\]\s*$/i.test(item.text)
      return (
        `${CHECKLIST_START}<li data-done="${isDone}"><input type="checkbox" contenteditable="false"` +
        `${isDone ? ' checked="checked"' : ''}><span>${texts.filter(Boolean).join(' ')}${CHECKLIST_END}${rest}`
      )
    })
    return lists.replaceAll(CHECKLIST_END + CHECKLIST_START, '</span></li>')
  }

  private table(table: Tokens.Table): string {
    const { header, rows, align } = withAllCells(table)
    const cell = (tag: string, { tokens }: Tokens.TableCell, column: number) => {
      const style = align[column] ? ` style="text-align: ${align[column]}"` : ''
      const start =
        tag === 'th' ? 'th class="note-table-header-cell note-table-header-cell--emphasis"' : tag
      return `<${start}>${this.line('p', this.inline(tokens), style)}</${tag}>`
    }
    const row = (tag: string, cells: readonly Tokens.TableCell[]) =>
      `<tr>${written(cells, (each, column) => cell(tag, each, column))}</tr>`
    const body = written(rows, cells => row('td', cells))
    // Markdown has no table without a header. One that says nothing stands for none.
    const isHeadless = rows.length > 0 && header.every(({ text }) => text.trim() === '')
    if (isHeadless) return `<table class="note-table"><tbody>${body}</tbody></table>`
    return `<table class="note-table" data-header-row="true"><tbody>${row('th', header)}${body}</tbody></table>`
  }

  private inline(tokens: readonly Token[] = []): string {
    if (!this.context.isNote) return written(tokens, token => this.inlineToken(token))
    const parts = tokens.flatMap(withHighlights)
    const elements = elementsIn(parts)
    return written(parts, (part, index) => elements.get(index) ?? this.inlineToken(part)).replace(
      SMALL,
      (_, name: string, text: string, at: number, html: string) => {
        const small = smallLetters(text, name === 'sup')
        if (small !== text || name === 'sub') return small
        const base = html.slice(Math.max(0, at - 20), at).replace(TAG, '')
        return exponentSigns(plainOf(text), base).join(text)
      },
    )
  }

  private inlineToken(token: Token): string {
    switch (token.type) {
      case 'text':
        return 'tokens' in token && token.tokens ? this.inline(token.tokens) : this.text(token.text)
      case 'escape':
        return escapeText(decodeHTMLStrict(token.text))
      case 'strong':
        return `<strong>${this.inline(token.tokens)}</strong>`
      case 'em':
        return `<em>${this.inline(token.tokens)}</em>`
      case 'del':
        return `<s>${this.inline(token.tokens)}</s>`
      case 'codespan':
        return `<code>${withAllBlanks(escapeText(token.text))}</code>`
      case 'br':
        return '<br>'
      case 'link':
        return this.link(token as Tokens.Link)
      case 'image':
        return this.image(token as Tokens.Image)
      case 'html': {
        const image = this.htmlImage(token.raw)
        if (image !== null) return image
        if (this.withoutComments(token.raw) === '') return ''
        if (token.raw.trim() !== '') this.warnOnce('HTML-фрагменты сохранены как текст')
        return escapeText(token.raw)
      }
      case 'checkbox':
        return ''
      default:
        return escapeText(token.raw)
    }
  }

  private link(link: Tokens.Link): string {
    // No link can stand within another one.
    if (this.isInLink) return this.inline(link.tokens)
    const href = showSigns(decodeHTMLStrict(link.href))
    this.isInLink = true
    // A link without a text could neither be seen nor stored.
    const text = this.inline(link.tokens) || escapeText(href)
    this.isInLink = false
    const docTarget = this.context.resolveDocLink ? documentPath(href) : null
    if (docTarget !== null) {
      const found = this.context.resolveDocLink?.(docTarget) ?? null
      if (found) return this.itemLink(found, text, decodePercent(href.split('#')[1] ?? ''))
      const file = this.file(docTarget, text)
      if (file === null) this.unresolvedLinks.add(docTarget)
      return file ?? text
    }
    const file = this.file(isInnerFile(href) ? href : relativePath(href), text)
    if (file !== null) return file
    const isItemLink = this.context.keepsItemLinks && canonicalZelkoraUri(href) !== null
    if (!isItemLink && !isSafeBodyLinkHref(href)) {
      this.warnOnce(LINKS_AS_TEXT)
      return this.withAddress(text, href)
    }
    const title = link.title ? ` title="${escapeAttribute(decodeHTMLStrict(link.title))}"` : ''
    return `<a href="${escapeAttribute(href)}"${title}>${text}</a>`
  }

  // What may be no link here is worth keeping all the same.
  private withAddress(words: string, href: string): string {
    if (!this.context.isNote || href === '' || href === '#' || isInnerFile(href)) return words
    const address = escapeText(href.replace(FOREIGN_LETTERS, decodePercent))
    return words.includes(address) ? words : `${words} (${address})`
  }

  private itemLink({ itemId, href }: ItemTarget, text: string, heading = ''): string {
    this.resolvedLinkIds.add(itemId)
    const place = heading && `#${headingAnchor(heading)}`
    return (
      `<a href="${escapeAttribute(href + place)}" ${DATA_ZELKORA_ITEM_ID}="${escapeAttribute(itemId)}"` +
      ` class="${ZELKORA_ITEM_LINK_CLASS}">${text}</a>`
    )
  }

  // The words of the link stay; `line` puts the file behind them. Null: there is none.
  private file(path: string | null, text: string): string | null {
    const found = path ? (this.context.resolveFile?.(path, plainOf(text)) ?? null) : null
    if (!found) return null
    if ('itemId' in found) return this.itemLink(found, text)
    this.hasInnerBlocks = true
    const { fileId, filename, mime } = found
    return (
      `${text || escapeText(filename)}<div class="${FILE_CHIP_CLASS}" data-file-id="${escapeAttribute(fileId)}"` +
      ` data-filename="${escapeAttribute(filename)}" data-mime="${escapeAttribute(mime)}"></div>`
    )
  }

  private image({ href, text, title }: Pick<Tokens.Image, 'href' | 'text' | 'title'>): string {
    const alt = decodeHTMLStrict(text)
    const src = decodePercent(showSigns(decodeHTMLStrict(href)))
    const words = escapeText(alt || src)
    const isSafe = isSafeBodyLinkHref(src)
    const caption = decodeHTMLStrict(title ?? '')
    const tip = caption && ` title="${escapeAttribute(caption)}"`
    const link = this.isInLink ? words : `<a href="${escapeAttribute(src)}"${tip}>${words}</a>`
    const shown = isSafe ? link : this.withAddress(words, src)
    const isInside = isInnerFile(src) && this.context.resolveFile
    if (!isInside && /^(?:https?|data|file):/i.test(src)) return shown
    // A note keeps the address of a picture that isn't there, as it does with other files.
    return this.figure(src, alt, this.context.isNote ? shown : words, caption)
  }

  // Those that somebody has written here are his words.
  private withoutComments(markup: string): string {
    const { isNote, keepsItemLinks } = this.context
    return isNote && !keepsItemLinks ? markup.replace(COMMENT, '').trim() : markup
  }

  private framed(markup: string): string {
    const parts = markup.split(FRAME).map(part => part.trim())
    return written(parts.filter(Boolean), part => {
      return part.includes('<')
        ? this.htmlText(part)
        : `<p>${this.words(decodeHTMLStrict(part))}</p>`
    })
  }

  private htmlText(text: string): string {
    this.warnOnce('HTML-фрагменты сохранены как текст')
    return `<p>${escapeText(text)}</p>`
  }

  // They stand alone, in elements that only place them, or above the next lines.
  private htmlImages(markup: string): string {
    return markup
      .split(HTML_IMAGE)
      .map((part, index) => {
        if (index % 2 === 1) return this.paragraph(this.htmlImage(part) ?? escapeText(part))
        const text = part.replace(PLACING_TAG, '').trim()
        return text && this.htmlText(text)
      })
      .join('')
  }

  // Some programs write a picture so once its size was changed.
  private htmlImage(markup: string): string | null {
    if (!this.context.resolveImage || !/^<img\s[^>]*>$/i.test(markup)) return null
    const attribute = (name: string) =>
      decodeHTMLStrict(new RegExp(`\\s${name}=["']([^"']*)["']`, 'i').exec(markup)?.[1] ?? '')
    const href = attribute('src')
    const title = attribute('title')
    return href ? this.image({ href, text: attribute('alt'), title }) : null
  }

  private figure(src: string, alt: string, fallback: string, caption = ''): string {
    const found = this.context.resolveImage?.(src)
    const drawing = found ? null : this.context.resolvePageEmbed?.(src)
    if (drawing && 'diagramId' in drawing) {
      this.hasInnerBlocks = true
      return embedHtml(drawing)
    }
    if (!found) {
      const file = this.file(src, escapeText(alt))
      if (file !== null) return file
      this.warnings.push(`Картинка не найдена: ${src}`)
      return fallback
    }
    this.hasInnerBlocks = true
    // "so|300" is 300 wide.
    const size = this.context.isNote ? PICTURE_SIZE.exec(alt) : null
    const words = size ? alt.slice(0, size.index) : alt
    const text = words ? ` alt="${escapeAttribute(words)}"` : ''
    const width = size ? ` width="${size[1]}"` : ''
    const below =
      caption && `<figcaption class="${CAPTION_CLASS}">${escapeText(caption)}</figcaption>`
    return (
      `<figure class="note-img-figure"><img src="${escapeAttribute(found.url)}"` +
      ` data-attachment-id="${escapeAttribute(found.attachmentId)}"${text}${width}>${below}</figure>`
    )
  }

  private text(raw: string): string {
    // Most texts hold no entity, and the search for one costs more than the rest.
    const lines = raw.includes('\n') ? raw.replace(/\n[ \t]+/g, '\n') : raw
    const text = lines.includes('&') ? decodeHTMLStrict(lines) : lines
    if (!text.includes('[[')) return this.words(text)
    let html = ''
    let end = 0
    for (const found of text.matchAll(WIKILINK_RE)) {
      const [whole, embed, inner = ''] = found
      html +=
        this.words(text.slice(end, found.index)) +
        this.wikilink(embed === '!', showSigns(inner), whole)
      end = found.index + whole.length
    }
    return html + this.words(text.slice(end))
  }

  private words(text: string): string {
    const words = withAllBlanks(escapeText(text))
    return this.context.isNote ? words.replace(/ *\n/g, '<br>') : words
  }

  private wikilink(isEmbed: boolean, inner: string, whole: string): string {
    const { resolvePageEmbed, resolveWikilink } = this.context
    const targets = wikilinkTargets(inner)
    const target =
      targets.find(each => resolveWikilink?.(each) || resolvePageEmbed?.(each)) ??
      targets.find(isImageFileName) ??
      targets.at(-1) ??
      ''
    const label = wikilinkAlias(inner)
    if (isEmbed && isImageFileName(target)) {
      const [, words = label] = this.context.isNote ? inner.split(/\|(.*)/s) : []
      return this.figure(target, words, escapeText(target))
    }
    if (isEmbed) {
      const found = resolvePageEmbed?.(target)
      if (found) {
        this.hasInnerBlocks = true
        return embedHtml(found)
      }
    } else {
      const found = resolveWikilink?.(target)
      const heading = inner.split('|')[0]?.slice(target.length).split('#').at(-1)
      if (found) return this.itemLink(found, escapeText(label || target), heading)
    }
    const file = this.file(target, escapeText(label || target))
    if (file !== null) return file
    // "[[#name]]" leads to a place in the same page.
    if (target) this.unresolvedLinks.add(target)
    return escapeText(whole)
  }

  private warnOnce(warning: string): void {
    if (!this.warnings.includes(warning)) this.warnings.push(warning)
  }
}

// Some programs indent what belongs to an item further than its first line. That is no text.
function withoutIndent(tokens: readonly Token[]): readonly Token[] {
  const [first, ...rest] = tokens
  if (first?.type !== 'text' || !/^[ \t]/.test(first.raw)) return tokens
  const { text } = first as Tokens.Text
  return [{ ...first, text: text.replace(/^[ \t]+/, '') }, ...rest]
}

// The parser drops the cells that a row has more than the header, as when a "|" stands in
// code: the header gets as many.
function withAllCells(table: Tokens.Table): Tokens.Table {
  const [head = '', rule = '', ...rows] = table.raw.trimEnd().split('\n')
  const width = rows.reduce((most, row) => Math.max(most, countCells(row)), 0)
  const missing = width - table.header.length
  if (missing <= 0) return table
  const widened = (line: string, cell: string) =>
    `${line.replace(LAST_BAR, '')}${` |${cell}`.repeat(missing)} |`
  const [whole] = parser.lexer([widened(head, ' '), widened(rule, '-'), ...rows].join('\n'))
  return whole?.type === 'table' ? (whole as Tokens.Table) : table
}

function countCells(row: string): number {
  const cells = row.trim().replace(/^\|/, '').replace(LAST_BARS, '')
  return (cells.match(BAR)?.length ?? 0) + 1
}
// None behind a backslash that is not itself behind one.
const BAR = /(?<!(?<!\\)(?:\\\\)*\\)\|/g
const LAST_BAR = /(?<!(?<!\\)(?:\\\\)*\\)\|\s*$/
const LAST_BARS = /(?<!(?<!\\)(?:\\\\)*\\)[|\s]+$/

// Adding up is faster than joining a list, which copies every part once more.
function written<Part>(
  parts: readonly Part[],
  write: (part: Part, index: number) => string,
): string {
  let html = ''
  for (let index = 0; index < parts.length; index++) html += write(parts[index] as Part, index)
  return html
}

export const LINKS_AS_TEXT = 'Ссылки на локальные файлы и служебные схемы перенесены текстом'
const FOREIGN_LETTERS = /(?:%[89a-f][\da-f])+/gi

const LINE_BREAK = /^<br *\/?>$/i
const HTML_IMAGE = /(<img\s[^>]*>)/i
const COMMENT = /<!--[\s\S]*?-->/g
// Of parts that fold.
const FRAME = /<\/?(?:details|summary)(?:\s[^>]*)?>/i
const PLACING_TAG = /<\/?(?:p|div|center|figure|figcaption)(?:\s[^>]*)?>/gi

const SMALL = /<(su[bp])>([\s\S]*?)<\/\1>/g

const HIGHLIGHT = 'highlight'
// "==so==", but neither "a == b" nor "a==b". Keys can end like "YWJj==".
const HIGHLIGHT_SIGN = /((?<![\p{L}\p{N}=])==(?=[^\s=]|$)|(?<=[^\s=]|^)==(?![\p{L}\p{N}=]))/u

function withHighlights(token: Token): Token | Token[] {
  if (token.type !== 'text' || token.tokens || !token.raw.includes('==')) return token
  return (token as Tokens.Text).text
    .split(HIGHLIGHT_SIGN)
    .filter(Boolean)
    .map(text => ({ ...token, type: text === '==' ? HIGHLIGHT : 'text', raw: text, text }))
}

// By their places: line breaks, and the tags of text that is underlined or highlighted. One without
// the other is text.
function elementsIn(tokens: readonly Token[]): ReadonlyMap<number, string> {
  const elements = new Map<number, string>()
  const open: { name: string; index: number }[] = []
  for (const [index, { raw, type }] of tokens.entries()) {
    if (type === HIGHLIGHT) {
      const before = tokens[index - 1]?.raw ?? ''
      const start = /\s$/.test(before) ? -1 : open.findIndex(({ name }) => name === raw)
      if (start >= 0) {
        const [sign] = open.splice(start)
        elements.set(sign?.index ?? index, '<mark>').set(index, '</mark>')
      } else if (!/[\p{L}\p{N}]$/u.test(before)) open.push({ name: raw, index })
    }
    if (type !== 'html') continue
    if (LINE_BREAK.test(raw)) elements.set(index, '<br>')
    const [, slash, name = ''] = /^<(\/?)(u|mark|sup|sub|kbd)>$/i.exec(raw.toLowerCase()) ?? []
    if (slash === '') open.push({ name, index })
    if (slash !== '/' || open.at(-1)?.name !== name) continue
    const [start, end] = name === 'kbd' ? ['', ''] : [`<${name}>`, `</${name}>`]
    elements.set(open.pop()?.index ?? index, start).set(index, end)
  }
  return elements
}

// An empty one is a task too; the parser wants some text.
function isTaskItem(item: Tokens.ListItem | undefined): boolean {
  return item !== undefined && (item.task || /^\[[ x]\]\s*$/i.test(item.text))
}

const TAG = /<[^>]*>/g
const plainOf = (html: string) => decodeHTMLStrict(html.replace(TAG, ''))
const FILE_CHIPS = /<div class="note-file-chip"[^>]*><\/div>/g

// An italic line right below a picture, as captions are written. Addresses become links by themselves.
const CAPTION =
  /(?<!<\/figcaption>)<\/figure>\s*(?:<br>|\n)\s*<em>((?:[^<]|<a href="(?:mailto:|http:\/\/)?([^"]*)">\2<\/a>)+)<\/em>(?=\s*(?:<br>|\n|$))/g

const INNER_BLOCK =
  /(<figure class="note-img-figure">.*?<\/figure>|<div class="note-(?:page|diagram)-embed".*?<\/div><\/div>|<div class="note-file-chip"[^>]*><\/div>)/s

const CHECKLIST_START = `<ul class="${CHECKLIST_CLASS}">`
// No other list ends so.
const CHECKLIST_END = '</span></li></ul>'

const COMPARISON = `<div class="${COMPARE_CLASS}">`

function paneOf({ lang, text }: Tokens.Code): CodeBlockAttrs {
  // The line break that ends the last line is not always left out.
  const source = showSigns(text.replace(/\n$/, ''))
  return { ...emptyPane(blockLanguage(lang ?? '')), source }
}

export function codeHtml(code: Tokens.Code): string {
  const { language, source } = paneOf(code)
  return (
    `<div class="${CODE_BLOCK_CLASS} note-code-${language}" data-lang="${language}"` +
    ` data-source="${escapeAttribute(source)}"><span class="${CODE_STORE_CLASS}">${escapeText(source)}</span></div>`
  )
}

function embedHtml(target: EmbedTarget): string {
  const [kind, id] = 'pageId' in target ? ['page', target.pageId] : ['diagram', target.diagramId]
  return (
    `<div class="note-${kind}-embed" contenteditable="false" data-${kind}-id="${escapeAttribute(id)}"` +
    ` ${DATA_ZELKORA_ITEM_ID}="${escapeAttribute(id)}"><div class="note-${kind}-embed-mount"></div></div>`
  )
}
