// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { readCellValue } from '../../cells/cell-value'
import { ForeignReader } from './foreign-reader'

// As Excel copies cells: what they mean is told by the style sheet alone.
const excel = (decimal: string, thousands: string, cells: string) =>
  `<html xmlns:x="urn:schemas-microsoft-com:office:excel"><head><meta name=ProgId content=Excel.Sheet><style>
<!--table
	{mso-displayed-decimal-separator:"\\${decimal}";
	mso-displayed-thousand-separator:"\\${thousands}";}
td
	{mso-number-format:General;
	text-align:general;}
.xl65
	{mso-style-parent:style0;
	mso-number-format:"_\\(* \\#\\,\\#\\#0\\.00_\\)\\;_\\(* \\\\\\(\\#\\,\\#\\#0\\.00\\\\\\)\\;_\\(\\@_\\)";}
.xl66
	{mso-number-format:"\\@";
	text-align:right;}
.xl67
	{mso-number-format:"\\#\\,\\#\\#0\\.00\\;\\[Red\\]\\#\\,\\#\\#0\\.00";}
.xl68
	{mso-number-format:"\\[Green\\]\\[>=50\\]0\\;\\[Red\\]0";}
-->
</style></head><body><table border=0 cellpadding=0 cellspacing=0><!--StartFragment--><tr height=20>${cells}</tr><!--EndFragment--></table></body></html>`

/**
 * Takes pairs of a cell's value and the text shown for it. The JSON stands in an attribute with
 * single quotes, so a value with an apostrophe would end it early; in the shown text, as in
 * "1'250", one does no harm.
 */
const google = (...cells: [value: string | number, shown: string][]) => {
  const written = cells.map(([value, shown]) => {
    // Only a number gets the key "3", the one that `settleSpreadsheetValues` looks for. A string
    // has none, so its value becomes NaN and the cell is left as shown.
    const told = typeof value === 'number' ? { 1: 3, 3: value } : { 1: 2, 2: value }
    return `<td data-sheets-value='${JSON.stringify(told)}'>${shown}</td>`
  })
  return `<google-sheets-html-origin><table data-sheets-root="1"><tr>${written.join('')}</tr></table>`
}

/**
 * The value is a string because it can have a decimal comma: "1,25" has to reach the reader that
 * way, to be turned into 1.25 there.
 */
const libre = (...cells: [value: string, shown: string][]) => {
  const written = cells.map(
    ([value, shown]) =>
      `<td align="right" sdval="${value}" sdnum="1031;0;"><font face="Arial">${shown}</font></td>`,
  )
  return `<table><tr>${written.join('')}</tr></table>`
}

const reader = new ForeignReader(document.implementation.createHTMLDocument(''))

// In the page, without the blanks that don't break.
function textsOf(html: string): string[] {
  const texts: string[] = []
  // The callback returns nothing, so the walk goes on into tables, rows and cells, and the texts
  // come in the order of the document.
  reader.htmlToDoc(html).descendants(({ isTextblock, textContent }) => {
    if (isTextblock) texts.push(textContent.replaceAll('\u00a0', ' '))
  })
  return texts
}

/**
 * The `align` attribute alone gets these cells picked, whatever their format.
 */
const aside = (...texts: string[]) => texts.map(text => `<td align=right>${text}</td>`).join('')
/**
 * These have no `align`, so the format of their class must pick them. Blanks and currency are text
 * nodes of their own: "$" and "(1,250.00)" are joined to one text before it is read, and its
 * brackets stay because they don't enclose the whole of it.
 */
const spread = (...texts: string[]) =>
  `<td class=xl65><span style='mso-spacerun:yes'> </span>${texts.join("<span style='mso-spacerun:yes'>&nbsp;&nbsp; </span>")} </td>`

/**
 * Red means a minus only with xl67. The format of xl65 names no red, and that of xl68 has a
 * condition, so "300,00" and "20" keep their sign.
 */
const red = (format: string, text: string) =>
  `<td class=${format} align=right><font color="#FF0000" style='mso-ignore:color'>${text}</font></td>`

// A final zero can be added on purpose: the German "1,250" becomes "1,2500", since three digits
// behind a comma could also be a thousand. With a value beside it no guess is needed: 999.6 shown
// as "1,000" is a thousand, 1.25 shown as "1.250" is not.
describe('means the same in every language of the window', () => {
  it.each([
    [
      'amounts of an English Excel',
      excel(
        '.',
        ',',
        aside('85,000', '950', '2,400.50', '$1,250', '(1,250)', '12,34,567', '1,250%'),
      ),
      ['85 000', '950', '2 400.50', '$1 250', '-1 250', '1 234 567', '1 250%'],
    ],
    [
      'amounts that fill their cells',
      excel('.', ',', spread('85,000') + spread('$', '(1,250.00)')),
      ['85 000', '$ (1 250.00)'],
    ],
    [
      'amounts and weights of a German Excel',
      excel(',', '.', aside('85.000', '1.250,5', '1,250', '0,750', '1,799 €', '1.250 €')),
      ['85 000', '1 250,5', '1,2500', '0,750', '1,7990 €', '1 250 €'],
    ],
    [
      'amounts of a Russian Excel',
      excel(',', ' ', aside('85&nbsp;000', '2&nbsp;400,50 ₽', '12,5%')),
      ['85 000', '2 400,50 ₽', '12,5%'],
    ],
    [
      'amounts that are owed where they are red, and others that the user made red',
      excel(
        ',',
        ' ',
        red('xl67', '1&nbsp;250,00') +
          red('xl67', '-5,50') +
          red('xl65', '300,00') +
          red('xl68', '20'),
      ),
      ['-1 250,00', '-5,50', '300,00', '20'],
    ],
    [
      'millions that are owed in a German sheet',
      excel(
        ',',
        '.',
        red('xl67', '1.467.062') + red('xl67', '1&nbsp;250,125') + red('xl67', '31.12.2025'),
      ),
      ['-1 467 062', '-1 250,125', '31.12.2025'],
    ],
    [
      'amounts of Google, rounded ones and some without their minus',
      google(
        [999.6, '1,000'],
        [1234567, '1,235'],
        [1.25, '1.250'],
        [-1250, '1,250'],
        [-1250, "1'250"],
        [0.125, '12.500%'],
      ),
      ['1 000', '1 235', '1.250', '-1 250', '-1 250', '12.500%'],
    ],
    [
      'a single amount',
      `<span data-sheets-root="1" data-sheets-value='{"1":3,"3":85000}'>85,000</span>`,
      ['85 000'],
    ],
    [
      'amounts of a German LibreOffice',
      libre(['85000', '85.000'], ['1,25', '1,250'], ['-1250,5', '-1.250,50 €']),
      ['85 000', '1,2500', '-1 250,50 €'],
    ],
    [
      'days',
      google(
        [46054, '2/1/2026'],
        [46054, '01/02/26'],
        [46054.625, 'Sun 2/1/2026 3:00 PM'],
        [46053.99999999999, '2/1/2026 0:00:00'],
        [46054, '01.02.2026'],
      ) + libre(['46054', '02/01/2026']),
      [
        '2026-02-01',
        '2026-02-01',
        'Sun 2026-02-01 3:00 PM',
        '2026-02-01 0:00:00',
        '01.02.2026',
        '2026-02-01',
      ],
    ],
  ])('%s', (_name, html, texts) => {
    expect(textsOf(html)).toEqual(texts)
    const values = texts.map(text => readCellValue(text, 'ru'))
    // Without this, texts that neither language can read would pass the next comparison as equal
    // nulls.
    expect(values).not.toContain(null)
    expect(texts.map(text => readCellValue(text, 'en'))).toEqual(values)
  })
})

it('leaves what is no number, or less than a day', () => {
  const texts = ['85,000 km', '101,102', '(see 1,250)']
  // xl66 is the format of texts, and the second cell has neither class nor `align`, so no selector
  // picks either of them. Even "101,102" stays, which would pass for an amount elsewhere.
  const cells = texts.map(text => `<td class=xl66>${text}</td><td>${text}</td>`).join('')
  expect(textsOf(excel('.', ',', cells))).toEqual(texts.flatMap(text => [text, text]))
  // The class does pick this cell, but two of its text nodes have figures, and `rewrite` then
  // gives up.
  const replaced = '<td class=xl65><s>1,250</s> 900</td>'
  expect(textsOf(excel('.', ',', replaced))).toEqual(['1,250 900'])
  // With other marks than the numbers of their sheet.
  const codes = ['12.500', '192.168.100.200', '26.20.11.110']
  expect(textsOf(excel(',', '\u00a0', aside(...codes)))).toEqual(codes)
  // Here the points are marks of the sheet, so only the grouping saves the code: groups of two
  // digits are allowed behind commas alone.
  expect(textsOf(excel(',', '.', aside('26.20.11.110')))).toEqual(['26.20.11.110'])
  const others = ['2/1/2026', '12:30', '1 1/4', '555-1234', '31.12.2025', 'Rooms 101,102']
  expect(textsOf(excel('.', ',', aside(...others)))).toEqual(others)
  // Each has a reason to stay: a string as value, a day that isn't the one shown or is not written
  // in full, a unit that shortens the number (1250000 is far more than 1250), or words behind the
  // figure that keep it from getting a minus.
  const shown: [value: string | number, shown: string][] = [
    ['1,250', '1,250'],
    ...['March 2026', 'Monday', '2/1', '2/3/2026'].map(day => [46054, day] as [number, string]),
    // Days before 1900 lie below zero.
    ...['15.06.1853', '15 июня 1853', '1853'].map(day => [-16999, day] as [number, string]),
    [1_250_000, '1.250M'],
    [-3, '3 days late'],
  ]
  expect(textsOf(google(...shown))).toEqual(shown.map(([, text]) => text))
})
