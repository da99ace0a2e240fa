import { randomBytes } from 'node:crypto'
import zlib from 'node:zlib'
import { CFB, utils, type WorkBook, write } from '@e965/xlsx'
import { afterAll, describe, expect, it } from 'vitest'
import { startTestBackend } from '../testing'

const app = startTestBackend()
afterAll(() => app.close())
const itemId = app.invoke('items:create', {
  type: 'note',
  title: 'Страница',
  project_id: app.projectId,
  body: '',
  prepend_note_date: false,
}).id

async function attach(name: string, bytes: Uint8Array): Promise<string> {
  return (await app.invoke('files:attach', { itemId, name, mime: '', bytes })).id
}

type Cells = (string | number | null)[][]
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
async function read(name: string, bytes: Uint8Array, mode?: 'convert') {
  const fileId = await attach(name, bytes)
  return (await app.invoke('files:readSpreadsheet', { fileId, mode })).sheets
}

describe('spreadsheets', () => {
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

  it.each([
    ['цены.xlsx', 'xlsx', ['1\u00a0234,50', '05.03.2026', '5 марта 2026']],
    ['цены.XLS', 'biff8', ['1\u00a0234,50', '05.03.2026', '5 марта 2026']],
    ['цены.ods', 'ods', ['1234.5', '46086', '46086']],
  ] as const)('reads %s as its own program shows it', async (name, format, shown) => {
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

  it.each([
    ['UTF-8', Buffer.from('\ufeffТовар;Цена\r\n"Стол; дуб";12,50')],
    ['Windows-1251', Buffer.from([0xd2, 0xee, 0xe2, 0xe0, 0xf0, 0x3b, 0xd6, 0xe5, 0xed, 0xe0])],
  ])('reads text with separators in %s', async (_name, bytes) => {
    const [sheet] = await read('цены.csv', bytes)
    expect(sheet?.rows[0]).toEqual(['Товар', 'Цена'])
    if (sheet?.rows[1]) expect(sheet.rows[1]).toEqual(['Стол; дуб', '12,50'])
  })

  it('cuts what is large, and tells', async () => {
    const long = Array.from({ length: 450 }, (_, row) => [`${row}`])
    const wide = [Array.from({ length: 60 }, (_, column) => `${column}`)]
    const bytes = bytesOf(book({ long, long2: long, wide }))
    const shapes = (sheets: Awaited<ReturnType<typeof read>>) =>
      sheets.map(each => [each.rows.length, each.rows[0]?.length, each.totalRows, each.truncated])
    expect(shapes(await read('a.xlsx', bytes))).toEqual([
      [200, 1, 450, false],
      [200, 1, 450, false],
      [1, 50, 1, true],
    ])
    expect(shapes(await read('a.xlsx', bytes, 'convert'))).toEqual([
      [450, 1, 450, false],
      [50, 1, 450, true],
      [0, undefined, 1, true],
    ])
  })
})

it('shows of a workbook what a window can hold, however often its cells name one long text', async () => {
  const long = 'я'.repeat(30_000)
  const rows = Array.from({ length: 200 }, () => Array(50).fill(long))
  const bytes = write(book({ rows, more: rows }), {
    ...{ type: 'buffer', bookType: 'xlsx', compression: true, bookSST: true },
  })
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
  const picture = `<w:p><w:r><w:drawing><wp:inline><wp:docPr descr="План &quot;А&quot;"/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed="p"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>`
  const png = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
    'base64',
  )

  function docx(body: string): Buffer {
    const zip = CFB.utils.cfb_new()
    const add = (name: string, content: string | Buffer) =>
      CFB.utils.cfb_add(zip, name, Buffer.from(content))
    add('/[Content_Types].xml', types)
    add(
      '/_rels/.rels',
      relations(
        `<Relationship Id="r" Type="${office}/officeDocument" Target="word/document.xml"/>`,
      ),
    )
    add(
      '/word/_rels/document.xml.rels',
      relations(`<Relationship Id="p" Type="${office}/image" Target="media/p.png"/>`),
    )
    add('/word/media/p.png', png)
    add(
      '/word/document.xml',
      `<?xml version="1.0"?><w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${office}" xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture"><w:body>${body}</w:body></w:document>`,
    )
    return CFB.write(zip, { fileType: 'zip', type: 'buffer', compression: true }) as Buffer
  }

  it('become page text with stored pictures', async () => {
    const text = '<w:p><w:r><w:rPr><w:b/><w:u w:val="single"/></w:rPr><w:t>Смета</w:t></w:r></w:p>'
    const fileId = await attach('а.docx', docx(text + picture))
    const { html } = await app.invoke('files:convertDocx', { fileId })
    expect(html).toMatch('<u>')
    const [, hash = ''] =
      /<img src="zelkora-attachment:[^"]*" data-attachment-id="(\w+)"[^>]* alt="План &quot;А&quot;">/.exec(
        html,
      ) ?? []
    const stored = await app.backend.openAttachment(`${hash}.png`)
    stored?.content.destroy()
    expect(stored?.size).toBe(png.length)
  })

  it.each([
    ['show nothing', () => docx('<w:p/>'), 'Не удалось прочитать документ'],
    [
      'hold more than a page',
      () => docx(`<w:p><w:r><w:t>${'я'.repeat(9_000_000)}</w:t></w:r></w:p>`),
      'слишком большой',
    ],
  ])('stay files when they %s', async (_name, bytes, message) => {
    const fileId = await attach('а.docx', bytes())
    await expect(app.invoke('files:convertDocx', { fileId })).rejects.toThrow(message)
  })
})

// 300 MB of one letter, packed to a few hundred kilobytes.
function bomb(): Buffer {
  // Its own way takes half a minute on a busy machine.
  CFB.utils.use_zlib(zlib)
  const zip = CFB.utils.cfb_new()
  CFB.utils.cfb_add(zip, '/xl/workbook.xml', Buffer.alloc(300 * 1024 * 1024, 'a'))
  return CFB.write(zip, { fileType: 'zip', type: 'buffer', compression: true }) as Buffer
}

it.each([
  ['no spreadsheet at all', () => Buffer.from('PK\x03\x04 nothing more'), 'Не удалось прочитать'],
  ['noise', () => randomBytes(1000), 'Не удалось прочитать'],
  ['a bomb', bomb, 'слишком большой'],
])('refuses %s, and goes on', async (_name, bytes, message) => {
  await expect(read('а.xlsx', bytes())).rejects.toThrow(message)
})
