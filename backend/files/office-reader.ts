import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import zlib from 'node:zlib'
import type { CellObject, DenseWorkSheet, ParsingOptions, WorkSheet } from '@e965/xlsx'
import { fromBufferPromise } from 'yauzl'
import { alikeNumber, toldValue, withMinus } from '../../shared/editor/foreign/spreadsheet-values'
import { withWesternSigns } from '../texts/western-signs'
import type { DocumentJob, OfficeWork, ReadDocument, Sheet, SheetsJob, TextJob } from './office'
import { readableDocument } from './word-document'
import { withoutListMarks } from './word-numbers'

// Reads one attached file beside the main thread, which ends this one when it takes too long or too
// much.

const LARGE_BYTES = 2 * 1024 * 1024
const TOO_LARGE = 'Too large when unpacked'

const { bytes, job, maxUnpackedBytes }: OfficeWork = workerData
const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)

async function checkUnpacked(): Promise<void> {
  const zip = await fromBufferPromise(file)
  let size = 0
  for await (const entry of zip.eachEntry()) {
    for await (const part of await zip.openReadStreamPromise(entry)) {
      size += part.length
      if (size > maxUnpackedBytes) throw new Error(TOO_LARGE)
    }
  }
}

async function readSheets(options: Omit<SheetsJob, 'kind'>): Promise<Sheet[]> {
  const source = spreadsheetSource()
  if (!source) throw new Error('No spreadsheet')
  const [XLSX, codepages] = await Promise.all([
    import('@e965/xlsx'),
    import('@e965/xlsx/dist/cpexcel.full.mjs'),
  ])
  XLSX.set_cptable(codepages)
  XLSX.CFB.utils.use_zlib(zlib)
  // A large one would take many seconds as a whole.
  const sheetRows = file.length > LARGE_BYTES ? options.maxRows + 1 : 0
  const { type, data } = source
  // What came as text stays as it was written: a comma can stand for a point.
  const reading: ParsingOptions = {
    type,
    raw: type === 'string',
    dense: true,
    cellNF: true,
    cellHTML: false,
    sheetRows,
    ...(typeof data === 'string' && { FS: separatorIn(data) }),
  }
  const book = XLSX.read(data, reading)
  const date1904 = book.Workbook?.WBProps?.date1904
  // Thousands of cells can name one long text, which takes its room for each of them from here on.
  let charsLeft = options.maxChars
  return book.SheetNames.map(name => cutSheet(name, book.Sheets[name]))

  // Only as much of it as anybody will see crosses to the main thread.
  function cutSheet(name: string, sheet: WorkSheet | undefined): Sheet {
    const all = (sheet as DenseWorkSheet | undefined)?.['!data'] ?? []
    let totalRows = 0
    let totalColumns = 0
    all.forEach((cells, index) => {
      const last = cells?.findLastIndex(cell => textOf(cell) !== '') ?? -1
      if (last < 0) return
      totalRows = index + 1
      totalColumns = Math.max(totalColumns, last + 1)
    })
    // What it says of its size counts formats too, so only where the rows were not all read.
    const range = totalRows > options.maxRows && sheet?.['!fullref']
    if (range) totalRows = Math.max(totalRows, XLSX.utils.decode_range(range).e.r + 1)
    const columns = Math.min(totalColumns, options.maxColumns)
    const rows: string[][] = []
    for (let row = 0; row < Math.min(totalRows, options.maxRows); row++) {
      const texts = Array.from({ length: columns }, (_, column) => textOf(all[row]?.[column]))
      charsLeft -= texts.reduce((sum, text) => sum + text.length, 0)
      if (charsLeft < 0) break
      rows.push(texts)
    }
    return { name, rows, totalRows, totalColumns }
  }

  // As the language of the window writes numbers and days. A page keeps them for every language.
  function textOf(cell: CellObject | undefined): string {
    if (!cell || cell.t === 'z') return ''
    if (cell.t !== 'n') return String(cell.w ?? cell.v ?? '')
    const format = String(cell.z ?? 'General')
    const value = Number(cell.v)
    const text = cell.w ?? formatted(format, value) ?? String(value)
    // Here the very texts are kept that were shown. Other formats leave signs, names and the
    // order of a date to whoever looks.
    if (book.bookType === 'ods') return toldValue(text, value)
    if (XLSX.SSF.is_date(format)) return dateText(format, value)
    const shown = isHalf(format, value) ? (formatted(format, roundedUp(value)) ?? text) : text
    const number = isCutShort(format, value, text) ? wholeNumber(value) : withMinus(shown, value)
    const mark = options.isRussian ? ',' : '.'
    const groupMark = options.isRussian || options.isForPage ? '\u00a0' : ','
    const written = number.replace(/(?<=\d)[.,](?=\d)/g, sign => (sign === ',' ? groupMark : mark))
    return (options.isForPage && alikeNumber(written, mark)) || written
  }

  function dateText(format: string, value: number): string {
    // The page reads figures with the day first. A month that stood before it gets its name.
    const shown = format.replace(/"([/-])"/g, '$1').replace(DATE_IN_FIGURES, (_, month) => {
      if (options.isRussian) return 'dd.mm.yyyy'
      return month ? 'mmm d, yyyy' : 'dd/mm/yyyy'
    })
    const plain = shown
      // "5. März"
      .replace(/(?<=d)\\?\.(?=\\? mmm)/i, '')
      // The library takes a point for that of a number. Fractions of a second have one.
      .replace(/("[^"]*"|\\.)|\.(?!0)/g, (_, literal) => literal ?? '\\.')
    const text =
      formatted(plain, value) ??
      formatted(value % 1 ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd', value) ??
      ''
    // Short names have a point in Russian, formats often another.
    return options.isRussian
      ? text.replace(/(\d )?([A-Z][a-z]{2,})/g, russianName).replace('..', '.')
      : text
  }

  // Null: scripts write formats that the library refuses.
  function formatted(format: string, value: number): string | null {
    try {
      return XLSX.SSF.format(format, value, { date1904 })
    } catch {
      // It knows no percent sign behind a blank, as German and French ones have it.
      const named = format.replace(/(?:\\?(\s)|"(\s+)")%/g, '"$1$2%"')
      return named === format ? null : formatted(named, value * 100)
    }
  }
}

const DATE_IN_FIGURES = /^(?:\[[^\]]*\])?(?:(m{1,2})\\?[/-]d{1,2}|d{1,2}\\?[/-]m{1,2})\\?[/-]y+/i

// Without a format of its own a number gets eleven signs, and what it has beyond them would be lost:
// "7.70812E+11" is no number of an account. A format can leave nothing but zeros.
function isCutShort(format: string, value: number, shown: string): boolean {
  // What was worked out, like a third, has all the digits there are, and needs no more than are shown.
  const isTyped = /000e/.test(value.toExponential(14))
  if (format === 'General' || format === '@') return isTyped || Math.abs(value) >= 1e8
  return isTyped && value !== 0 && /^-?[0.]+$/.test(shown)
}

// As many digits as such programs keep.
function wholeNumber(value: number): string {
  return String(Number(value.toPrecision(15))).toUpperCase()
}

// 1499.985 lies a little below its half kopeck in binary digits, and would be rounded down. Long
// formats show more digits than that changes.
function isHalf(format: string, value: number): boolean {
  if (Number.isInteger(value)) return false
  return /50*$/.test(value.toPrecision(15)) && !/^(?:General|@)$|[0#?]{9}/.test(format)
}

function roundedUp(value: number): number {
  return Number(wholeNumber(value)) * (1 + 2 ** -51)
}

// Null: neither a workbook nor text. The library would read any bytes as some table. Old programs
// save web pages and plain text under the names of spreadsheets, and those are welcome.
function spreadsheetSource(): { type: 'buffer' | 'string'; data: Buffer | string } | null {
  const start = file.subarray(0, 1000).toString('latin1')
  if (/^(PK\x03\x04|\xd0\xcf\x11\xe0|\x09[\x00\x02\x04\x08])/.test(start))
    return { type: 'buffer', data: file }
  const text = plainText()
  return text === null ? null : { type: 'string', data: text }
}

function plainText(): string | null {
  const start = file.subarray(0, 1000).toString('latin1')
  if (start.startsWith('\xff\xfe')) return decode('utf-16le')
  if (/[\x00-\x08\x0e-\x1f]/.test(start)) return null
  try {
    return decode('utf-8')
  } catch {
    const text = decode('windows-1251')
    const count = (letters: RegExp) => text.match(letters)?.length ?? 0
    return count(NO_RUSSIAN) > count(/[а-яё]{3}/gi)
      ? withWesternSigns(decode('windows-1252'))
      : text
  }
}

// "Büro 5 €" of a bank in the west would be "Bьro 5 Ђ".
const NO_RUSSIAN = /[a-z][а-яё]|[а-яё][a-z]|\d\s?Ђ/gi

function decode(encoding: string): string {
  return new TextDecoder(encoding, { fatal: encoding === 'utf-8' }).decode(file)
}

// Commas stand in amounts and texts, too: what parts the columns gives most lines the same number of them.
function separatorIn(text: string): string {
  const lines = text
    .slice(0, 10_000)
    .replace(/"[^"]*"/g, '')
    .split(/[\r\n]+/)
  const linesAlike = (sign: string) => {
    const widths = new Map<number, number>()
    for (const line of lines) {
      const width = line.split(sign).length
      if (width > 1) widths.set(width, (widths.get(width) ?? 0) + 1)
    }
    return Math.max(0, ...widths.values())
  }
  return ['\t', ';', '|', ','].reduce((best, sign) =>
    linesAlike(sign) > linesAlike(best) ? sign : best,
  )
}

const NAMES = new Map(
  [
    ...Array.from({ length: 12 }, (_, at) => ({ kind: 'month', time: Date.UTC(2026, at, 1) })),
    ...Array.from({ length: 7 }, (_, at) => ({ kind: 'weekday', time: Date.UTC(2026, 0, at + 1) })),
  ].flatMap(({ kind, time }) =>
    ['long', 'short'].map(length => {
      const nameIn = (language: string, more?: Intl.DateTimeFormatOptions) =>
        new Intl.DateTimeFormat(language, { timeZone: 'UTC', [kind]: length, ...more })
          .formatToParts(time)
          .find(({ type }) => type === kind)?.value ?? ''
      const afterDay = kind === 'month' ? nameIn('ru', { day: 'numeric' }) : nameIn('ru')
      return [nameIn('en'), { alone: nameIn('ru'), afterDay }] as const
    }),
  ),
)

function russianName(found: string, day: string | undefined, name: string): string {
  const names = NAMES.get(name)
  if (!names) return found
  return day ? day + names.afterDay : names.alone
}

async function readDocument(options: DocumentJob): Promise<ReadDocument> {
  const { default: mammoth } = await import('mammoth')
  const { source, styleMap, missing } = await readableDocument(file)
  const pictures: (Uint8Array | null)[] = []
  let bytesLeft = maxUnpackedBytes
  const { value } = await mammoth.convertToHtml(source, {
    styleMap: ['u => u', "p[style-name='Title'] => h1:fresh", ...styleMap],
    externalFileAccess: false,
    // An empty line of a list has its number all the same.
    ignoreEmptyParagraphs: false,
    convertImage: mammoth.images.imgElement(async image => {
      // The library leaves out one that can't be read: it is missing then.
      const index = pictures.push(null) - 1
      const picture = new Uint8Array(await image.readAsBuffer())
      // One picture can stand in thousands of places.
      bytesLeft -= picture.length
      if (bytesLeft < 0) throw new Error(TOO_LARGE)
      pictures[index] = picture
      return { src: `${options.pictureMark}${index}` }
    }),
  })
  if (value.length > options.maxChars) throw new Error(TOO_LARGE)
  const html = withoutListMarks(value).replace(/<(p|h\d)><\/\1>/g, '')
  return { html, pictures, missing }
}

async function readText(options: TextJob): Promise<string> {
  const read = { plain: plainText, sheets: sheetText, docx: docxText, pdf: pdfText }
  const text = await read[options.of](options)
  return (text ?? '').slice(0, options.maxChars).normalize()
}

async function sheetText(options: TextJob): Promise<string> {
  const sheets = await readSheets(options)
  return sheets
    .map(({ name, rows }) => [name, ...rows.map(cells => cells.join('\t').trimEnd())].join('\n'))
    .join('\n\n')
}

async function docxText(): Promise<string> {
  const { default: mammoth } = await import('mammoth')
  const { source, notes } = await readableDocument(file)
  const { value } = await mammoth.extractRawText(source)
  return `${value}\n${notes}`.replace(/\n{2,}/g, '\n').trimEnd()
}

async function pdfText({ maxChars }: TextJob): Promise<string> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const folder = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
  const pdf = await getDocument({
    data: new Uint8Array(file),
    cMapUrl: join(folder, 'cmaps/'),
    standardFontDataUrl: join(folder, 'standard_fonts/'),
    isEvalSupported: false,
    verbosity: 0,
  }).promise
  let text = ''
  for (let number = 1; number <= pdf.numPages && text.length < maxChars; number++) {
    const page = await pdf.getPage(number)
    const { items } = await page.getTextContent()
    const parts = items.map(item => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : ''))
    text += `${parts.join('')}\n`
    page.cleanup()
  }
  // A word that goes on in the next line is one, with a sign where it may be parted.
  return text.replace(/(?<=\p{L})[-\u2010] *\n\s*(?=\p{Ll})/gu, '\u00ad')
}

// Neither library counts what it unpacks, and a few bytes can hold gigabytes.
if (file.subarray(0, 4).toString('latin1') === 'PK\x03\x04') await checkUnpacked()
parentPort?.postMessage(await answer())

function answer(): Promise<Sheet[] | ReadDocument | string> {
  switch (job.kind) {
    case 'sheets':
      return readSheets(job)
    case 'document':
      return readDocument(job)
    case 'text':
      return readText(job)
  }
}
