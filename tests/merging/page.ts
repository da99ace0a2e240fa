// A page whose parts have ids, so that what became of each can be told.

export type Kind =
  | 'paragraph'
  | 'heading'
  | 'bullets'
  | 'numbers'
  | 'checklist'
  | 'item'
  | 'table'
  | 'row'
  | 'layout'
  | 'column'
  | 'section'
  | 'callout'
  | 'quote'
  | 'picture'
  | 'code'
  | 'line'

/**
 * One shape serves all kinds, and the kind decides which optional fields count: a heading is
 * written from its text, a row from its cells. Text goes into the markup as it stands and is read
 * back undecoded, so it must not hold tags of its own.
 */
export interface Part {
  id: string
  kind: Kind
  text?: string
  isDone?: boolean
  // Of a table its columns, whose names are its first row, and of a row what stands in them. Of a
  // picture its file, its width and the words below it.
  columns?: string[]
  // The column that its rows are sorted by, and where a row stood before.
  sortedBy?: string
  before?: number
  /**
   * Keyed by the name of the column, so two columns of one name would share a cell. A picture uses
   * the keys file, width and words instead.
   */
  cells?: Record<string, string>
  parts?: Part[]
  // The line that it was the end of, until somebody split that.
  endOf?: string
  // The lines that stood behind it, until somebody joined them.
  joined?: string[]
}

/**
 * Changes to the columns, cells or parts of the copy leave the original alone, at any depth. The
 * array in joined is shared by both, so it has to be replaced, not changed in place.
 */
export function copyOf(parts: readonly Part[]): Part[] {
  return parts.map(part => ({
    ...part,
    ...(part.columns && { columns: [...part.columns] }),
    ...(part.cells && { cells: { ...part.cells } }),
    ...(part.parts && { parts: copyOf(part.parts) }),
  }))
}

// As the editor stores it.
export function htmlOf(parts: readonly Part[]): string {
  return parts.map(part => elementOf(part)).join('')
}

function elementOf(part: Part): string {
  const { kind, parts = [], text = '' } = part
  // Called only by the kinds that hold whole elements. Were it worked out at once, a table or a
  // list would throw, since htmlOf refuses the rows and items in it.
  const inside = () => htmlOf(parts)
  switch (kind) {
    case 'paragraph':
      return lineOf(text)
    case 'heading':
      return `<h2>${text}</h2>`
    case 'bullets':
      return `<ul>${parts.map(bulletOf).join('')}</ul>`
    case 'numbers':
      return `<ol>${parts.map(bulletOf).join('')}</ol>`
    case 'checklist':
      return `<ul class="note-checklist">${parts.map(boxOf).join('')}</ul>`
    case 'table':
      return tableOf(part)
    case 'layout':
      return `<div class="note-layout" data-layout="two-equal"><div class="note-layout-row">${inside()}</div></div>`
    case 'column':
      return `<div class="note-layout-col">${inside()}</div>`
    case 'section':
      return `<div class="note-section" data-collapsed="false"><div class="note-section-header"><span class="note-section-title">${text}</span></div><div class="note-section-body">${inside()}</div></div>`
    case 'callout':
      return `<div class="note-callout" data-kind="info"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body">${inside()}</div></div>`
    case 'quote':
      return `<blockquote>${inside()}</blockquote>`
    case 'picture':
      return pictureOf(part)
    case 'code':
      return codeOf(sourceOf(part))
    case 'item':
    case 'row':
    case 'line':
      throw new Error(`No ${kind} stands by itself`)
  }
}

/**
 * An empty line gets a break, which treeOf drops where no text comes before it, so it is read back
 * as empty text.
 */
function lineOf(text: string): string {
  return `<p>${text || '<br>'}</p>`
}

// Of a cell, in which several lines can stand.
function linesOf(text: string): string {
  return text.split('\n').map(lineOf).join('')
}

// Other lines of it come before its list.
function bulletOf({ parts = [], text = '' }: Part): string {
  // Items can't go through htmlOf, which throws on them, so they are taken out here. Whatever
  // their place among the other parts, they end up last, in a list of bullets.
  const items = parts.filter(({ kind }) => kind === 'item')
  const lines = parts.filter(({ kind }) => kind !== 'item')
  const below = items.length > 0 ? `<ul>${items.map(bulletOf).join('')}</ul>` : ''
  return `<li>${lineOf(text)}${htmlOf(lines)}${below}</li>`
}

function pictureOf({ cells: { file = '', width = '', words = '' } = {} }: Part): string {
  const caption = words && `<figcaption class="note-img-caption">${words}</figcaption>`
  const image = `<img src="zelkora-attachment://${file}" data-attachment-id="${file}" width="${width}">`
  return `<figure class="note-img-figure">${image}${caption}</figure>`
}

function boxOf({ isDone = false, parts = [], text = '' }: Part): string {
  // Only the text of the parts is kept, each after a break: "a" with a paragraph "b" is one span
  // of two lines, which readPage takes apart again.
  const lines = [text, ...parts.map(line => line.text ?? '')].join('<br>')
  const box = `<input type="checkbox" contenteditable="false"${isDone ? ' checked="checked"' : ''}>`
  return `<li data-done="${isDone}">${box}<span>${lines}</span></li>`
}

function tableOf({ columns = [], parts = [], sortedBy }: Part): string {
  const head = '<th class="note-table-header-cell note-table-header-cell--emphasis">'
  const names = columns.map(name => `${head}${lineOf(name)}</th>`).join('')
  const rows = parts.map(({ before, cells = {} }) => {
    const row = columns.map(name => `<td>${linesOf(cells[name] ?? '')}</td>`)
    return `<tr${before === undefined ? '' : ` data-row-idx="${before}"`}>${row.join('')}</tr>`
  })
  // Stored as a place counted from zero: sorted by "b" among "a" and "b" gives 1. A name that
  // isn't among the columns gives -1, which readPage doesn't take for a column.
  const order = sortedBy === undefined ? '' : ` data-sort-col="${columns.indexOf(sortedBy)}"`
  return `<table class="note-table" data-header-row="true"${order}><tbody><tr>${names}</tr>${rows.join('')}</tbody></table>`
}

function sourceOf({ parts = [] }: Part): string {
  return parts.map(({ text }) => text).join('\n')
}

function codeOf(source: string): string {
  // The source is written twice, and only in the attribute do its quotes have to be escaped, as
  // they would end it.
  const attribute = source.replaceAll('"', '&quot;')
  return `<div class="note-code-block note-code-js" data-lang="js" data-source="${attribute}"><span class="note-code-source-store">${source}</span></div>`
}

// Of a page that holds nothing but code.
export function textOf([code]: readonly Part[]): string {
  return code ? sourceOf(code) : ''
}

/**
 * The ids are the places of the lines, from "0" on, so they don't follow a line that moves. Empty
 * text gives one empty line.
 */
export function readText(text: string): Part[] {
  const parts = text
    .split('\n')
    .map((line, at): Part => ({ id: `${at}`, kind: 'line', text: line }))
  return [{ id: 'text', kind: 'code', parts }]
}

export function codeIn(page: readonly Part[]): string | undefined {
  const [code, ...others] = page.filter(({ kind }) => kind === 'code')
  // Undefined if there is no block of code at the top of the page, or more than one. Code without
  // text gives an empty string, so compare with undefined.
  return code && others.length === 0 ? sourceOf(code) : undefined
}

// Each part gets a number for its id. Null: nothing that `htmlOf` writes.
export function readPage(html: string): Part[] | null {
  const root = treeOf(html)
  // Counts in the order in which part is called, and what stands inside comes first: a quote
  // around one paragraph gets 2, the paragraph 1. So these ids say nothing about those of the page
  // that was written.
  let count = 0
  const part = (kind: Kind, more: Omit<Part, 'id' | 'kind'>): Part => ({
    id: String(++count),
    kind,
    ...more,
  })
  const inside = (element: Element | undefined) => (element?.inside ?? []).flatMap(read)
  const items = (list: Element): Part[] =>
    list.inside.map(item => {
      if (isOf(list, 'note-checklist')) {
        const isDone = item.open.includes('"true"')
        const [text = '', ...more] = wordsIn(item).split('\n')
        const parts = more.map(line => part('paragraph', { text: line }))
        return part('item', { text, isDone, ...(parts.length > 0 && { parts }) })
      }
      const [line, ...below] = item.inside
      const parts = below.flatMap(each => (each.name === 'ul' ? items(each) : read(each)))
      return part('item', { text: line ? wordsIn(line) : '', ...(parts.length > 0 && { parts }) })
    })
  const read = (element: Element): Part[] => {
    const { inside: within, name } = element
    if (name === 'p') return [part('paragraph', { text: wordsIn(element) })]
    if (name === 'h2') return [part('heading', { text: wordsIn(element) })]
    if (name === 'blockquote') return [part('quote', { parts: inside(element) })]
    if (name === 'ul') {
      return [
        part(isOf(element, 'note-checklist') ? 'checklist' : 'bullets', { parts: items(element) }),
      ]
    }
    if (name === 'ol') return [part('numbers', { parts: items(element) })]
    if (name === 'figure') {
      const [image, caption] = within
      const [, file = '', width = ''] = /-id="(.*?)" width="(.*?)"/.exec(image?.open ?? '') ?? []
      const words = caption ? wordsIn(caption) : ''
      return [part('picture', { cells: { file, width, words } })]
    }
    if (name === 'table') {
      const [head, ...rows] = within[0]?.inside ?? []
      const columns = (head?.inside ?? []).map(wordsIn)
      const parts = rows.map(row => {
        const linesIn = (cell: Element) => cell.inside.map(wordsIn).join('\n')
        const cells = row.inside.map((cell, at) => [columns[at] ?? '', linesIn(cell)])
        const [, before] = /-row-idx="(\d+)"/.exec(row.open) ?? []
        const number = before !== undefined && { before: Number(before) }
        return part('row', { cells: Object.fromEntries(cells), ...number })
      })
      // Without the attribute the place is NaN, which finds no column, and sortedBy is left out.
      const sortedBy = columns[Number(/-sort-col="(\d+)"/.exec(element.open)?.[1])]
      return [part('table', { columns, parts, ...(sortedBy !== undefined && { sortedBy }) })]
    }
    if (isOf(element, 'note-layout')) return [part('layout', { parts: inside(within[0]) })]
    if (isOf(element, 'note-layout-col')) return [part('column', { parts: inside(element) })]
    if (isOf(element, 'note-callout')) return [part('callout', { parts: inside(within[1]) })]
    if (isOf(element, 'note-section')) {
      const text = within[0] ? wordsIn(within[0]) : ''
      return [part('section', { text, parts: inside(within[1]) })]
    }
    if (isOf(element, 'note-code-block')) {
      const lines = wordsIn(element).split('\n')
      return [part('code', { parts: lines.map(text => part('line', { text })) })]
    }
    // An unknown element is dropped here, and so the comparison at the end fails.
    return []
  }
  const parts = root.inside.flatMap(read)
  // Reading is lenient, so this is the real check: what was understood has to give the same text
  // again, to the letter. A stray span, another order of attributes, or different cells under one
  // column name all end in null.
  return htmlOf(parts) === html ? parts : null
}

/**
 * The opening tag is kept whole, and attributes are searched for in it as text. Where text and
 * elements are mixed their order is lost, since all text directly inside is gathered in one
 * string.
 */
interface Element {
  name: string
  open: string
  text: string
  inside: Element[]
}

function treeOf(html: string): Element {
  const root: Element = { name: '', open: '', text: '', inside: [] }
  const around = [root]
  // A tag ends at the first ">", so none may stand in an attribute. A closing tag closes whatever
  // is open, without a look at its name.
  for (const [open, close, name = '', text] of html.matchAll(/<(\/?)(\w+)[^>]*>|([^<]+)/g)) {
    const element = around.at(-1) ?? root
    if (text) element.text += text
    else if (close) around.pop()
    else if (name === 'br') element.text += element.text && '\n'
    else {
      const next: Element = { name, open, text: '', inside: [] }
      element.inside.push(next)
      // These two have no closing tag. Kept open, they would swallow what follows, and the next
      // closing tag would end them instead of what is around them.
      if (name !== 'input' && name !== 'img') around.push(next)
    }
  }
  return root
}

/**
 * The name has to come first in the attribute and end there or at a blank, so "note-layout"
 * doesn't match "note-layout-col".
 */
function isOf({ open }: Element, className: string): boolean {
  return open.includes(`class="${className}"`) || open.includes(`class="${className} `)
}

function wordsIn({ inside, text }: Element): string {
  return text + inside.map(wordsIn).join('')
}
