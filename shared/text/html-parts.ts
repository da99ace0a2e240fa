import { endOfTag, hasEndTag } from './html-tags'

// The elements at the top of a piece of HTML, and the text between them. Null: one has no end.
export function partsOf(html: string): string[] | null {
  const parts: string[] = []
  for (let at = 0; at < html.length; ) {
    const open = html.indexOf('<', at)
    const textEnd = open < 0 ? html.length : open
    if (textEnd > at) parts.push(html.slice(at, textEnd))
    if (open < 0) break
    at = endOfElement(html, open)
    if (at < 0) return null
    parts.push(html.slice(open, at))
  }
  return parts
}

function endOfElement(html: string, open: number): number {
  let depth = 0
  for (let tag = open; tag >= 0; ) {
    const end = endOfTag(html, tag)
    if (end < 0) break
    if (html[tag + 1] === '/') depth -= 1
    else if (hasEndTag(html, tag)) depth += 1
    if (depth <= 0) return end
    tag = html.indexOf('<', end)
  }
  return -1
}

export interface Element {
  open: string
  content: string
  close: string
}

export function elementOf(part: string): Element | null {
  const start = part.startsWith('<') ? endOfTag(part, 0) : -1
  const end = part.lastIndexOf('</')
  if (start < 0 || end < start) return null
  return { open: part.slice(0, start), content: part.slice(start, end), close: part.slice(end) }
}

// Whether all rows of a table have as many cells, those counted that reach into them from above.
export function isEvenTable(rows: readonly string[]): boolean {
  const widths: number[] = rows.map(() => 0)
  rows.forEach((row, at) => {
    for (const cell of partsOf(elementOf(row)?.content ?? '') ?? []) {
      const end = Math.min(rows.length, at + spanOf(cell, 'rowspan'))
      for (let below = at; below < end; below++) widths[below]! += spanOf(cell, 'colspan')
    }
  })
  return widths.every(width => width === widths[0])
}

export function widthOfTable(table: string): number {
  const firstIn = (part: string) => partsOf(elementOf(part)?.content ?? '')?.[0] ?? ''
  const row = firstIn(firstIn(table))
  const cells = partsOf(elementOf(row)?.content ?? '') ?? []
  return cells.reduce((sum, cell) => sum + spanOf(cell, 'colspan'), 0)
}

export function spanOf(cell: string, name: 'colspan' | 'rowspan'): number {
  const tag = cell.slice(0, endOfTag(cell, 0))
  if (!tag.includes(name)) return 1
  return Number(new RegExp(` ${name}="(\\d+)"`).exec(tag)?.[1] ?? 1)
}
