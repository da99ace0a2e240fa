// The blocks of an answer, in the few forms that it may have: what has none of them is text.
// A block is named by its own lines alone. So while an answer grows, those before its end stay
// equal, and what draws them can leave them as they are.
export interface AnswerBlock {
  kind: 'code' | 'table' | 'heading' | 'bullets' | 'numbers' | 'text'
  source: string
}

export function splitAnswer(text: string): AnswerBlock[] {
  const lines = text.split('\n')
  const blocks: AnswerBlock[] = []
  let at = 0
  while (at < lines.length) {
    if (isBlank(lines[at]!)) {
      at += 1
      continue
    }
    const kind = kindAt(lines, at)
    let end = at + (kind === 'table' ? 2 : 1)
    while (end < lines.length && continues(kind, lines, end)) end += 1
    blocks.push({ kind, source: lines.slice(at, end).join('\n') })
    // The line that closes a block of code is no part of anything.
    at = kind === 'code' ? end + 1 : end
  }
  return blocks
}

// In both, what a long row of blanks can match is settled at once.
export const HEADING = /^(#{1,6})\s+(\S.*)$/
export const LIST_ROW = /^\s*(?:[-*+]|(\d+\.))\s+(\S.*)$/

// "| a | b |" and "a | b" are the same row.
export function splitTableRow(line: string): string[] {
  const row = line.trim()
  const from = row.startsWith('|') ? 1 : 0
  const to = row.length > from && row.endsWith('|') ? -1 : undefined
  return row
    .slice(from, to)
    .split('|')
    .map(cell => cell.trim())
}

function kindAt(lines: readonly string[], at: number): AnswerBlock['kind'] {
  const line = lines[at]!
  if (isFence(line)) return 'code'
  if (line.includes('|') && isTableSeparator(lines[at + 1])) return 'table'
  if (HEADING.test(line)) return 'heading'
  const row = LIST_ROW.exec(line)
  if (row) return row[1] ? 'numbers' : 'bullets'
  return 'text'
}

function continues(kind: AnswerBlock['kind'], lines: readonly string[], at: number): boolean {
  const line = lines[at]!
  switch (kind) {
    case 'code':
      return !isFence(line)
    case 'table':
      return line.includes('|') && !isTableSeparator(line)
    case 'heading':
      return false
    case 'numbers':
    case 'bullets': {
      const row = LIST_ROW.exec(line)
      return row !== null && Boolean(row[1]) === (kind === 'numbers')
    }
    case 'text':
      return !isBlank(line) && kindAt(lines, at) === 'text'
  }
}

function isTableSeparator(line: string | undefined): boolean {
  return line !== undefined && /^[\s|:-]+$/.test(line) && splitTableRow(line).every(isDashes)
}

function isDashes(cell: string): boolean {
  return /^:?-+:?$/.test(cell)
}

function isFence(line: string): boolean {
  return line.startsWith('```')
}

function isBlank(line: string): boolean {
  return line.trim() === ''
}
