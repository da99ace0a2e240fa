/*
 * Repeats a short page until it is long, lets two hands change it, and times the merge of the
 * three HTML texts. Pages and changes are ready before the clock starts, so only mergeTexts
 * counts. A list or a table grows inside, while other pages grow by whole copies.
 */
import { mergeTexts } from '../../shared/merging/merge-texts'
import { cpuTimeOf } from '../cpu-time'
import { Random } from '../sync/random'
import { type Change, changed, TOP } from './changes'
import { htmlOf, type Part } from './page'
import { type PageKind, Writer } from './writer'

// What it costs the processor, in milliseconds, to put two changes to a page of this length together.
export function costsOfLongPages(length = 1_000_000): [page: string, cost: number][] {
  const [list] = longPage('bullets', length)
  const [table] = longPage('table', length)
  const sort: Change = { kind: 'sort', id: table?.id ?? '', column: table?.columns?.[0] ?? '' }
  return [
    ['blocks of all kinds', costOf(longPage('all of it', length))],
    ['paragraphs', costOf(longPage('paragraphs', length))],
    ['paragraphs, a word replaced by one', costOf(longPage('paragraphs', length), TOP, 'replace')],
    ['one list', costOf(list ? [list] : [], list?.id)],
    ['one table', costOf(table ? [table] : [], table?.id)],
    ['one table, sorted by one', costOf(table ? [table] : [], table?.id, sort)],
  ]
}

// A short one again and again, each time in slightly other words. A list or a table is one.
function longPage(kind: PageKind, length: number): Part[] {
  const page = new Writer(new Random(1), 'o').page(kind)
  // Array.from drops the fraction: 150,000 characters by a page of 4,000 give 37 copies. The
  // numbers added to the texts make those somewhat longer.
  const times = length / htmlOf(page).length
  const again = (parts: readonly Part[]) =>
    Array.from({ length: times }, (_, number) =>
      parts.map(part => inOtherWords(part, number)),
    ).flat()
  const whole = page.find(part => part.kind === kind)
  return whole ? [{ ...whole, parts: again(whole.parts ?? []) }] : again(page)
}

function inOtherWords({ cells, parts, text, ...part }: Part, number: number): Part {
  // Copy 3 of "milk" says "milk 3", but an empty text stays empty. Cells keep their column names,
  // so they still fit the columns of the table.
  const other = (said: string) => (said === '' ? '' : `${said} ${number}`)
  const written = cells && Object.entries(cells).map(([name, said]) => [name, other(said)])
  return {
    ...part,
    id: `${part.id}.${number}`,
    ...(text !== undefined && { text: other(text) }),
    ...(written && { cells: Object.fromEntries(written) }),
    ...(parts && { parts: parts.map(each => inOtherWords(each, number)) }),
  }
}

// Both ends by one of them, and the middle by the other.
function costOf(page: readonly Part[], list = TOP, more?: Change | 'replace'): number {
  // For a list or a table the deletions fall among its own items or rows, as it is the page's only
  // part.
  const parts = (list === TOP ? page : page[0]?.parts) ?? []
  const ends = [parts[0], parts.at(-1)].flatMap(part => part?.id ?? [])
  const middle = parts[Math.floor(parts.length / 2)]?.id ?? ''
  const one = changed(
    page,
    ends.map(id => ({ kind: 'delete', id })),
  )
  const other = changed(page, [
    { kind: 'delete', id: middle },
    ...(more && more !== 'replace' ? [more] : []),
  ])
  const texts = [page, one, other].map(htmlOf) as [string, string, string]
  const [word = ''] = /\p{L}+/u.exec(page[0]?.text ?? '') ?? []
  // Only the second hand's text is changed, after its deletion. Each copy of the first part still
  // holds that word, so this hand's changes are spread over the whole page.
  if (more === 'replace') texts[2] = texts[2].replaceAll(word, 'Другое')
  return Math.round(cpuTimeOf(() => mergeTexts(...texts, 'html')))
}
