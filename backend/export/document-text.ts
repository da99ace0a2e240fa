import { decodeHtmlEntities } from '../../shared/items/links'
import { tokenizeHtml } from '../../shared/pages/rich-to-text'

const BLOCKS = /^(?:p|div|h[1-6]|ul|ol|table|blockquote|pre|figure|figcaption|hr)$/

// A stored document to be read in any program: blocks with a blank line between them, entries of
// lists with their signs, cells of tables with tabs.
export function documentText(html: string): string {
  let text = ''
  // The number of the next entry of each open list, null without numbers.
  const lists: (number | null)[] = []
  let openCells = 0
  let isFirstCell = false
  // An entry's own paragraph goes on in the line of its sign.
  let isAfterSign = false

  function breakLines(count: number): void {
    if (text === '' || isAfterSign) return
    if (openCells > 0) {
      if (!/[\t\n ]$/.test(text)) text += ' '
      return
    }
    const there = /\n*$/.exec(text.slice(-2))?.[0].length ?? 0
    text += '\n'.repeat(Math.max(0, count - there))
  }

  for (const { kind, value, tag } of tokenizeHtml(html)) {
    if (kind === 'text') {
      text += decodeHtmlEntities(value)
      isAfterSign &&= value.trim() === ''
    } else if (tag === 'br') {
      text += openCells > 0 ? ' ' : '\n'
    } else if (tag === 'tr') {
      if (openCells === 0) breakLines(1)
      isFirstCell = true
    } else if (tag === 'td' || tag === 'th') {
      if (kind === 'open') {
        if (!isFirstCell) text = `${text.trimEnd()}\t`
        isFirstCell = false
      }
      openCells += kind === 'open' ? 1 : -1
    } else if (tag === 'li') {
      isAfterSign = false
      breakLines(1)
      if (kind === 'open') {
        text += '  '.repeat(Math.max(0, lists.length - 1)) + signOf(value, lists)
        isAfterSign = true
      }
    } else if (BLOCKS.test(tag)) {
      const isList = tag === 'ul' || tag === 'ol'
      if (isList) isAfterSign = false
      breakLines(lists.length > 0 ? 1 : 2)
      if (isList && kind === 'open') lists.push(tag === 'ol' ? startOf(value) : null)
      if (isList && kind === 'close') lists.pop()
    }
  }
  return `${text.trimEnd()}\n`
}

function signOf(openTag: string, lists: (number | null)[]): string {
  const done = / data-done="(\w+)"/.exec(openTag)?.[1]
  if (done) return done === 'true' ? '[x] ' : '[ ] '
  const number = lists.at(-1) ?? null
  if (number === null) return '- '
  lists[lists.length - 1] = number + 1
  return `${number}. `
}

function startOf(openTag: string): number {
  return Number(/ start="(\d+)"/.exec(openTag)?.[1] ?? 1)
}
