// @vitest-environment jsdom

import { Slice } from 'prosemirror-model'
import { describe, expect, it } from 'vitest'
import { cellTextOf } from '../../../../shared/cells/cell-text'
import { ColumnReader } from '../../../../shared/cells/column-values'
import { formatNumericText, textForSheets } from '../../../../shared/cells/grouped-number'
import type { XlsxCell } from '../../../../shared/channels/export'
import { columnTotal, parseTableAggs } from '../../../../shared/editor/column-totals'
import { NoteReader } from '../../../../shared/editor/read-html'
import { cellMatchesFilter, parseTableFilters } from '../../../../shared/editor/row-filters'
import { comparisonHtml, emptyPane } from '../../../../shared/editor/schema/html-block'
import { writeBlock } from '../../../../shared/editor/write-html'
import { asShown } from '../../../../shared/editor/written-totals'
import type { Locale } from '../../../../shared/settings/record'
import { plainTextOf } from '../../clipboard-text'
import { cellText } from './cells'
import { type ColumnBindings, shiftColumnBindings } from './column-bindings'
import {
  activeFilters,
  buildFilterNeedle,
  collectColumnValues,
  parseFilterNeedle,
  tableBodyRowHidden,
} from './filters'
import { reorderIndices } from './row-order'
import { sheetCell } from './sheet-cell'
import { nextSortDirection, sortedByText } from './sorting'
import { autoPickTableAggs, computeTableSummary } from './summary'
import { serializeTableFilters, withEntry } from './table-attrs'
import { tableToCsv, tableToMarkdown, tableToTsv, tableToXlsxSheet } from './table-text'

const reader = new NoteReader(document.implementation.createHTMLDocument(''))

/**
 * Cells are judged with their neighbours, so the reader gets a whole column. An empty list makes a
 * column that tells nothing. Russian is the default, and a test that needs English must ask for
 * it.
 */
function columnOf(texts: readonly string[], locale: Locale = 'ru') {
  return new ColumnReader(() => texts.map(text => cellTextOf(text)), locale)
}

function table(attrs: string, ...rows: string[]) {
  // One pipe at either end is dropped before the split. So "2.300|" is a single cell, while
  // "abc||||| " keeps all six, because its last space shields the pipe.
  const cells = (row: string) => row.replace(/^\||\|$/g, '').split('|')
  const lines = rows.map((row, at) => {
    // The first row is always a header, so the data of these tables begins at row 1.
    const tag = at === 0 ? 'th' : 'td'
    return `<tr>${cells(row)
      .map(cell => `<${tag}>${cell.trim()}</${tag}>`)
      .join('')}</tr>`
  })
  const node = reader.htmlToDoc(`<table ${attrs}>${lines.join('')}</table>`).firstChild
  if (!node) throw new Error('No table')
  return node
}

describe('filters', () => {
  // Without an operator a search overlooks which mark groups the digits: "85,000" finds "85 000
  // ₽", but "=85,000" does not. A bound covers its whole span: 12.05.1840 is not above 1840 yet
  // passes "<= 1840", and 15:00 on a day is not after that day unless the bound names an hour too.
  it.each<[needle: string, cell: string, isThrough: boolean, other?: string]>([
    ['', 'x', true],
    [' | ', 'x', true],
    ['!|', 'x', true],
    ['=', '', true],
    ['=', 'x', false],
    ['!=', '', false],
    ['!', 'a!', true],
    ['!', 'a', false],
    ['a|B', 'xbx', true],
    ['=a|b', 'A', true],
    ['=a|b', 'ab', false],
    ['!=a|b', '', true],
    ['!=a|b', 'b', false],
    ['!мол', 'Молоко', false],
    // Letter by letter, too.
    ['85,000', '85\u00a0000 ₽', true],
    ['85,', '85\u00a0000 ₽', true],
    ['5 0', '1,285,000.50', true],
    ['!85,0', '85 000', false],
    ['85,0', '85 00', false],
    ['85 0', '85,0', false],
    ['=85,000', '85 000', false],
    ['>5', '', false],
    ['>5', 'abc', false],
    ['>= 10', '12 ₽', true],
    ['>= 10', '10,0', true],
    ['<=-3,5', '-4', true],
    ['>abc', 'x>abcx', true],
    ['=10', '10.0', false],
    ['=чай', '[ ] чай', true],
    ['!=чай', '[x] чай', false],
    ['<0', '\u2212500 ₽', true],
    ['> 01.01.2027', '2 января 2027 г.', true],
    ['> 01.01.2027', '01.01.2027 15:00', false],
    ['> 01.01.2027 12:00', '01.01.2027 15:00', true],
    ['> 01.01.2027', '31.12.2026', false],
    // Years and months among days.
    ['> 01.01.1840', '1850', true],
    ['> 01.01.1840', '1790 г.', false],
    ['> 01.01.1840', '10.1848', true],
    ['> 01.01.1840', '500', false],
    ['> 1840', '12.05.1845', true],
    ['> 1840', '12.05.1840', false],
    ['<= 1840', '12.05.1840', true],
    ['< 1840', '12.05.1840', false],
    ['>= 1840', '10.1848', true],
    ['>= 1840', '1840', true],
    ['< 1840', '500', true],
    ['< 1840', '10.5', true],
    // Cell and bound mean what other cells tell.
    ['> 1000', '1.250', true, '2.400,50'],
    ['< 2,000', '1,250', true, '2,400.50'],
    ['< 2,000', '1999', true, '2,400.50'],
    ['< 2,000', '1999', true, '2 400.50'],
    ['< 2,000', '1999', false, '2 400,50'],
    ['< 2/15/2026', '2/1/2026', true, '12/31/2025'],
    ['> 2/1/2026', '1/15/2026', false, '12/31/2025'],
    ['> 2/1/2026', '1/3/2026', true, '31/12/2025'],
  ])('"%s" lets "%s" through: %s', (needle, cell, isThrough, other = '') => {
    // The fourth entry is a neighbour in the same column. With "2.400,50" beside it, "1.250" is
    // 1250 and passes "> 1000". Without one, the neighbour is an empty cell.
    expect(cellMatchesFilter(cellTextOf(cell), needle, columnOf([cell, other]))).toBe(isThrough)
  })

  // An operator needs a value to be one for the panel. A lone "=" is shown there as text to search
  // for, though as a filter it lets empty cells through.
  it.each([
    ['>=5', 'gte', ['5']],
    [' != a | b ', 'neq', ['a', 'b']],
    ['=', 'contains', ['=']],
    ['', 'contains', []],
    ['!', 'contains', ['!']],
  ] as const)('"%s" is taken apart for its panel', (needle, op, values) => {
    expect(parseFilterNeedle(needle)).toEqual({ op, values })
  })

  it('puts a filter together', () => {
    // A comparison takes only the first value, so the 7 is dropped. Lists are trimmed and lose
    // their blanks, and when nothing is left there is no filter at all, not a bare operator.
    expect(buildFilterNeedle('gt', ['5', '7'])).toBe('>5')
    expect(buildFilterNeedle('eq', [' a ', '', 'b'])).toBe('=a|b')
    expect(buildFilterNeedle('neq', [' '])).toBe('')
  })

  it('offers the values of a column, in order and once', () => {
    // The header "n" and the empty cell are not offered, the second 9 is dropped, and 9 comes
    // before 10 as a number would.
    const node = table('', 'n', '10', '9', 'a/b', '9', '')
    expect(collectColumnValues(node, 0)).toEqual(['9', '10', 'a/b'])
  })
})

it('reads stored lists leniently and writes none that says nothing', () => {
  for (const raw of ['[]', 'null', '{}', 'x', null]) expect(parseTableFilters(raw)).toEqual([])
  // A bad entry becomes neutral instead of being removed, since the place in the list says which
  // column it belongs to.
  expect(parseTableFilters('[1,null,"x"]')).toEqual(['1', '', 'x'])
  expect(parseTableAggs('["sum","other"]')).toEqual(['sum', 'none'])
  expect(serializeTableFilters(['', '  '])).toBeNull()
  // Setting column 1 of an empty list has to fill column 0 with the neutral entry first.
  expect(serializeTableFilters(withEntry([], 1, 'a', ''))).toBe('["","a"]')
})

it.each([
  ['9', '10'],
  ['3E5', '800000', '2E6', '1.5E7'],
  ['\u2212900', '-5', '0', '1,25', '1,5', '300', '4 000 ₽', '20 шт.'],
  ['31.12.2025', '01.02.2026', '1 февраля 2026 г. в 9:00', '15.01.2027', 'позже'],
  ['-5 °C', '0,125 °C', '0,5 °C', '20 °C', '1 000 °C', 'н/д'],
  // Days without their year, as one of them tells.
  ['', '05.01', '5.2', '10.02', '31.12', 'позже'],
  ['25.01', '10.02', '15.10', 'позже'],
  ['[ ] 20.01', '[x] 31.01', '[ ] 15.02', '05.03'],
  ['3.12', '10.02', '31.1'],
  ['10.10', '15.02', '25.01', '25.50'],
  ['1.01', '1.02', '2.01', '2.02'],
  // Years and months among days, but not among amounts.
  ['1790', '01.02.1812', '12.05.1845', '10.1848', '1850'],
  ['1790', '12.03.1790', '1794 г.', '05.01.1801', 'ок. 1780'],
  ['50', '1790', '12.03.1780'],
  ['', '7', 'item 9', 'item 10'],
  ['а', 'Б'],
  ['', '[ ]', '[ ] чай', '[x]'],
  // Thousands beside one that tells, else measures.
  ['999', '1,250', '2,400.50'],
  ['1,250', '1.5', '999'],
  // Months come first beside one that tells, unless another tells the opposite.
  ['12-31-2025', '1/15/2026, 3:30 PM', '2/1/2026', '03/04/26', '5/2/2026'],
  ['12/30/2025', '31/12/2025', '2/1/2026', '1/2/2026'],
])('sorts %s before %s', (...cells) => {
  // The cells go in backwards, so every list above must be in strictly rising order. Two cells
  // that compare equal would keep their reversed order and fail the upward check.
  const sorted = (direction: 'asc' | 'desc') =>
    sortedByText(cells.toReversed(), text => cellTextOf(text), direction, 'ru')
  expect(sorted('asc')).toEqual(cells)
  expect(sorted('desc')).toEqual(cells.toReversed())
})

it('sorts English amounts as such, though they could be days', () => {
  // Read as days, 2.05 would be the second of May and come before 1.10, the first of October. As
  // amounts, 1.10 comes first.
  const prices = ['1.05', '1.10', '2.05']
  expect(sortedByText(prices.toReversed(), text => cellTextOf(text), 'asc', 'en')).toEqual(prices)
})

it('a sort button goes up, down and back', () => {
  expect(nextSortDirection(2, 'asc', 2)).toBe('desc')
  expect(nextSortDirection(2, 'desc', 2)).toBeNull()
  expect(nextSortDirection(2, 'desc', 3)).toBe('asc')
})

describe('totals', () => {
  const aggs = `data-note-aggs='["sum","avg","min","count","filled","none"]'`
  const rows = ['а|б|в|г|д|е', '1 000|1|x|||', '2,5|2||y|y|', 'abc||||| ']
  // Row 0 is passed as shown too, but the header is not counted: "count" gives 3 for the rows
  // below it, empty cells included, and "filled" gives 1. A minimum without any number is a dash,
  // while a column without a total has null.
  const values = (attrs: string, locale: 'ru' | 'en') =>
    computeTableSummary(table(attrs, ...rows), [0, 1, 2, 3], locale).map(({ value }) => value)

  it('are of the numbers, and written as the language writes them', () => {
    expect(values(aggs, 'ru')).toEqual(['1\u00a0002,5', '1,5', '—', '3', '1', null])
    // The language changes how a total is written, but "2,5" is two and a half in both, as no
    // three digits follow its comma.
    expect(values(aggs, 'en').slice(0, 2)).toEqual(['1,002.5', '1.5'])
  })

  // Plain floating point would fail here. 0.3 - 0.1 - 0.2 leaves a tiny negative rest instead of
  // 0, and the average of 1,00 and 1,01 is 1.005, whose nearest binary number lies just below it
  // and would round down to 1,00.
  it.each([
    [['1.2E-5', '3.4E-5', '0.0000022'], '0,0000482', '0,000016067'],
    [['1,67E-27', '1,67E-27'], '3,34E-27', '1,67E-27'],
    [['0,125', '1000'], '1\u00a0000,125', '500,0625'],
    [['1,00', '1,01'], '2,01', '1,01'],
    [['0,01', '0', '0', '0'], '0,01', '0,0025'],
    [['0,3', '-0,1', '-0,2'], '0', '0'],
  ])('of %s are as exact as these', (cells, ...totals) => {
    // The same cells fill both columns, so that one table gives the sum and the average.
    const rows = cells.map(cell => `${cell}|${cell}`)
    const node = table(`data-note-aggs='["sum","avg"]'`, 'а|б', ...rows)
    const shown = node.children.map((_, row) => row)
    expect(computeTableSummary(node, shown, 'ru').map(({ value }) => value)).toEqual(totals)
  })

  it('know whole thousands by another cell, also by one that is hidden', () => {
    const node = table(
      `data-note-aggs='["sum","sum"]'`,
      'а|б',
      '1.250|1.255',
      '1.899,00|2,5',
      '2.300|',
    )
    // Row 2 is hidden, yet its "1.899,00" still tells that a point groups thousands: 1250 + 2300 =
    // 3550. In the second column "2,5" tells nothing of the kind, so 1.255 stays a fraction.
    const shown = [1, 3]
    expect(computeTableSummary(node, shown, 'ru').map(({ value }) => value)).toEqual([
      '3\u00a0550',
      '1,255',
    ])
    expect(tableToXlsxSheet(node).rows[1]).toEqual([{ value: 1250, format: '#,##0' }, 1.255])
  })

  it('are proposed for columns of numbers', () => {
    // At least half of the filled cells must be numbers. The first column has 2 of 3 and gets a
    // sum, the second 1 of 3 and gets none. The third is empty, and the last could pass for
    // numbers but holds days without a year.
    const node = table('', 'а|б|в|г', '1|1||25.01', '2|x||10.02', 'x|y||15.10')
    expect(autoPickTableAggs(node)).toEqual(['sum', 'none', 'none', 'none'])
  })

  it('do not join the numbers of two lines', () => {
    // Run together, the two paragraphs would read as 1020. The cell has to have no value instead.
    const html = '<table><tr><td><p>10</p><p>20</p></td></tr></table>'
    const cell = reader.htmlToDoc(html).firstChild?.firstChild?.firstChild
    expect(cell && columnOf([]).read(cellText(cell))).toBeNull()
  })

  it.each([
    [['1 000 €', '500', '-10 %', '2 EUR'], '1\u00a0502', ['-10 %']],
    [['10%', '5%'], '15', []],
    [
      ['12 €', '¥1200', '15 MAD', '30 EUR', '7'],
      '42\u00a0€, 1\u00a0200\u00a0¥, 15\u00a0MAD, 7',
      [],
    ],
  ])('of %s are of what can be added', (cells, value, leftOut) => {
    // A bare number joins the only currency there is: 1 000 € + 500 + 2 EUR = 1 502. With several
    // currencies each gets its own sum and the bare 7 stands alone. Percentages are added only
    // among themselves, so "-10 %" is left out beside amounts.
    const texts = cells.map(text => cellTextOf(text))
    expect(columnTotal('sum', texts, columnOf(cells))).toEqual({ value, leftOut })
  })

  it('tell what looks like an amount and is left out', () => {
    const node = table(
      `data-note-aggs='["sum"]'`,
      'а',
      '\u2212500',
      '1 000 ₽',
      '(20)',
      '5 шт.',
      '½',
      'ca.\u00a0200',
      'не больше 5 тыс. ₽',
      'нет',
      'см. счёт 12',
    )
    const shown = node.children.map((_, row) => row)
    // The total is -500 + 1000. Five cells look like amounts without being readable as one, from
    // "(20)" to "не больше 5 тыс. ₽". The last two cells are not reported, although one of them
    // ends in a number.
    expect(computeTableSummary(node, shown, 'ru')[0]).toMatchObject({
      value: '500',
      leftOut: { count: 5, text: '(20)' },
    })
  })
})

const cell = (value: number, format: string) => ({ value, format })
/**
 * Unless the box has text of its own, it leaves its cell unfilled, ticked or not.
 */
const box = (isTicked: boolean, text = '') =>
  `<ul class="note-checklist"><li data-done="${isTicked}">${text}</li></ul>`

// In the window, on paper and in other programs.
it.each([
  [
    'an amount that is struck out beside another',
    'sum',
    ['<s>950</s> 900', '<b><s>1 ₽</s></b><br>2', '<s>20</s>', '<s>Доставка</s> 400'],
    'Σ 922 (не учтено: 1)',
    [900, 2, 20, 'Доставка 400'],
  ],
  [
    'a box to tick',
    'filled',
    [box(true), box(false), box(false, '05.01.2027'), box(true, 'чай') + box(false)],
    '✓ 2',
    ['[x]', '[ ]', cell(46392, '"[ ] "dd\\.mm\\.yyyy'), '[x] чай\n[ ]'],
  ],
  [
    'an amount beside a box',
    'sum',
    [box(true, '<s>9</s> 5'), box(false, '500 ₽'), '', box(true, '2 шт.')],
    'Σ 505 (не учтено: 1)',
    [cell(5, '"[x] "0'), cell(500, '"[ ] "0" ₽"'), '', '[x] 2 шт.'],
  ],
])('%s counts alike everywhere', (_name, agg, cells, total, inSheets) => {
  const html = `<table data-table-summary="true" data-note-aggs='["${agg}"]'><tr><th>а</th></tr>${cells
    .map(cell => `<tr><td>${cell}</td></tr>`)
    .join('')}</table>`
  const node = reader.htmlToDoc(html).firstChild!
  // The rows are fixed, so each case above needs exactly four cells.
  const [summary] = computeTableSummary(node, [1, 2, 3, 4], 'ru')
  // The value is only part of the line, which also holds a sign and the note of what was left out.
  // Struck-out numbers give way to one beside them but count when alone: 900 + 2 + 20 = 922.
  expect(total).toContain(summary?.value)
  expect(asShown(writeBlock(node), 'ru')).toContain(`<td>${total}</td>`)
  // The header row is cut off, and with a single column the flattened rows are simply its cells.
  expect(tableToXlsxSheet(node).rows.slice(1).flat()).toEqual(inSheets)
})

describe('numbers in a column of numbers', () => {
  const nbsp = '\u00a0'
  // Null means that the text is left as typed. That holds for what is grouped already, for leading
  // zeros, a plus, an open "5." and sixteen digits. Where a number is rewritten its digits stay,
  // so "345.50" becomes "345,50" and not "345,5".
  it.each([
    ['12345', `12${nbsp}345`, '12,345'],
    ['345.50', '345,50', null],
    ['12345,5', `12${nbsp}345,5`, null],
    ['-0,5', null, null],
    ['0123', null, null],
    ['+5', null, null],
    ['1 234', null, null],
    ['5.', null, null],
    ['1234567890123456', null, null],
    ['0.123456789012345', '0,123456789012345', null],
    ['12', null, null],
    ['\u22121234', `\u22121${nbsp}234`, '\u22121,234'],
    ['$1234', null, null],
  ])('%s', (text, ru, en) => {
    expect(formatNumericText(cellTextOf(text), columnOf([text]))).toBe(ru)
    expect(formatNumericText(cellTextOf(text), columnOf([text], 'en'))).toBe(en)
  })
})

it('moves what belongs to columns with them', () => {
  const bindings: ColumnBindings = { filters: ['', 'x'], aggs: [], formats: [], sortCol: 1 }
  const { filters, sortCol } = shiftColumnBindings(bindings, { kind: 'insert', at: 0 })
  expect([filters, sortCol]).toEqual([['', '', 'x'], 2])
  // The sorted column itself goes, so the sort is gone too. The one filter left is empty, and the
  // list shrinks to nothing.
  const without = shiftColumnBindings(bindings, { kind: 'delete', from: 1, count: 1 })
  expect([without.filters, without.sortCol]).toEqual([[], null])
  // Here a column before the sorted one goes: filter and sort both move from 1 to 0.
  const first = shiftColumnBindings(bindings, { kind: 'delete', from: 0, count: 1 })
  expect([first.filters, first.sortCol]).toEqual([['x'], 0])
})

it('moves a row before another', () => {
  // The target is a place in the old order, before which the row is put. Row 1 already stands
  // before row 2, so nothing moves.
  expect(reorderIndices(5, 1, 2)).toEqual([0, 1, 2, 3, 4])
  expect(reorderIndices(5, 1, 4)).toEqual([0, 2, 3, 1, 4])
  expect(reorderIndices(5, 3, 0)).toEqual([3, 0, 1, 2, 4])
})

it('a row is hidden by any of its cells, the header row by none', () => {
  // The filter wants "b" in the second column. The header says "y" there and is shown all the
  // same, while "a|c" is hidden.
  const node = table(`data-table-filter="true" data-note-filters='["","=b"]'`, 'x|y', 'a|b', 'a|c')
  const filters = activeFilters(node) ?? []
  expect([0, 1, 2].map(row => tableBodyRowHidden(node, row, filters))).toEqual([false, false, true])
})

describe('a table that leaves the page', () => {
  const node = () => {
    // Merged cells run both ways, and only the body cells of the last column are aligned to the
    // right, which Markdown has to carry over to the whole column.
    const html =
      '<table><tr><th colspan="2"> Имя|Имя </th><th></th></tr>' +
      '<tr><td rowspan="2"><p>a</p><p>b</p></td><td>12,5</td><td><p style="text-align: right">007</p></td></tr>' +
      '<tr><td>"x", y</td><td><p style="text-align: right">-3</p></td></tr></table>'
    return reader.htmlToDoc(html).firstChild!
  }

  it('is Markdown, CSV and TSV with merged cells in their first place', () => {
    expect(tableToMarkdown(node())).toBe(
      '| Имя\\|Имя |  |  |\n| --- | --- | ---: |\n| a b | 12,5 | 007 |\n|  | "x", y | -3 |',
    )
    // CSV keeps the line break inside quotes and doubles the quotes of the text. TSV turns the
    // break into a space and leaves quotes alone. In both, places covered by a merged cell stay
    // empty, so later cells keep their column.
    expect(tableToCsv(node())).toBe('Имя|Имя,,\r\n"a\nb","12,5",007\r\n,"""x"", y",-3')
    expect(tableToTsv(node())).toBe('Имя|Имя\t\t\r\na b\t12,5\t007\r\n\t"x", y\t-3')
  })

  it('gives spreadsheets a minus that they read', () => {
    // Only the minus of an amount is exchanged for a hyphen. The one between two letters is text
    // and stays.
    const amounts = table('', 'а', '\u2212500 ₽', 'а \u2212 б')
    expect(tableToTsv(amounts)).toBe('а\r\n-500 ₽\r\nа \u2212 б')
  })

  it.each([
    ['85\u00a0000', '85,000'],
    ['\u2212$1 250.50', '-$1,250.50'],
    ['1,2500', '1.2500'],
    ['1.250,50', '1.250,50'],
    ['12 34', '12 34'],
  ])('gives English ones "%s" as "%s"', (text, given) => {
    // The marks change to English ones only where the reading is clear: four digits after a comma
    // make it a decimal mark, while "12 34" is no grouping and stays.
    expect(textForSheets(text, 'en')).toBe(given)
  })

  it('leaves days without a year as they are written', () => {
    // A spreadsheet day needs a year. These cells become neither a day nor the number 31.12.
    const sheet = tableToXlsxSheet(table('', 'День', '31.12', '05.01'))
    expect(sheet.rows).toEqual([['День'], ['31.12'], ['05.01']])
  })

  it('keeps the lines of a cell apart, and names its files', () => {
    const list = '<ul><li>хлеб</li><li>соль</li></ul>'
    const file = '<div class="note-file-chip" data-file-id="f" data-filename="акт.pdf"></div>'
    const html = `<table><tr><td>${list}</td><td>10<br>20</td><td>${file}</td></tr></table>`
    const cells = tableToXlsxSheet(reader.htmlToDoc(html).firstChild!).rows
    // "10" and "20" on two lines stay one text, not a number, and the file is represented by its
    // name.
    expect(cells).toEqual([['хлеб\nсоль', '10\n20', 'акт.pdf']])
  })

  it('keeps what is struck out, and is found by it', () => {
    const html = '<table><tr><td><s>9:00 Анна</s><br>10:00</td><td><s>950</s> 900</td></tr></table>'
    const node = reader.htmlToDoc(html).firstChild!
    expect(tableToTsv(node)).toBe('9:00 Анна 10:00\t950 900')
    expect(tableToXlsxSheet(node).rows).toEqual([['9:00 Анна\n10:00', 900]])
    const [plan, price] = node.firstChild!.children.map(cellText)
    expect(plan && cellMatchesFilter(plan, 'анна', columnOf([]))).toBe(true)
    // The search for a name sees struck-out text, but the comparison uses 900. With 950 the cell
    // would fail "< 901".
    expect(price && cellMatchesFilter(price, '< 901', columnOf([]))).toBe(true)
  })

  it('stands in copied text beside the code that is compared', () => {
    const pane = (source: string) => ({ ...emptyPane('json'), source })
    const panes = [pane('<0>'), pane('1')] as const
    const code = comparisonHtml({ panes, isDiffShown: false, diffIndex: null })
    const { content } = reader.htmlToDoc(`<p>а</p>${code}<table><tr><td>б</td></tr></table>`)
    // The angle brackets of the source have to survive the way through HTML and come back as plain
    // characters.
    expect(plainTextOf(new Slice(content, 0, 0))).toBe('а\n\n<0>\n\n1\n\nб')
  })

  // The same in both languages, unless there is a third column.
  const inSheets: [text: string, inRussian: XlsxCell, inEnglish?: XlsxCell][] = [
    ['999', 999],
    ['1\u00a0234,50', cell(1234.5, '#,##0.00')],
    ['\u2212500,5 ₽', cell(-500.5, '0.0" ₽"')],
    ['+$5', cell(5, '+"$"0;-"$"0;"$"0')],
    ['12,5%', cell(0.125, '0.0%')],
    ['12,345', 12.345, cell(12345, '#,##0')],
    ['007', '007'],
    ['40817810099910004312', '40817810099910004312'],
    ['2E6', '2E6'],
    ['3/2/2026', cell(46056, 'dd\\.mm\\.yyyy'), cell(46056, 'dd/mm/yyyy')],
    ['2/13/2026', cell(46066, 'dd\\.mm\\.yyyy'), cell(46066, 'mm/dd/yyyy')],
    ['Feb 3, 2026', cell(46056, 'dd\\.mm\\.yyyy'), cell(46056, 'd mmm yyyy')],
    ['2026-01-05 12:00', cell(46027.5, 'yyyy-mm-dd hh:mm')],
    ['2026/01/05', cell(46027, 'yyyy-mm-dd')],
    ['05.01.1812', '05.01.1812'],
    ['5 шт.', '5 шт.'],
  ]
  it.each(inSheets)('writes "%s" for spreadsheets', (text, inRussian, inEnglish = inRussian) => {
    // Text stays text where a number would lose something: the zeros of "007", or digits beyond
    // what a double holds exactly. Days before March 1900 stay text as well. "3/2/2026" is taken
    // as 3 February, but in "2/13/2026" 13 can only be the day, so the English format puts the
    // month first.
    expect(sheetCell(cellTextOf(text), columnOf([text]))).toEqual(inRussian)
    expect(sheetCell(cellTextOf(text), columnOf([text], 'en'))).toEqual(inEnglish)
  })

  it('is a sheet whose numbers are numbers', () => {
    // Merges count rows and columns from 0 and include their last cell: the header covers columns
    // 0 to 1, "a b" rows 1 to 2. "007" stays text beside the real number -3.
    expect(tableToXlsxSheet(node())).toEqual({
      rows: [
        ['Имя|Имя', '', ''],
        ['a\nb', 12.5, '007'],
        ['', '"x", y', -3],
      ],
      merges: [
        { s: { r: 0, c: 0 }, e: { r: 0, c: 1 } },
        { s: { r: 1, c: 0 }, e: { r: 2, c: 0 } },
      ],
    })
  })
})
