import { Mark, type Node } from 'prosemirror-model'
import { isKnownCodeLanguage } from '../../code/languages'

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
  resolvePageEmbed?(pageId: string): LinkTarget | null
}

export function docToMarkdown(
  doc: Node,
  resolvers: MarkdownExportResolvers = {},
): { markdown: string; warnings: string[] } {
  const writer = new MarkdownWriter(resolvers)
  const text = writer.blocks(doc).join('\n\n').trimEnd()
  return { markdown: text && `${text}\n`, warnings: [...writer.warnings] }
}

export function escapeMdText(text: string): string {
  return text.replace(/[\\`*_~[\]<]/g, '\\$&')
}

export function codeSpan(text: string): string {
  if (!text.includes('`')) return `\`${text}\``
  const fence = '`'.repeat(longestTicks(text) + 1)
  return `${fence} ${text} ${fence}`
}

export function fenceFor(source: string): string {
  return '`'.repeat(Math.max(2, longestTicks(source)) + 1)
}

function longestTicks(text: string): number {
  return (text.match(/`+/g) ?? []).reduce((longest, run) => Math.max(longest, run.length), 0)
}

export function encodeMdTarget(target: string): string {
  return target.replaceAll(' ', '%20').replaceAll('(', '%28').replaceAll(')', '%29')
}

const CALLOUT_ICONS: Readonly<Record<string, string>> = {
  info: 'ℹ',
  warning: '⚠',
  tip: '💡',
  quote: '❝',
}

class MarkdownWriter {
  readonly warnings = new Set<string>()
  private isInTable = false

  constructor(private readonly resolvers: MarkdownExportResolvers) {}

  blocks(parent: Node): string[] {
    const blocks: string[] = []
    parent.forEach(node => {
      const block = this.block(node)
      if (block.trim() !== '') blocks.push(block)
    })
    return blocks
  }

  private block(node: Node): string {
    const { attrs } = node
    switch (node.type.name) {
      case 'paragraph':
        return this.inline(node)
      case 'heading':
        // A heading is one line, and signs at its end are not taken for text.
        return `${'#'.repeat(attrs.level)} ${this.inline(node)
          .replace(/ *\n/g, ' ')
          .replace(/(^| )(?=#+$)/, '$1\\')}`
      case 'blockquote':
        return quote(this.blocks(node).join('\n\n'))
      case 'horizontal_rule':
        return '---'
      case 'bullet_list':
      case 'ordered_list':
        return this.list(node)
      case 'checklist':
        return this.checklist(node)
      case 'code_block':
        return codeBlock(attrs.language, attrs.source)
      case 'diagram_embed':
        return this.embed('схем', this.resolvers.resolveDiagramEmbed?.(attrs.diagramId), true)
      case 'page_embed':
        return this.embed('страниц', this.resolvers.resolvePageEmbed?.(attrs.pageId), false)
      case 'image_figure':
        return this.figure(node)
      case 'file_attachment_chip':
        return escapeMdText(attrs.filename)
      case 'callout': {
        const icon = CALLOUT_ICONS[attrs.kind] ?? CALLOUT_ICONS.info
        return quote(`**${icon}** ${this.blocks(node).join('\n\n')}`)
      }
      case 'section': {
        const title = attrs.title.trim()
        const heading = title ? [`**${escapeMdText(title)}**`] : []
        return [...heading, ...this.blocks(node)].join('\n\n')
      }
      case 'layout': {
        this.warnings.add('Колонки макета развёрнуты в столбик')
        const blocks: string[] = []
        node.forEach(row => {
          row.forEach(column => {
            blocks.push(...this.blocks(column))
          })
        })
        return blocks.join('\n\n')
      }
      case 'html_block':
        return attrs.html
      case 'zelkora_table':
        return this.table(node)
      default:
        return this.blocks(node).join('\n\n')
    }
  }

  private list(list: Node): string {
    const lines: string[] = []
    let number = list.attrs.order ?? 1
    list.forEach(item => {
      const marker = list.type.name === 'ordered_list' ? `${number}. ` : '- '
      const indent = ' '.repeat(marker.length)
      const [first = '', ...rest] = this.blocks(item).join('\n\n').split('\n')
      lines.push(marker + first, ...rest.map(line => line && indent + line))
      number += 1
    })
    return lines.join('\n')
  }

  private checklist(list: Node): string {
    const lines: string[] = []
    list.forEach(item => {
      lines.push(`- [${item.attrs.done ? 'x' : ' '}] ${this.inline(item).replace(/ *\n/g, ' ')}`)
    })
    return lines.join('\n')
  }

  private table(table: Node): string {
    const isNested = this.isInTable
    this.isInTable = true
    const rows: { cells: string[]; hasHeader: boolean }[] = []
    table.forEach(row => {
      const cells: string[] = []
      let hasHeader = false
      row.forEach(cell => {
        if (cell.attrs.rowNum) return
        if (cell.attrs.colspan > 1 || cell.attrs.rowspan > 1) {
          this.warnings.add('Объединённые ячейки таблиц развёрнуты в обычные')
        }
        hasHeader ||= cell.type.name === 'table_header'
        cells.push(tableCell(this.blocks(cell).join('<br>')))
      })
      rows.push({ cells, hasHeader })
    })
    this.isInTable = isNested
    const width = rows.reduce((most, row) => Math.max(most, row.cells.length), 0)
    const line = (cells: readonly string[]) =>
      `| ${Array.from({ length: width }, (_, column) => cells[column] ?? '').join(' | ')} |`
    const header = rows[0]?.hasHeader ? (rows.shift()?.cells ?? []) : []
    const rule = line(Array.from({ length: width }, () => '---'))
    return [line(header), rule, ...rows.map(row => line(row.cells))].join('\n')
  }

  private figure({ attrs }: Node): string {
    const caption = attrs.caption.trim()
    const target = this.resolvers.resolveAttachment?.(attrs.attachmentId, attrs.src)
    if (!target) {
      this.warnings.add('Часть вложений не выгружена (нет файла)')
      return escapeMdText(attrs.alt || caption || 'изображение')
    }
    const image = imageOf(attrs.alt, target)
    return caption ? `${image}\n*${escapeMdText(caption)}*` : image
  }

  private embed(what: string, target: LinkTarget | null | undefined, isImage: boolean): string {
    if (!target) {
      this.warnings.add(`Часть встроенных ${what} не выгружена`)
      return ''
    }
    return isImage
      ? imageOf(target.title, target.href)
      : `[${escapeMdText(target.title)}](${encodeMdTarget(target.href)})`
  }

  // Of the marks that begin at one place the longest stands outside, so that none has
  // to be closed and opened again.
  private inline(block: Node): string {
    const runs = spacedRuns(block)
    let text = ''
    // Blanks wait until it is known which marks end before them and which begin behind.
    let gap = ''
    const open: { mark: Mark; end: string }[] = []
    for (const [index, run] of runs.entries()) {
      const marks = run.marks.filter(mark => order.has(mark.type.name))
      const ended = open.findIndex(({ mark }) => !mark.isInSet(marks))
      while (ended >= 0 && open.length > ended) text += open.pop()?.end
      const [before, words, after] = edgesOf(this.run(run, runs[index + 1]), run)
      gap += before
      if (words === '') continue
      // A line break at either end would leave a blank line, which takes a list apart.
      text += text === '' ? gap.replace(/^[ \n]+/, '') : gap
      const begun = marks
        .filter(mark => !open.some(each => each.mark.eq(mark)))
        .map(mark => ({ mark, end: endOf(mark, runs, index) }))
        .sort((a, b) => b.end - a.end || byOrder(a.mark, b.mark))
      for (const { mark } of begun) {
        const [start, end] = this.delimiters(mark)
        text += start
        open.push({ mark, end })
      }
      text += words
      gap = after
    }
    while (open.length > 0) text += open.pop()?.end
    return text + gap.replace(/[ \n]+$/, '')
  }

  private run({ text, marks }: Run, next: Run | undefined): string {
    if (text === null) return '  \n'
    // No table can hold "\|" within code: the cell would end there.
    const isCode = isCodeRun(marks) && !(this.isInTable && text.includes('\\|'))
    if (isCode) return codeSpan(text)
    // "!" before a link would make a picture of it.
    const isBeforeLink = text.endsWith('!') && !linkOf(marks) && this.opensLink(next)
    return isBeforeLink ? `${escapeMdText(text.slice(0, -1))}\\!` : escapeMdText(text)
  }

  private opensLink(run: Run | undefined): boolean {
    const link = run && linkOf(run.marks)
    return link !== undefined && this.delimiters(link)[0] === '['
  }

  private delimiters(mark: Mark): [start: string, end: string] {
    switch (mark.type.name) {
      case 'bold':
        return ['**', '**']
      case 'italic':
        return ['*', '*']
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
    if (attrs.zelkoraItemId || href?.startsWith('zelkora://')) {
      const target = this.resolvers.resolveItemLink?.(attrs.zelkoraItemId ?? '', href)
      return target ? ['[', `](${encodeMdTarget(target)})`] : ['', '']
    }
    if (!href) return ['', '']
    const title = attrs.title ? ` "${attrs.title.replace(/["\\]/g, '\\$&')}"` : ''
    return ['[', `](${webTarget(href)}${title})`]
  }
}

// The nesting in Markdown: a link can hold everything else, and code nothing.
const order = new Map(
  ['link', 'bold', 'italic', 'strike', 'underline', 'highlight'].map((name, index) => [
    name,
    index,
  ]),
)
const byOrder = (a: Mark, b: Mark) => (order.get(a.type.name) ?? 0) - (order.get(b.type.name) ?? 0)

interface Run {
  // None: a line break.
  text: string | null
  marks: readonly Mark[]
}

// The blanks at both ends of a text apart from it. Those within code are its own.
function edgesOf(written: string, run: Run): [before: string, text: string, after: string] {
  if (run.text !== null && isCodeRun(run.marks)) return ['', written, '']
  const text = written.trim()
  const start = written.length - written.trimStart().length
  return [written.slice(0, start), text, text && written.slice(start + text.length)]
}

function linkOf(marks: readonly Mark[]): Mark | undefined {
  return marks.find(mark => mark.type.name === 'link')
}

function isCodeRun(marks: readonly Mark[]): boolean {
  return marks.some(mark => mark.type.name === 'code')
}

function endOf(mark: Mark, runs: readonly Run[], start: number): number {
  let end = start
  while (end < runs.length && mark.isInSet(runs[end]?.marks ?? [])) end += 1
  return end
}

// "**so **" is no bold text: blanks at the edge of a mark stand outside it. So do signs
// beside a letter: "**so:**then" is none either.
function spacedRuns(block: Node): Run[] {
  const runs: Run[] = []
  block.forEach(child => {
    const marks = child.marks.filter(({ type }) => order.has(type.name) || type.name === 'code')
    const isWhole = marks.length === 0 || isCodeRun(marks)
    if (child.text === undefined) runs.push({ text: null, marks })
    else if (isWhole) runs.push({ text: child.text, marks })
    else for (const text of partsOf(child.text)) runs.push({ text, marks })
  })
  for (const [index, run] of runs.entries()) {
    if (isCodeRun(run.marks) || /^[\p{P}\p{S}]/u.test(run.text ?? '')) {
      loosenFrom(run, runs[index - 1], /[\p{L}\p{N}]$/u)
    }
  }
  for (const [index, run] of [...runs.entries()].reverse()) {
    if (isCodeRun(run.marks) || /[\p{P}\p{S}]$/u.test(run.text ?? '')) {
      loosenFrom(run, runs[index + 1], /^[\p{L}\p{N}]/u)
    }
  }
  for (const [index, run] of runs.entries()) {
    if (run.text !== null && run.text.trim() !== '') continue
    const before = runs[index - 1]?.marks ?? []
    const after = runs[index + 1]?.marks ?? []
    run.marks = run.marks.filter(mark => mark.isInSet(before) && mark.isInSet(after))
  }
  return joined(runs)
}

// The blanks and signs at both ends are parts of their own.
function partsOf(text: string): string[] {
  const start = /^[\s\p{P}\p{S}]*/u.exec(text)?.[0].length ?? 0
  // Step by step from the end: a pattern would try again from each sign in between.
  let end = text.length
  while (end > start) {
    const previous = end - (/[\udc00-\udfff]/.test(text.charAt(end - 1)) ? 2 : 1)
    if (!/^[\s\p{P}\p{S}]$/u.test(text.slice(previous, end))) break
    end = previous
  }
  const split = (edge: string) => edge.match(/\s+|\S+/g) ?? []
  const middle = text.slice(start, end)
  return [...split(text.slice(0, start)), ...(middle ? [middle] : []), ...split(text.slice(end))]
}

// Code beside code would run into each other's signs.
function joined(runs: readonly Run[]): Run[] {
  const whole: Run[] = []
  for (const run of runs) {
    const last = whole.at(-1)
    if (last?.text && run.text && Mark.sameSet(last.marks, run.marks)) last.text += run.text
    else whole.push(run)
  }
  return whole
}

const WRITTEN_WITH_SIGNS: ReadonlySet<string> = new Set(['bold', 'italic', 'strike'])

function loosenFrom(run: Run, neighbour: Run | undefined, letter: RegExp): void {
  if (!neighbour?.text || isCodeRun(neighbour.marks) || !letter.test(neighbour.text)) return
  run.marks = run.marks.filter(
    mark => !WRITTEN_WITH_SIGNS.has(mark.type.name) || mark.isInSet(neighbour.marks),
  )
}

function codeBlock(language: string, source: string): string {
  const fence = fenceFor(source)
  const info = language !== 'plaintext' && isKnownCodeLanguage(language) ? language : ''
  return source ? `${fence}${info}\n${source}\n${fence}` : `${fence}${info}\n${fence}`
}

function tableCell(text: string): string {
  return text.replaceAll('|', '\\|').replace(/ *\r?\n/g, ' ')
}

function quote(text: string): string {
  return text
    .split('\n')
    .map(line => (line ? `> ${line}` : '>'))
    .join('\n')
}

function imageOf(alt: string, target: string): string {
  return `![${alt.replace(/[\\[\]]/g, '\\$&').replace(/\s+/g, ' ')}](${encodeMdTarget(target)})`
}

// An address stays as it is, unless Markdown would cut it off.
function webTarget(href: string): string {
  let depth = 0
  let isBalanced = true
  for (const letter of href) {
    if (letter === '(') depth += 1
    if (letter === ')') depth -= 1
    if (depth < 0) isBalanced = false
  }
  const target = href.replaceAll('\\', '\\\\').replace(/\s/g, blank => encodeURIComponent(blank))
  return isBalanced && depth === 0 ? target : encodeMdTarget(target)
}
