/*
 * Drives the reading of attached spreadsheets and text documents through one test backend, end to
 * end. Helpers build the bytes of a file in memory, attach it to a shared note and ask the backend
 * for its sheets, page HTML or plain text, and the tests compare that answer word for word.
 * Backend, note and language setting are shared by the whole run, so a test that changes the
 * language has to put it back. The last tests feed damaged, swollen or wrongly recorded files and
 * expect a refusal in Russian.
 */
import { randomBytes } from 'node:crypto'
import { appendFileSync } from 'node:fs'
import { join } from 'node:path'
import zlib from 'node:zlib'
import { CFB, utils, type WorkBook, write } from '@e965/xlsx'
import { afterAll, describe, expect, it } from 'vitest'
import { KEPT_BLANKS } from '../../shared/text/kept-blanks'
import { startTestBackend } from '../testing'

const app = startTestBackend()
afterAll(() => app.close())
/**
 * Created while the module loads, before the first test runs, because attach needs its id for the
 * files of all tests.
 */
const itemId = app.invoke('items:create', {
  type: 'note',
  title: 'Страница',
  project_id: app.projectId,
  body: '',
  prepend_note_date: false,
}).id

/**
 * The MIME type stays empty, so a test gives the backend nothing but a name and bytes to go by.
 */
async function attach(name: string, bytes: Uint8Array): Promise<string> {
  return (await app.invoke('files:attach', { itemId, name, mime: '', bytes })).id
}

type Cells = (string | number | null)[][]
/**
 * A null makes no cell at all, as aoa_to_sheet skips it, and an empty list of rows gives an empty
 * sheet. The inner book hides the function of the same name.
 */
function book(sheets: Record<string, Cells>): WorkBook {
  const book = utils.book_new()
  for (const [name, rows] of Object.entries(sheets)) {
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name)
  }
  return book
}
type Format = 'xlsx' | 'ods' | 'biff8'
const bytesOf = (workbook: WorkBook, bookType: Format = 'xlsx'): Buffer =>
  write(workbook, { type: 'buffer', bookType, compression: true })
/**
 * Without a mode the sheets come as the window shows them, with 'convert' as a page takes them.
 * The two differ in limits and in how numbers are written, so several tests read the same bytes
 * both ways.
 */
async function read(name: string, bytes: Uint8Array, mode?: 'convert') {
  const fileId = await attach(name, bytes)
  return (await app.invoke('files:readSpreadsheet', { fileId, mode })).sheets
}

describe('spreadsheets', () => {
  // The row of nulls and the empty sheet test the counting: a row without text at the end must not
  // raise totalRows, which stays 2. 46086 is the serial number of 5 March 2026.
  const prices = book({
    Цены: [
      ['Товар', 'Цена', 'С', 'По'],
      ['Стол', 1234.5, 46086, 46086],
      [null, null],
    ],
    Пусто: [],
  })
  const [sheet] = Object.values(prices.Sheets)
  if (sheet?.B2) sheet.B2.z = '#,##0.00'
  if (sheet?.C2) sheet.C2.z = 'm/d/yy'

  // The .ods case expects bare numbers with a point, because for that kind the reader goes by the
  // text kept in the cell and puts no Russian marks in. The name in capitals shows that .XLS is
  // taken like .xls.
  it.each([
    ['цены.xlsx', 'xlsx', ['1\u00a0234,50', '05.03.2026', '5 марта 2026']],
    ['цены.XLS', 'biff8', ['1\u00a0234,50', '05.03.2026', '5 марта 2026']],
    ['цены.ods', 'ods', ['1234.5', '46086', '46086']],
  ] as const)('reads %s as its own program shows it', async (name, format, shown) => {
    // The workbook is shared by the three cases, so D2 gets its format anew in each of them and
    // their order does not matter. The long format must give "5 марта", with the month in the form
    // it has behind a day, and not "март".
    if (sheet?.D2) sheet.D2.z = format === 'ods' ? 'General' : 'd mmmm yyyy'
    const sheets = await read(name, bytesOf(prices, format))
    expect(sheets).toEqual([
      {
        name: 'Цены',
        rows: [
          ['Товар', 'Цена', 'С', 'По'],
          ['Стол', ...shown],
        ],
        totalRows: 2,
        truncated: false,
      },
      { name: 'Пусто', rows: [], totalRows: 0, truncated: false },
    ])
  })

  it('leaves numbers and times whole', async () => {
    // Sixteen digits, but below 2 ** 53, so a double holds it exactly and the format 0 in G1 has
    // to show it digit for digit.
    const card = 4276550012345670
    const numbers = [770812345678, 1234567890.55, 0.1 + 0.2, 42067.625, 1499.985, 0.285, card]
    const cells = book({ Счета: [numbers] })
    // A1 to C1 have no format: 770812345678 would shrink to an exponent, and 0.1 + 0.2 is
    // 0.30000000000000004, which fifteen digits bring back to 0.3. In D1 the fraction .625 is
    // 15:00. E1 and F1 are halves that lie a little low in binary: 1499.985 must become 1 499,99
    // and 0.285 must become 29%, not 28%.
    const formats = { D1: 'm/d/yy h:mm', E1: '#,##0.00;(#,##0.00);"-"??;@', F1: '0%', G1: '0' }
    // Object.assign throws when its target is undefined, so a wrong cell name fails here and does
    // not leave a number without its format.
    for (const [place, z] of Object.entries(formats))
      Object.assign(cells.Sheets.Счета?.[place], { z })
    const [sheet] = await read('счета.xlsx', bytesOf(cells))
    expect(sheet?.rows).toEqual([
      [
        ...['770812345678', '1234567890,55', '0,3', '04.03.2015 15:00', '1\u00a0499,99', '29%'],
        String(card),
      ],
    ])
  })

  it('leaves small numbers whole that were typed', async () => {
    // D1 and E1 both show 0.00 under their format. 0.0012 has few digits, so it counts as typed
    // and is given whole. The last one is about -2.8e-17, a leftover of the subtraction with
    // digits to the end, and stays 0,00 without a minus. A third likewise keeps the nine digits
    // shown.
    const numbers = [0.00001234567, 3.456789e-12, 1 / 3, 0.0012, 0.3 - 0.1 - 0.2]
    const cells = book({ Опыт: [numbers] })
    for (const place of ['D1', 'E1']) Object.assign(cells.Sheets.Опыт?.[place], { z: '0.00' })
    const [sheet] = await read('опыт.xlsx', bytesOf(cells))
    const shown = ['0,00001234567', '3,456789E-12', '0,333333333', '0,0012', '0,00']
    expect(sheet?.rows).toEqual([shown])
  })

  it('shows percentages of German and French offices, and what is owed where it is only red', async () => {
    // The library takes no percent sign behind a blank, so formatted tries again with the sign as
    // plain text and the value times 100: 0.19 becomes "19 %". The last two formats show a
    // negative number in red without a minus, and the reader has to add it: -0.285 gives "-29 %".
    const formats = ['0\\ %', '0.0\\\u00a0%', '0" "%;[Red]0" "%', '#,##0;[Red]#,##0']
    const cells = book({ a: [[0.19, 0.055, -0.285, -1250]] })
    for (const [at, z] of formats.entries())
      Object.assign(cells.Sheets.a?.[`${'ABCD'[at]}1`], { z })
    // The second turn puts the bytes of the old binary format under a name in .xlsx. That works
    // because the reader tells the kind by the first bytes and not by the name.
    for (const format of ['xlsx', 'biff8'] as const) {
      const [sheet] = await read('а.xlsx', bytesOf(cells, format))
      expect(sheet?.rows).toEqual([['19 %', '5,5\u00a0%', '-29 %', '-1\u00a0250']])
    }
  })

  it.each([
    [
      'ru',
      ['12\u00a0345', '-5,50', '05.01.2026', '05.01.2026 12:00', '1,250'],
      ['12\u00a0345', '-5,50', '05.01.2026', '05.01.2026 12:00', '1,2500'],
      ['12\u00a0345', '85\u00a0000', '2026-01-05 03:30 PM', '15.06.1853'],
    ],
    [
      'en',
      ['12,345', '-5.50', '05/01/2026', 'Jan 5, 2026 12:00', '1.250'],
      ['12\u00a0345', '-5.50', '05/01/2026', 'Jan 5, 2026 12:00', '1.250'],
      ['12\u00a0345', '85\u00a0000', '2026-01-05 03:30 PM', '15.06.1853'],
    ],
  ] as const)(
    'writes numbers and days so that they mean the same in %s',
    async (uiLocale, excel, inPage, ods) => {
      // 46027 is 5 January 2026, and the half behind it is noon. 1.25 under 0.000 differs between
      // window and page in Russian: 1,250 could pass for a whole number there, so the page gets
      // 1,2500.
      const cells = book({ a: [[12345, -5.5, 46027, 46027.5, 1.25]] })
      const formats = ['#,##0', '0.00;(0.00)', 'dd/mm/yyyy', 'm/d/yy h:mm', '0.000']
      for (const [at, z] of formats.entries())
        Object.assign(cells.Sheets.a?.[`${'ABCDE'[at]}1`], { z })
      // As American and German offices write them.
      const foreign = CFB.read(bytesOf(book({ a: [[1]] }), 'ods'), { type: 'buffer' })
      const content = CFB.find(foreign, '/content.xml')?.content ?? []
      // The text of a cell alone would mislead: "85.000" has the value 85000 and "12,345" the
      // value 12345, so both get a blank between the thousands. The days come back in an order
      // that can't be misread or, like the one of 1853, as they were shown.
      const written =
        '<table:table-cell office:value-type="float" office:value="12345"><text:p>12,345</text:p></table:table-cell>' +
        '<table:table-cell office:value-type="float" office:value="85000"><text:p>85.000</text:p></table:table-cell>' +
        '<table:table-cell office:value-type="date" office:date-value="2026-01-05T15:30:00"><text:p>01/05/26 03:30 PM</text:p></table:table-cell>' +
        '<table:table-cell office:value-type="date" office:date-value="1853-06-15"><text:p>15.06.1853</text:p></table:table-cell>'
      const xml = Buffer.from(content).toString()
      // The pattern is greedy and its dot takes line breaks, so it covers all from the first cell
      // to the last and puts the four written ones in their place. cfb_add then overwrites the
      // entry that has the same path.
      const filled = xml.replace(/<table:table-cell.*<\/table:table-cell>/s, written)
      CFB.utils.cfb_add(foreign, '/content.xml', Buffer.from(filled))
      const zip: Buffer = CFB.write(foreign, { type: 'buffer', fileType: 'zip' })

      app.invoke('settings:save', { uiLocale })
      expect((await read('а.xlsx', bytesOf(cells)))[0]?.rows).toEqual([excel])
      expect((await read('а.xlsx', bytesOf(cells), 'convert'))[0]?.rows).toEqual([inPage])
      expect((await read('а.ods', zip))[0]?.rows).toEqual([ods])
      // The setting lives in the shared backend, and the tests below expect Russian marks and
      // names again.
      app.invoke('settings:save', { uiLocale: 'ru' })
    },
  )

  // The point of "d." before a month is dropped, which gives "5 января 2026". The library refuses
  // the letter in B1, so that day falls back to 2026-01-05. In C1 the Russian short name brings
  // its own point and the format another, and the two become one.
  it('reads days whose formats no program would write', async () => {
    const cells = book({ a: [[46027, 46027, 46027]] })
    Object.assign(cells.Sheets.a?.A1, { z: 'd. mmmm yyyy' })
    Object.assign(cells.Sheets.a?.B1, { z: 'yyyy г.' })
    Object.assign(cells.Sheets.a?.C1, { z: 'd. mmm. yyyy' })
    const [sheet] = await read('дни.xlsx', bytesOf(cells))
    expect(sheet?.rows).toEqual([['5 января 2026', '2026-01-05', '5 янв. 2026']])
  })

  it.each([
    ['UTF-8', Buffer.from('\ufeffТовар;Цена\r\n"Стол; дуб";12,50')],
    ['Windows-1251', Buffer.from([0xd2, 0xee, 0xe2, 0xe0, 0xf0, 0x3b, 0xd6, 0xe5, 0xed, 0xe0])],
  ])('reads text with separators in %s', async (_name, bytes) => {
    // The first sample starts with a byte order mark, which must not end up in the first cell. Its
    // quoted semicolon must not part a column, and 12,50 stays text as it was written.
    const [sheet] = await read('цены.csv', bytes)
    expect(sheet?.rows[0]).toEqual(['Товар', 'Цена'])
    // The second sample has a single line, so there is no row to compare.
    if (sheet?.rows[1]) expect(sheet.rows[1]).toEqual(['Стол; дуб', '12,50'])
  })

  // These bytes are no valid UTF-8, so the reader tries Windows-1251 first. That gives three
  // places no Russian text would have, "Bь", "0 Ђ" and "fй", against no run of three Russian
  // letters, and so the text is decoded as Windows-1252.
  it('read the letters of a bank in the west', async () => {
    const [sheet] = await read('kosten.csv', Buffer.from('Büro;12,50 \x80\nCafé;3', 'latin1'))
    expect(sheet?.rows).toEqual([
      ['Büro', '12,50 €'],
      ['Café', '3'],
    ])
  })

  // The sign that gives the most lines the same width wins. In the first text three lines have two
  // parts by semicolon, while the comma gives at most two lines alike. In the second, tab and
  // comma both reach two, and the tab wins because it is tried earlier. In the third the comma has
  // three lines, the semicolon two.
  it.each([
    ['Прибор: UV, 2 нм\nt;A\n0,5;0,1000\n1,5;0,1137', ['1,5', '0,1137']],
    ['t\tA, B, C\n0,5\t0,1000', ['0,5', '0,1000']],
    ['name,tags\nx,a;b\ny,c;d', ['y', 'c;d']],
  ])('finds what parts the columns of %j', async (text, last) => {
    const [sheet] = await read('опыт.csv', Buffer.from(text))
    expect(sheet?.rows.at(-1)).toEqual(last)
  })

  it('cuts what is large, and tells', async () => {
    const long = Array.from({ length: 450 }, (_, row) => [`${row}`])
    const wide = [Array.from({ length: 60 }, (_, column) => `${column}`)]
    const bytes = bytesOf(book({ long, long2: long, wide }))
    const shapes = (sheets: Awaited<ReturnType<typeof read>>) =>
      sheets.map(each => [each.rows.length, each.rows[0]?.length, each.totalRows, each.truncated])
    // The window takes 200 rows and 50 columns of a sheet. A sheet that is merely longer is not
    // called truncated, since totalRows tells of the rest, but one that loses columns is.
    expect(shapes(await read('a.xlsx', bytes))).toEqual([
      [200, 1, 450, false],
      [200, 1, 450, false],
      [1, 50, 1, true],
    ])
    // For a page the sheets share 500 rows: the first takes its 450, the second gets the 50 that
    // are left, and the third gets none. So the order of the sheets decides what is cut.
    expect(shapes(await read('a.xlsx', bytes, 'convert'))).toEqual([
      [450, 1, 450, false],
      [50, 1, 450, true],
      [0, undefined, 1, true],
    ])
  })
})

it('shows of a workbook what a window can hold, however often its cells name one long text', async () => {
  // One row holds 50 times 30,000 characters, 1.5 million. The limit lets one such row through and
  // stops at the second. It is counted over the whole workbook and stays overdrawn, so the second
  // sheet gets no row.
  const long = 'я'.repeat(30_000)
  const rows = Array.from({ length: 200 }, () => Array(50).fill(long))
  const bytes = write(book({ rows, more: rows }), {
    ...{ type: 'buffer', bookType: 'xlsx', compression: true, bookSST: true },
  })
  // Makes sure that the long text was stored once and shared by the cells. Written out for each of
  // them, the file would be large by itself and the test would show something else.
  expect(bytes.length).toBeLessThan(200_000)
  for (const mode of [undefined, 'convert'] as const) {
    const sheets = await read('а.xlsx', bytes, mode)
    expect(sheets.map(({ rows, truncated }) => [rows.length, truncated])).toEqual([
      [1, true],
      [0, true],
    ])
  }
})

describe('Word documents', () => {
  const types = `<?xml version="1.0"?><Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="xml" ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`
  const relations = (list: string) =>
    `<?xml version="1.0"?><Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list}</Relationships>`
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  // The id p leads to media/p.png through the relations that docx writes. The quotes in the
  // description have to come back escaped in the alt text.
  const picture = `<w:p><w:r><w:drawing><wp:inline><wp:docPr descr="План &quot;А&quot;"/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="p"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`
  const png = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
    'base64',
  )

  // Builds the smallest package the tests need. The key of a part gives both its file name and its
  // root element, so numbering becomes /word/numbering.xml with the root w:numbering. The body can
  // use the prefixes declared on the document element, but the other parts know w alone.
  function docx(body: string, parts: Record<string, string> = {}): Buffer {
    const zip = CFB.utils.cfb_new()
    const add = (name: string, content: string | Buffer) =>
      CFB.utils.cfb_add(zip, name, Buffer.from(content))
    for (const [name, xml] of Object.entries(parts)) {
      add(
        `/word/${name}.xml`,
        `<?xml version="1.0"?><w:${name} xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${xml}</w:${name}>`,
      )
    }
    add('/[Content_Types].xml', types)
    add(
      '/_rels/.rels',
      relations(
        `<Relationship Id="r" Type="${office}/officeDocument" Target="word/document.xml"/>`,
      ),
    )
    add(
      '/word/_rels/document.xml.rels',
      relations(
        `<Relationship Id="p" Type="${office}/image" Target="media/p.png"/><Relationship Id="m" Type="${office}/image" Target="media/m.emf"/>`,
      ),
    )
    add('/word/media/p.png', png)
    add('/word/media/m.emf', Buffer.from([1, 0, 0, 0, 108, 0, 0, 0]))
    add(
      '/word/document.xml',
      `<?xml version="1.0"?><w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:v="urn:schemas-microsoft-com:vml" xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math" xmlns:r="${office}" xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"><w:body>${body}</w:body></w:document>`,
    )
    return CFB.write(zip, { fileType: 'zip', type: 'buffer', compression: true }) as Buffer
  }

  it('become page text with stored pictures', async () => {
    const text = '<w:p><w:r><w:rPr><w:b/><w:u w:val="single"/></w:rPr><w:t>Смета</w:t></w:r></w:p>'
    const fileId = await attach('а.docx', docx(text + picture))
    const { html } = await app.invoke('files:convertDocx', { fileId })
    expect(html).toMatch('<u>')
    // Without a match the hash is empty, no stored file is found, and the comparison of sizes
    // below fails.
    const [, hash = ''] =
      /<img src="zelkora-attachment:[^"]*" data-attachment-id="(\w+)"[^>]* alt="План &quot;А&quot;">/.exec(
        html,
      ) ?? []
    const stored = await app.backend.openAttachment(`${hash}.png`)
    // The content is a stream that nobody reads here; it has to be ended by hand, or the file
    // would stay open.
    stored?.content.destroy()
    expect(stored?.size).toBe(png.length)
  })

  describe('with numbers', () => {
    const level = (at: number, format: string, text: string, more = '') =>
      `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`
    // The place in this list is the abstract id. A text of "%1.%2." names the numbers of two
    // levels, which an HTML list can't show, so such lines are expected as paragraphs with the
    // number written out. lvlRestart 0 keeps the count of its level running when the level above
    // moves on.
    const definitions = [
      [level(0, 'decimal', '%1.'), level(1, 'decimal', '%1.%2.'), level(2, 'bullet', '·')],
      [level(0, 'bullet', '·'), level(1, 'russianLower', '%2)'), level(2, 'bullet', '·')],
      [level(0, 'upperRoman', 'Статья %1.')],
      [level(0, 'lowerLetter', '%1)'), level(1, 'russianUpper', '%2.')],
      [level(0, 'decimal', '§ %1'), level(1, 'decimal', '(%2)', '<w:lvlRestart w:val="0"/>')],
    ]
    // The definitions get the list numbers 1, 2, 3, 5 and 6, which are the first figures in the
    // lines of the cases. 4 is left for the last entry, which shares the definition of list 1 but
    // starts its count over.
    const numbering =
      definitions
        .map(
          (levels, id) =>
            `<w:abstractNum w:abstractNumId="${id}">${levels.join('')}</w:abstractNum>`,
        )
        .join('') +
      definitions
        .map(
          (_, id) =>
            `<w:num w:numId="${[1, 2, 3, 5, 6][id]}"><w:abstractNumId w:val="${id}"/></w:num>`,
        )
        .join('') +
      // The same list, from its beginning.
      '<w:num w:numId="4"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>'
    // Headings of this style count in list 1 on its first level, together with lines written as
    // "1/1". That is why a point behind the second heading gets 2.1.
    const styles =
      '<w:style w:type="paragraph" w:styleId="1"><w:name w:val="heading 1"/><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style>'
    // "2/1 б" is a line on level 1 of list 2, "1 Глава" one of style 1, and "а" has neither. The end of
    // "а, del" is deleted, and "а, moveFrom" was moved away.
    const line = (text: string) => {
      // The words are matched lazily, so that ", del" at the end is taken as a mark and not as
      // text. An empty string matches as well and gives a paragraph without a run.
      const [, list, at, style, words, change] =
        /^(?:(\d)\/(\d) |(\d) )?(.*?)(?:, (del|moveFrom))?$/.exec(text) ?? []
      const numbers = list
        ? `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${list}"/></w:numPr>`
        : ''
      const look = style ? `<w:pStyle w:val="${style}"/>` : ''
      // The mark sits in the properties of the paragraph's end. A deleted end joins the line with
      // the next, so "б" and "в" become one line with the one number 1.1.
      const end = change ? `<w:rPr><w:${change} w:id="1"/></w:rPr>` : ''
      const run = words && `<w:r><w:t>${words}</w:t></w:r>`
      // A line that was moved away has both its end and its words marked. It must vanish and use
      // up no number.
      const content = change === 'moveFrom' ? `<w:moveFrom w:id="2">${run}</w:moveFrom>` : run
      return `<w:p><w:pPr>${look}${numbers}${end}</w:pPr>${content}</w:p>`
    }

    it.each([
      [
        'of a list that goes on behind a text',
        ['1/0 а', '1/0 б', 'текст', '1/0 в'],
        '<ol><li>а</li><li>б</li></ol><p>текст</p><ol start="3"><li>в</li></ol>',
      ],
      [
        'of lists that a blank line parts',
        ['1/0 а', '', '4/0 б', '2/0 в', '', '2/0 г'],
        '<ol><li>а</li></ol><ol><li>б</li></ol><ul><li>в</li></ul><ul><li>г</li></ul>',
      ],
      [
        'of headings',
        ['1 Глава', 'текст', '1 Вторая', '1/1 пункт', '1/1 ещё'],
        '<h1>1. Глава</h1><p>текст</p><h1>2. Вторая</h1><p>2.1. пункт</p><p>2.2. ещё</p>',
      ],
      [
        'of levels within each other, one of them left out',
        ['1/0 а', '1/1 б', '1/1 в', '1/0 г', '1/2 д', '2/1 е'],
        '<ol><li>а</li></ol><p>1.1. б</p><p>1.2. в</p><ol start="2"><li>г<ul><li>д</li></ul><ol data-letters="а"><li>е</li></ol></li></ol>',
      ],
      [
        'by letters',
        ['5/0 а', '5/0 б', '5/1 в', '5/1 г'],
        '<ol data-letters="a)"><li>а</li><li>б<ol data-letters="А"><li>в</li><li>г</li></ol></li></ol>',
      ],
      [
        'that say more than a list can',
        ['3/0 Срок', '3/0 Цена', '6/0 а', '6/1 б'],
        '<p>Статья I. Срок</p><p>Статья II. Цена</p><p>§ 1 а</p><p>(1) б</p>',
      ],
      [
        'that go on through all articles',
        ['6/0 а', '6/1 б', '6/0 в', '6/1 г'],
        '<p>§ 1 а</p><p>(1) б</p><p>§ 2 в</p><p>(2) г</p>',
      ],
      [
        'of empty lines',
        ['1/0 а', '1/0 ', '1/0 в', '', '1/1 '],
        '<ol><li>а</li><li></li><li>в</li></ol><p>3.1. </p>',
      ],
      [
        'of lines beside one that was moved away, and of joined ones',
        ['1 Глава', '1/1 а, moveFrom', '1/1 б, del', '1/1 в', '2/0 г', '2/0 д, del', '2/0 е'],
        '<h1>1. Глава</h1><p>1.1. бв</p><ul><li>г</li><li>де</li></ul>',
      ],
    ])('%s', async (_name, lines, html) => {
      const document = docx(lines.map(line).join(''), { numbering, styles })
      const fileId = await attach('а.docx', document)
      // toMatchObject compares the HTML alone and passes over the other fields of the answer.
      expect(await app.invoke('files:convertDocx', { fileId })).toMatchObject({ html })
    })

    it('of lines behind a deleted row', async () => {
      // The line in the deleted row must not count, so the one behind the table is still 1.1. The
      // first figure is 1 although no line of the upper level came before.
      const row = `<w:tr><w:trPr><w:del w:id="1"/></w:trPr><w:tc>${line('1/1 а, del')}</w:tc></w:tr>`
      const document = docx(`<w:tbl>${row}</w:tbl>${line('1/1 б')}`, { numbering })
      const fileId = await attach('а.docx', document)
      const html = '<table></table><p>1.1. б</p>'
      expect(await app.invoke('files:convertDocx', { fileId })).toMatchObject({ html })
    })

    it('of places that links lead to', async () => {
      const words = '<w:r><w:t>Итоги</w:t></w:r>'
      const link = `<w:p><w:hyperlink w:anchor="_Toc12">${words}</w:hyperlink></w:p>`
      // Two bookmarks stand at the same place, and the one that the link names is expected to stay
      // as an anchor.
      const place = (name: string) => `<w:bookmarkStart w:id="0" w:name="${name}"/>`
      const document = docx(`${link}<w:p>${place('_GoBack')}${place('_Toc12')}${words}</w:p>`)
      const fileId = await attach('а.docx', document)
      const html = '<p><a href="#_Toc12">Итоги</a></p><p><a id="_Toc12"></a>Итоги</p>'
      expect(await app.invoke('files:convertDocx', { fileId })).toMatchObject({ html })
    })

    it('of fields', async () => {
      const field = '<w:fldSimple w:instr=" SEQ Рисунок "><w:r><w:t>7</w:t></w:r></w:fldSimple>'
      const text = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`
      const document = docx(`<w:p>${text('Рисунок ')}${field}${text(' — План')}</w:p>`)
      const fileId = await attach('а.docx', document)
      const { html } = await app.invoke('files:convertDocx', { fileId })
      expect(html).toBe('<p>Рисунок 7 — План</p>')
      const found = async () => (await app.invoke('files:readText', { fileId })).text
      // Asks again until the text is there, since the first answer may come before the file has
      // been read.
      await expect.poll(found).toMatch('Рисунок 7 — План')
    })
  })

  const convert = async (body: string, parts?: Record<string, string>) => {
    const fileId = await attach('а.docx', docx(body, parts))
    return (await app.invoke('files:convertDocx', { fileId })).html
  }
  // xml:space keeps the blanks at the ends of a text, which tests below compare. The look goes in
  // front of the size, so that a run always has properties.
  const run = (text: string, look = '') =>
    `<w:r w:rsidR="00A1"><w:rPr>${look}<w:sz w:val="24"/></w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`

  it('keep words that have a reading aid', async () => {
    // The reading stands before the word in the XML, but behind it and in brackets on the page.
    const aid = `<w:rt>${run('かんじ')}</w:rt><w:rubyBase>${run('漢字')}</w:rubyBase>`
    const ruby = `<w:r><w:ruby><w:rubyPr><w:hps w:val="12"/></w:rubyPr>${aid}</w:ruby></w:r>`
    expect(await convert(`<w:p>${run('а ')}${ruby}${run(' б')}</w:p>`)).toBe(
      '<p>а 漢字(かんじ) б</p>',
    )
  })

  it.each([
    ['a tooltip', ['HYPERLINK "https://a.b/c" \\o "Подсказка"'], 'https://a.b/c'],
    ['a place and a tooltip', ['HYPERLINK \\l "_Раздел" \\o "Подсказка"'], '#_Раздел'],
    ['parts', [' HYPERLINK "', 'https://a.b', '" \\l "d" \\t "_blank" '], 'https://a.b#d'],
  ])('keep the address of a link with %s', async (_name, code, href) => {
    // A field is spread over runs: begin, its code, separate, the words shown, end. In the third
    // case the code itself comes in three pieces that make sense only when joined, and \l adds the
    // place behind a #. The full stop follows the end and must stay outside the link.
    const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
    const codes = code.map(text => `<w:r><w:instrText>${text}</w:instrText></w:r>`).join('')
    const field = `${mark('begin')}${codes}${mark('separate')}${run('там')}${mark('end')}`
    expect(await convert(`<w:p>${field}${run('.')}</w:p>`)).toBe(
      `<p><a href="${href}">там</a>.</p>`,
    )
  })

  it('keep what was chosen in a form', async () => {
    // The result counts from zero, so 1 is the second entry. Such a field has no words of its own,
    // and what was chosen can be found nowhere else.
    const list = '<w:result w:val="1"/><w:listEntry w:val="год"/><w:listEntry w:val="5 лет"/>'
    const form = `<w:ffData><w:ddList>${list}</w:ddList></w:ffData>`
    const field = `<w:r><w:fldChar w:fldCharType="begin">${form}</w:fldChar></w:r><w:r><w:instrText> FORMDROPDOWN </w:instrText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`
    expect(await convert(`<w:p>${run('Срок: ')}${field}${run('.')}</w:p>`)).toBe(
      '<p>Срок: 5 лет.</p>',
    )
  })

  it('keep bold, slanted, struck and raised letters that come from a style', async () => {
    const style = (id: string, name: string, look: string, base = '') =>
      `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/>${base && `<w:basedOn w:val="${base}"/>`}<w:rPr>${look}</w:rPr></w:style>`
    // The second style is based on the first and turns slanting off, so it keeps bold alone. Bold
    // of a heading or title adds no mark, as the tag of the heading stands for it.
    const styles =
      style('a', 'Пункт', '<w:b/><w:i/>') +
      style('b', 'Подпункт', '<w:i w:val="0"/>', 'a') +
      style('h', 'heading 1', '<w:b/>') +
      style('t', 'Title', '<w:b/>') +
      style('d', 'Удалено', '<w:dstrike/>') +
      style('u', 'Степень', '<w:vertAlign w:val="superscript"/>')
    // Holds the look from before a tracked change. It sits inside the present properties and names
    // a heading style or slanting, so reading it as present would give a wrong tag.
    const former = (kind: string, look: string) =>
      `<w:${kind}Change w:id="1" w:author="я"><w:${kind}>${look}</w:${kind}></w:${kind}Change>`
    const line = (id: string, ...runs: string[]) =>
      `<w:p><w:pPr><w:pStyle w:val="${id}"/>${former('pPr', '<w:pStyle w:val="h"/>')}</w:pPr>${runs.join('')}</w:p>`
    const lines = [
      line('t', run('Договор')),
      line('a', run('Сро'), run('к'), run(' 5 дней', '<w:b w:val="0"/>')),
      line('b', run('Цена', former('rPr', '<w:i/>'))),
      line('h', run('Глава')),
      `<w:p>${run('три', '<w:rStyle w:val="d"/>')}${run('пять м')}${run('2', '<w:rStyle w:val="u"/>')}</w:p>`,
    ]
    expect(await convert(lines.join(''), { styles })).toBe(
      '<h1>Договор</h1><p><strong><em>Срок</em></strong><em> 5 дней</em></p><p><strong>Цена</strong></p><h1>Глава</h1><p><s>три</s>пять м<sup>2</sup></p>',
    )
  })

  it('keep the colours of letters, tabs and blanks', async () => {
    // Black letters on white are the usual look and get no span. The tab set by alignment becomes
    // a plain one, the underlined tab eight blanks, and runs of blanks are wrapped because HTML
    // would fold them into one.
    const lines = [
      run('К оплате', '<w:b/><w:color w:val="C00000"/><w:highlight w:val="yellow"/>'),
      run(':', '<w:color w:val="000000"/><w:shd w:val="clear" w:color="auto" w:fill="FFFFFF"/>'),
      '<w:r><w:t>100</w:t><w:ptab w:relativeTo="margin" w:alignment="right" w:leader="none"/><w:t>200</w:t></w:r>',
      run('   ₽'),
      '<w:r><w:rPr><w:u w:val="single"/></w:rPr><w:tab/></w:r>',
    ]
    expect(await convert(`<w:p>${lines.join('')}</w:p>`)).toBe(
      '<p><span style="color: #c00000; background-color: #ffff00"><strong>К оплате</strong></span>:100' +
        `${KEPT_BLANKS}\t</span>200${KEPT_BLANKS}   </span>₽<u>${KEPT_BLANKS}        </span></u></p>`,
    )
  })

  it('tell what they lose', async () => {
    const object = (data: string) =>
      `<w:r><w:drawing><wp:inline><a:graphic><a:graphicData>${data}</a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
    const chart = object('<c:chart xmlns:c="urn:c" r:id="c"/>')
    const metafile = picture.replace('r:embed="p"', 'r:embed="m"')
    const comment = '<w:r><w:commentReference w:id="0"/></w:r>'
    const change = `<w:ins w:id="1" w:author="я">${run(' на май')}</w:ins>`
    const text = run('Смета') + change + chart + comment
    const edges = {
      header1: `<w:p>${run('Исх. № 214')}</w:p>`,
      footer1: `<w:p>${run('Стр. 1 из 3')}</w:p>`,
    }
    const document = docx(`${picture}${metafile}<w:p>${text}</w:p>`, edges)
    const fileId = await attach('а.docx', document)
    const { missing } = await app.invoke('files:convertDocx', { fileId })
    // The readable picture is not counted, only the metafile is. Header and footer together make
    // one.
    expect(missing).toEqual({ pictures: 1, charts: 1, comments: 1, changes: 1, headers: 1 })
  })

  it('are found by their notes, comments and headers, too', async () => {
    const note = (text: string) => `<w:footnote w:id="2"><w:p>${run(text)}</w:p></w:footnote>`
    const header = `<w:p>${run('Ромашка')}<w:r><w:tab/></w:r>${run('№ 214')}</w:p>`
    // Both headers say the same, and the text names it once. Footnotes come behind the body, then
    // comments, then headers.
    const parts = {
      ...{ header1: header, header2: header },
      ...{ footnotes: note('залог &amp; пени'), comments: note('Дорого?') },
    }
    const fileId = await attach('а.docx', docx(`<w:p>${run('Договор')}</w:p>`, parts))
    const text = async () => (await app.invoke('files:readText', { fileId })).text
    await expect.poll(text).toBe('Договор\nзалог & пени\nДорого?\nРомашка\t№ 214')
  })

  it('keep what stands in shapes', async () => {
    const box = `<v:textbox><w:txbxContent><w:p>${run('Склад')}</w:p></w:txbxContent></v:textbox>`
    const shape = `<w:r><w:pict><v:oval style="width:9pt">${box}</v:oval></w:pict></w:r>`
    // The words of such lettering stand in an attribute and not in a run, already escaped, and
    // must not be escaped twice.
    const art =
      '<w:r><w:pict><v:shape><v:textpath style="v-text-kern:t" string="С юбилеем &amp; ура!"/></v:shape></w:pict></w:r>'
    expect(await convert(`<w:p>${shape}${art}</w:p>`)).toBe(
      '<p>Склад</p><p>С юбилеем &amp; ура!</p>',
    )
  })

  it('keep their formulas', async () => {
    const r = (text: string) => `<m:r><w:rPr/><m:t>${text}</m:t></m:r>`
    const root = `<m:rad><m:radPr><m:degHide m:val="1"/></m:radPr><m:deg/><m:e>${r('a+1')}</m:e></m:rad>`
    const power = `<m:sSup><m:e>${r('x')}</m:e><m:sup>${r('2')}</m:sup></m:sSup>`
    const signs = (...all: [string, string][]) =>
      all.map(([name, sign]) => `<m:${name} m:val="${sign}"/>`).join('')
    const sum = `<m:nary><m:naryPr>${signs(['chr', '∑'])}</m:naryPr><m:sub>${r('i=1')}</m:sub><m:sup>${r('n')}</m:sup><m:e>${r('i')}</m:e></m:nary>`
    const size = `<m:d><m:dPr>${signs(['begChr', '|'], ['endChr', '|'])}</m:dPr><m:e><m:acc><m:accPr>${signs(['chr', '\u0304'])}</m:accPr><m:e>${r('x')}</m:e></m:acc></m:e></m:d>`
    // The formula becomes one line of text: brackets keep the root together above the stroke, the
    // powers 2 and n turn into raised signs, and the line over x is a combining sign behind its
    // letter.
    const formula = `<m:oMath>${r('f(x)=')}<m:f><m:num>${root}</m:num><m:den>${power}</m:den></m:f>${r('+')}${sum}${r('+')}${size}</m:oMath>`
    const document = docx(`<w:p><m:oMathPara>${formula}</m:oMathPara></w:p>`)
    const fileId = await attach('а.docx', document)
    const { html } = await app.invoke('files:convertDocx', { fileId })
    expect(html).toBe('<p>f(x)=(√(a+1))/x²+∑_(i=1)ⁿ i+|x\u0304|</p>')
  })

  it.each([
    ['show nothing', () => docx('<w:p/>'), 'Не удалось прочитать документ'],
    [
      'hold more than a page',
      () => docx(`<w:p><w:r><w:t>${'я'.repeat(9_000_000)}</w:t></w:r></w:p>`),
      'слишком большой',
    ],
  ])('stay files when they %s', async (_name, bytes, message) => {
    // The bytes come from a function, so the nine million letters are built when their test runs
    // and not while the cases are listed.
    const fileId = await attach('а.docx', bytes())
    await expect(app.invoke('files:convertDocx', { fileId })).rejects.toThrow(message)
  })
})

// 300 MB of one letter, packed to a few hundred kilobytes.
function bomb(): Buffer {
  // Its own way takes half a minute on a busy machine.
  CFB.utils.use_zlib(zlib)
  const zip = CFB.utils.cfb_new()
  // The entry has the path of a real workbook part and the package starts like any zip, so the
  // reader unpacks it piece by piece and stops once the limit is passed, before the spreadsheet
  // library sees it.
  CFB.utils.cfb_add(zip, '/xl/workbook.xml', Buffer.alloc(300 * 1024 * 1024, 'a'))
  return CFB.write(zip, { fileType: 'zip', type: 'buffer', compression: true }) as Buffer
}

// The first case starts like a zip but holds no archive. The noise has control characters near its
// start, so it is taken neither for a workbook nor for text. That the tests below still read files
// shows that the backend outlives a refusal.
it.each([
  ['no spreadsheet at all', () => Buffer.from('PK\x03\x04 nothing more'), 'Не удалось прочитать'],
  ['noise', () => randomBytes(1000), 'Не удалось прочитать'],
  ['a bomb', bomb, 'слишком большой'],
])('refuses %s, and goes on', async (_name, bytes, message) => {
  await expect(read('а.xlsx', bytes())).rejects.toThrow(message)
})

// The record of another device can say anything.
it.each([
  ['reads a small file that is said to be large', 1e12, 0, null],
  ['leaves a large one that is said to be small', 1, 60e6, 'слишком большой'],
])('%s', async (_name, size, moreBytes, refusal) => {
  const fileId = await attach('а.xlsx', bytesOf(book({ А: [['ключ']] })))
  // Changes the recorded size behind the back of the backend, while the stored bytes stay as they
  // are.
  app.store.run('UPDATE files SET size = ? WHERE id = ?', size, fileId)
  const file = (await app.invoke('files:list', { itemId })).find(({ id }) => id === fileId)
  // The stored file is named by its hash. The first case adds nothing, the second 60 million
  // bytes, so the real size and the recorded one contradict each other in both directions.
  appendFileSync(join(app.home.attachments, file?.hash ?? ''), Buffer.alloc(moreBytes))
  const reading = app.invoke('files:readSpreadsheet', { fileId })
  if (refusal) await expect(reading).rejects.toThrow(refusal)
  else expect((await reading).sheets[0]?.rows).toEqual([['ключ']])
})
