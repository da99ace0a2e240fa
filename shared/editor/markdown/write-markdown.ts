import type { Mark, Node } from 'prosemirror-model'
import { blockLanguage, isKnownCodeLanguage } from '../../code/languages'
import type { MessageKey } from '../../messages'
import { headingNames } from '../anchors'
import { COMPARE_CLASS, comparedCode } from '../schema/html-block'
import type { ZelkoraNodeName } from '../schema/schema'
import { tablePlaces } from '../table-places'
import { CALLOUT_ICONS, CALLOUT_NAMES } from './callouts'
import { columnRule } from './column-rule'
import {
  codeSpan,
  encodeMdTarget,
  escapeMdText,
  fenceFor,
  inOneLine,
  isMailLink,
  linkTitle,
  plainLines,
  plainText,
  webTarget,
} from './escapes'
import { escapeDollars, HIDDEN_BAR, hideFormulas, plainFormulaLines, showSigns } from './formulas'
import type { Run } from './inline-runs'
import { byOrder, isCodeRun, linkOf, misreadRun, runsOf, withoutSigns } from './inline-runs'

// A page as Markdown. What Markdown can't hold is written as plain text, and the loss is
// reported.

export interface LinkTarget {
  href: string
  title: string
}

// Where links, pictures and embeds lead outside the program. A missing answer leaves the
// text alone.
export interface MarkdownExportResolvers {
  resolveItemLink?(itemId: string, href: string | null): string | null
  resolveAttachment?(attachmentId: string, src: string): string | null
  resolveDiagramEmbed?(diagramId: string): LinkTarget | null
  // Of a page that doesn't come along only the title.
  resolvePageEmbed?(pageId: string): LinkTarget | Pick<LinkTarget, 'title'> | null
  resolveFile?(fileId: string): string | null
  // Links within the page lead by the names of its blocks, which no other program knows, and each line
  // of a cell is a block of it.
  comesBack?: boolean
}

export function docToMarkdown(
  doc: Node,
  resolvers: MarkdownExportResolvers = {},
): { markdown: string; warnings: MessageKey[] } {
  const writer = new MarkdownWriter(doc, resolvers)
  const text = showSigns(writer.blocks(doc).join('\n\n').trimEnd())
  return { markdown: text && `${text}\n`, warnings: [...writer.warnings] }
}

class MarkdownWriter {
  readonly warnings = new Set<MessageKey>()
  private isInTable = false

  // Other programs know headings by their words, and no other blocks.
  private readonly places = new Map<string, string>()

  constructor(
    doc: Node,
    private readonly resolvers: MarkdownExportResolvers,
  ) {
    if (resolvers.comesBack) return
    const nameOf = headingNames()
    doc.descendants(node => {
      const name = node.type.name === 'heading' ? nameOf(node.textContent) : ''
      if (node.attrs.anchorId) this.places.set(node.attrs.anchorId, name)
      return !node.isTextblock
    })
  }

  blocks(parent: Node): string[] {
    const blocks: string[] = []
    const nodes = parent.children.filter(node => !isBlankLine(node))
    // A list would stand below a callout, and what comes back would have headings that the page has not.
    const isText = parent.type.name === 'callout' || this.resolvers.comesBack
    for (const [index, node] of nodes.entries()) {
      const isAlone =
        !isText && !looksLikeItem(nodes[index - 1]) && !looksLikeItem(nodes[index + 1])
      const block = this.block(node, isAlone, blocks.at(-1) ?? '')
      if (block.trim() !== '') blocks.push(block)
    }
    return blocks
  }

  private block(node: Node, isAlone: boolean, before: string): string {
    const { attrs } = node
    // Whatever the schema holds is named here: nothing is left out unseen.
    switch (node.type.name as ZelkoraNodeName) {
      case 'paragraph':
        return this.isInTable ? this.inline(node) : plainLines(this.inline(node), isAlone)
      case 'heading':
        if (this.isInTable) return this.inline(node)
        // A heading is one line, and signs at its end are not taken for text.
        return `${'#'.repeat(attrs.level)} ${inOneLine(this.inline(node)).replace(/(^| )(?=#+$)/, '$1\\')}`.trimEnd()
      case 'blockquote':
        return this.quote(this.blocks(node).join('\n\n'))
      case 'horizontal_rule':
        return '---'
      case 'bullet_list':
      case 'ordered_list':
        return this.list(node, before)
      case 'checklist':
        return this.checklist(node, before)
      case 'code_block':
        return this.isInTable ? codeInCell(attrs.source) : codeBlock(attrs.language, attrs.source)
      case 'diagram_embed': {
        const diagram = this.resolvers.resolveDiagramEmbed?.(attrs.diagramId)
        if (diagram) return imageOf(diagram.title, diagram.href)
        this.warnings.add('markdownExport.diagramsLeftOut')
        return ''
      }
      case 'page_embed': {
        const page = this.resolvers.resolvePageEmbed?.(attrs.pageId)
        if (page && 'href' in page)
          return `[${escapeMdText(page.title)}](${encodeMdTarget(page.href)})`
        this.warnings.add('markdownExport.pagesLeftOut')
        return page ? plainLines(oneLineOf(page.title), isAlone) : ''
      }
      case 'image_figure':
        return this.figure(node)
      case 'file_attachment_chip': {
        const name = oneLineOf(attrs.filename)
        const target = this.resolvers.resolveFile?.(attrs.fileId)
        return target ? `[${name}](${encodeMdTarget(target)})` : plainLines(name, isAlone)
      }
      case 'callout': {
        const text = this.blocks(node).join('\n\n')
        const icon = CALLOUT_ICONS[attrs.kind] ?? CALLOUT_ICONS.info
        if (this.isInTable) return `**${icon}** ${text}`.trimEnd()
        return this.quote(`[!${CALLOUT_NAMES[attrs.kind] ?? 'note'}]\n${text}`.trimEnd())
      }
      case 'section': {
        const title = oneLineOf(attrs.title)
        const heading = title ? [`**${title}**`] : []
        return [...heading, ...this.blocks(node)].join('\n\n')
      }
      case 'layout': {
        this.warnings.add('markdownExport.columnsInRow')
        const blocks: string[] = []
        node.forEach(row => {
          row.forEach(column => {
            blocks.push(...this.blocks(column))
          })
        })
        return blocks.join('\n\n')
      }
      case 'html_block':
        return this.comparison(attrs.html)
      case 'zelkora_table':
        return this.table(node)
      case 'doc':
      case 'text':
      case 'hard_break':
      case 'list_item':
      case 'checklist_item':
      case 'layout_row':
      case 'layout_column':
      case 'table_row':
      case 'table_cell':
      case 'table_header':
        return this.blocks(node).join('\n\n')
    }
  }

  // In a cell its signs would be text.
  private quote(text: string): string {
    const lines = text.split('\n').map(line => (line ? `> ${line}` : '>'))
    return this.isInTable ? text : lines.join('\n')
  }

  // Two blocks of code, which every program shows, within a mark that puts them side by side again.
  private comparison(html: string): string {
    const panes = comparedCode(html)
    if (this.isInTable) return panes.map(({ source }) => codeInCell(source)).join('<br>')
    const blocks = panes.map(({ language, source }) => codeBlock(language, source))
    return [`<div class="${COMPARE_CLASS}">`, ...blocks, '</div>'].join('\n\n')
  }

  private list(list: Node, before: string): string {
    const lines: string[] = []
    const isOrdered = list.type.name === 'ordered_list'
    const sign = isOrdered
      ? signAfter(before, /^\d+([.)])/, '.)')
      : signAfter(before, /^([-*])(?=\s|$)(?! \[[ x]\])/, '-*')
    let number = list.attrs.order ?? 1
    list.forEach(item => {
      // Longer numbers begin no item.
      const marker = isOrdered ? `${Math.min(number, 999_999_999)}${sign} ` : `${sign} `
      const indent = ' '.repeat(marker.length)
      const [first = '', ...rest] = this.blocks(item).join('\n\n').split('\n')
      const line = first ? marker + first : marker.trimEnd()
      lines.push(
        RULE.test(line) ? marker + otherRule(first) : line,
        ...rest.map(line => line && indent + line),
      )
      number += 1
    })
    return lines.join('\n')
  }

  private checklist(list: Node, before: string): string {
    const sign = signAfter(before, /^([-*]) \[[ x]\]/, '-*')
    const lines: string[] = []
    list.forEach(item => {
      const text = inOneLine(this.inline(item))
      lines.push(`${sign} [${item.attrs.done ? 'x' : ' '}] ${text}`)
    })
    return lines.join('\n')
  }

  // Where a merged cell covers others they are empty, so that each value stands below its heading.
  private table(table: Node): string {
    const isNested = this.isInTable
    this.isInTable = true
    const places = tablePlaces(table)
    const rows = places.map(row =>
      row.map(cell => (cell ? tableCell(this.blocks(cell).join('<br>')) : '')),
    )
    this.isInTable = isNested
    if (places.flat().includes(null)) this.warnings.add('markdownExport.cellsSplit')
    const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
    const columns = (places[0] ?? []).map((_, column) => places.flatMap(row => row[column] ?? []))
    const hasHeader = table.firstChild?.children.some(({ type }) => type.name === 'table_header')
    const header = (hasHeader && rows.shift()) || columns.map(() => '')
    return [header, columns.map(columnRule), ...rows].map(line).join('\n')
  }

  private figure({ attrs }: Node): string {
    const caption = oneLineOf(attrs.caption)
    const target = this.resolvers.resolveAttachment?.(attrs.attachmentId, attrs.src)
    if (!target) {
      this.warnings.add('markdownExport.filesMissing')
      return plainLines(oneLineOf(attrs.alt) || caption || 'изображение', false)
    }
    const image = imageOf(attrs.alt, target)
    return caption ? `${image}\n*${caption}*` : image
  }

  private inline(block: Node): string {
    return escapeDollars(plainFormulaLines(this.marked(block)))
  }

  // Marks that Markdown would not read as they are meant are left out, one after the other.
  private marked(block: Node): string {
    let runs = runsOf(
      block,
      (mark, text) => this.delimiters(mark)[0] !== '' && !isMailLink(mark.attrs.href, text),
      this.isInTable,
    )
    let text = this.inlineRuns(runs, '*')
    let misread = misreadRun(runs, text)
    if (misread < 0) return text
    const other = this.inlineRuns(runs, '_')
    if (misreadRun(runs, other) < 0) return other
    for (let tries = 1; misread >= 0; tries++) {
      runs = withoutSigns(runs, index => index === misread || tries === MAX_TRIES)
      text = this.inlineRuns(runs, '*')
      misread = misreadRun(runs, text)
    }
    return text
  }

  // Of the marks that begin at one place the longest stands outside, so that none has
  // to be closed and opened again.
  private inlineRuns(runs: readonly Run[], italic: '*' | '_'): string {
    let text = ''
    // Blanks wait until it is known which marks end before them and which begin behind.
    let gap = ''
    const open: { mark: Mark; end: string; until: number }[] = []
    for (const [index, run] of runs.entries()) {
      const marks = run.marks.filter(mark => mark.type.name !== 'code')
      const ended = open.findIndex(({ mark }) => !mark.isInSet(marks))
      while (ended >= 0 && open.length > ended) text += open.pop()?.end
      const [before, words, after] = this.run(run, runs[index + 1])
      gap += before
      if (words === '') continue
      // A line break at either end would leave a blank line, which takes a list apart.
      text += text === '' ? indent(gap.replace(/^\s*\n/, '')) : this.gap(gap)
      // None lasts longer than those around it.
      const limit = open.at(-1)?.until ?? runs.length
      const begun = marks
        .filter(mark => !open.some(each => each.mark.eq(mark)))
        .map(mark => ({ mark, until: Math.min(limit, endOf(mark, runs, index)) }))
        .sort((a, b) => b.until - a.until || byOrder(a.mark, b.mark))
      for (const { mark, until } of begun) {
        const [start, end] = this.delimiters(mark, italic)
        text += start
        open.push({ mark, end, until })
      }
      text += words
      gap = after
    }
    while (open.length > 0) text += open.pop()?.end
    // Other blanks than the usual one are text, also at the edges.
    return (text + this.gap(gap.replace(/[ \t]*(?:\n\s*)?$/, ''))).replace(
      /^[^\S \n]|[^\S \n]$/g,
      blank => `&#${blank.charCodeAt(0)};`,
    )
  }

  private gap(gap: string): string {
    const isInCell = this.isInTable && !this.resolvers.comesBack
    return isInCell ? gap.replace(/[ \t]*\n[ \t]*/g, '<br>') : writtenGap(gap)
  }

  // The text of a run, and the blanks on both sides of it.
  private run(run: Run, next: Run | undefined): [before: string, words: string, after: string] {
    if (run.text === null) return ['\n', '', '']
    const text = run.text.replace(/[\r\n\f]+/g, ' ')
    // No table can hold "\|" within code, and no link a backtick: they would end there.
    const isText =
      (this.isInTable && text.includes('\\|')) || (text.includes('`') && this.opensLink(run))
    const isCode = isCodeRun(run) && !isText
    const words = isCode ? text.replace(/^ | $/g, '') : text.trim()
    const start = words ? text.indexOf(words) : text.length
    const before = text.slice(0, start)
    const after = text.slice(start + words.length)
    if (isCode) return [before, words && codeSpan(words), after]
    const written = plainText(words, this.opensLink(run))
    // "!" before a link would make a picture of it.
    const isBeforeLink = words.endsWith('!') && !after && !linkOf(run) && this.opensLink(next)
    return [before, isBeforeLink ? `${written.slice(0, -1)}\\!` : written, after]
  }

  private opensLink(run: Run | undefined): boolean {
    const link = linkOf(run)
    return link !== undefined && this.delimiters(link)[0] === '['
  }

  private delimiters(mark: Mark, italic = '*'): [start: string, end: string] {
    switch (mark.type.name) {
      case 'bold':
        return ['**', '**']
      case 'italic':
        return [italic, italic]
      case 'strike':
        return ['~~', '~~']
      case 'underline':
        return mark.attrs.color ? ['', ''] : ['<u>', '</u>']
      case 'highlight':
        return ['<mark>', '</mark>']
      case 'link':
        return this.linkDelimiters(mark)
      default:
        return ['', '']
    }
  }

  private linkDelimiters({ attrs }: Mark): [start: string, end: string] {
    const href: string | null = attrs.href
    const isItemLink = attrs.zelkoraItemId || href?.startsWith('zelkora://')
    // The page can lead to itself by its own address, too.
    const anchor = isItemLink || href?.startsWith('#') ? href?.split('#')[1] : undefined
    const place = this.places.get(anchor ?? '')
    if (place) return ['[', `](#${place})`]
    if (isItemLink) {
      const target = this.resolvers.resolveItemLink?.(attrs.zelkoraItemId ?? '', href)
      return target ? ['[', `](${encodeMdTarget(target)})`] : ['', '']
    }
    if (!href || place === '') return ['', '']
    const title = attrs.title ? ` ${linkTitle(attrs.title)}` : ''
    const target = hideFormulas(webTarget(href), formula => !formula.includes('\\'))
    return ['[', `](${target}${title})`]
  }
}

// More than a text has that was written by hand.
const MAX_TRIES = 20

function endOf(mark: Mark, runs: readonly Run[], start: number): number {
  let end = start
  while (end < runs.length && mark.isInSet(runs[end]?.marks ?? [])) end += 1
  return end
}

// Two line breaks in a row would end the paragraph, so there is a sign between them.
function writtenGap(gap: string): string {
  return gap
    .replace(/[ \t]*\n([ \t]*)/g, (_, blanks) => `  \n${indent(blanks)}`)
    .replace(/\n {2}(?=\n)/g, '\n\\')
}

// Blanks before a line mean something else, or nothing.
function indent(blanks: string): string {
  return blanks === ' ' ? '' : blanks.replace(/[ \t]/g, blank => `&#${blank.charCodeAt(0)};`)
}

function isBlankLine(node: Node): boolean {
  return node.type.name === 'paragraph' && node.textContent.trim() === ''
}

const LIST_ITEM = /^\s*(?:[-+*]|\d{1,9}[.)])(?:\s|$)/

function looksLikeItem(node: Node | undefined): boolean {
  if (node?.type.name !== 'paragraph') return /list$/.test(node?.type.name ?? '')
  return LIST_ITEM.test(node.textContent)
}

// Two lists of a kind in a row would be read as one, so the second takes the other sign.
function signAfter(before: string, sign: RegExp, signs: string): string {
  let start = before.length
  do start = before.lastIndexOf('\n', start - 1)
  while (start > 0 && /[ \n]/.test(before.charAt(start + 1)))
  const found = sign.exec(before.slice(start + 1, start + 16))?.[1]
  return signs.charAt(found === signs.charAt(0) ? 1 : 0)
}

// "- ---" is one long rule, not one in a list.
const RULE = /^([-*])(?: *\1){2,} *$/

function otherRule(text: string): string {
  if (text === '---') return '***'
  return /^[-*] /.test(text) ? `${text.slice(0, -1)}+` : `\\${text}`
}

function codeBlock(language: string, source: string): string {
  const fence = fenceFor(source)
  // Without a text below, another word would come back as one.
  const isName =
    isKnownCodeLanguage(language) || (source !== '' && blockLanguage(language) === language)
  const info = language !== 'plaintext' && isName ? language : ''
  return source ? `${fence}${info}\n${source}\n${fence}` : `${fence}${info}\n${fence}`
}

// A cell is one line, in which a fence means nothing.
function codeInCell(source: string): string {
  const written = (line: string) => (line.includes('\\|') ? plainText(line, false) : codeSpan(line))
  const lines = source.trimEnd().split('\n')
  return lines.map(line => line.trim() && written(line)).join('<br>')
}

function oneLineOf(text: string): string {
  return plainText(text.replace(/\s+/g, ' ').trim(), false)
}

function tableCell(text: string): string {
  return inOneLine(text).replaceAll('|', '\\|').replaceAll(HIDDEN_BAR, '\\|')
}

function imageOf(alt: string, target: string): string {
  return `![${alt.replace(/[\\[\]]/g, '\\$&').replace(/\s+/g, ' ')}](${encodeMdTarget(target)})`
}
