import { buffer } from 'node:stream/consumers'
import type { ConvertedDocument, SheetPreview } from '../../shared/channels/files'
import { fileExtensionOf, isSpreadsheetFile } from '../../shared/code/languages'
import { escapeAttribute } from '../../shared/editor/html-text'
import { withAllBlanks } from '../../shared/text/kept-blanks'
import type { MessageKey } from '../../shared/translate'
import { keepInnerPicture } from '../attachments/inner-picture'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { UserError } from '../errors'
import { randomId } from '../ids'
import type { Sync } from '../sync/service/sync'
import { textOfHtml } from '../texts/body-text'
import { startThread } from '../threads/start-thread'
import { type ContentNeeds, openCopy, requireCopy } from './hand-out'
import type { FileRow } from './records'
import type { ReadableDocument } from './word-document'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

// Spreadsheets and documents come from anywhere. They are taken apart beside the main
// thread, within limits of size, memory and time; a file that breaks them is refused.

const MIB = 1024 * 1024
const LIMITS = { maxFileBytes: 50 * MIB, maxUnpackedBytes: 200 * MIB, heapMb: 1024, seconds: 30 }

const MAX_COLUMNS = 50
const PREVIEW_ROWS = 200
const SEARCHED_ROWS = 50_000
const SEARCHED_COLUMNS = 200
// Of a whole workbook that becomes tables in a page.
const CONVERTED_ROWS = 500
// Of a workbook, and of a document: what a window can show.
const SHEETS_CHARS = 2 * MIB
const DOCUMENT_CHARS = 8 * MIB

export interface Sheet {
  name: string
  rows: string[][]
  totalRows: number
  totalColumns: number
}

export interface ReadDocument extends Pick<ReadableDocument, 'missing'> {
  html: string
  // In the order of their marks. Null: one that can't be read.
  pictures: (Uint8Array | null)[]
}

export interface SheetsJob {
  kind: 'sheets'
  maxRows: number
  maxColumns: number
  maxChars: number
  isRussian: boolean
  isForPage: boolean
}

export interface DocumentJob {
  kind: 'document'
  maxChars: number
  // Stands before the number of each picture, as its address.
  pictureMark: string
}

export interface TextJob extends Omit<SheetsJob, 'kind'> {
  kind: 'text'
  of: TextKind
}

type OfficeJob = SheetsJob | DocumentJob | TextJob

export interface OfficeWork {
  job: OfficeJob
  bytes: Uint8Array
  maxUnpackedBytes: number
}

export async function readSpreadsheet(
  context: Needs,
  fileId: string,
  mode?: 'convert',
): Promise<{ sheets: SheetPreview[] }> {
  const file = requireCopy(context, fileId)
  const failure = 'refusal.sheetUnreadable'
  if (!isSpreadsheetFile(file.name)) throw new UserError(failure)
  const isRussian = context.settings.get().uiLocale !== 'en'
  const sheets = await read<Sheet[]>(context, file, failure, {
    kind: 'sheets',
    maxRows: mode ? CONVERTED_ROWS : PREVIEW_ROWS,
    maxColumns: MAX_COLUMNS,
    maxChars: SHEETS_CHARS,
    isRussian,
    isForPage: mode === 'convert',
  })
  return { sheets: mode ? cutToPage(sheets) : sheets.map(toPreview) }
}

function toPreview({ totalColumns, ...sheet }: Sheet): SheetPreview {
  const { rows, totalRows } = sheet
  const isCut = rows.length < Math.min(totalRows, PREVIEW_ROWS)
  return { ...sheet, truncated: isCut || totalColumns > MAX_COLUMNS }
}

// Rows count for the workbook together, as its letters do. Whatever is missing is told: the page
// else lets the tables take the place of the file.
function cutToPage(sheets: Sheet[]): SheetPreview[] {
  let rowsLeft = CONVERTED_ROWS
  return sheets.map(({ name, rows, totalRows, totalColumns }) => {
    const taken = rows.slice(0, rowsLeft)
    rowsLeft -= taken.length
    const truncated = taken.length < totalRows || totalColumns > MAX_COLUMNS
    return { name, rows: taken, totalRows, truncated }
  })
}

export async function convertDocx(context: Needs, fileId: string): Promise<ConvertedDocument> {
  const file = requireCopy(context, fileId)
  const failure = 'refusal.documentUnreadable'
  if (fileExtensionOf(file.name) !== 'docx') throw new UserError(failure)
  const pictureMark = `${randomId(24)}-`
  const document = await read<ReadDocument>(context, file, failure, {
    kind: 'document',
    pictureMark,
    maxChars: DOCUMENT_CHARS,
  })
  // The page would lose a plain picture, which only names a place on the web.
  const pictures = await Promise.all(
    document.pictures.map(bytes => bytes && storePicture(context, file.item_id ?? '', bytes)),
  )
  const text = document.html
    // Browsers draw no line below a tab, and whoever signs needs one.
    .replace(/(?<=<u>)[^<]+/g, line => line.replaceAll('\t', ' '.repeat(8)))
    .replace(/(?<=>)[^<]+/g, withAllBlanks)
  const html = text.replace(/<img [^>]*>/g, image => {
    const index = image.split(pictureMark)[1]
    const alt = / alt="[^"]*"/.exec(image)?.[0] ?? ''
    return index ? `${pictures[Number.parseInt(index, 10)] ?? ''}`.replace(/(?=>$)/, alt) : ''
  })
  if (!textOfHtml(html) && !html.includes('<img ')) throw new UserError(failure)
  const lost = pictures.filter(picture => !picture).length
  return { html, missing: { ...document.missing, pictures: lost } }
}

// As the page's schema reads it. What no browser shows is left out.
async function storePicture(
  context: Basis & { blobs: BlobFiles },
  itemId: string,
  bytes: Uint8Array,
): Promise<string> {
  const picture = await keepInnerPicture(context, itemId, bytes)
  const attributes = Object.entries(picture ?? {}).map(
    ([name, value]) => ` ${name}="${escapeAttribute(value)}"`,
  )
  return picture ? `<img${attributes.join('')}>` : ''
}

export type TextKind = 'plain' | 'sheets' | 'docx' | 'pdf'

// What can be read in it, up to a length.
export function readTextOf(
  context: ContentNeeds,
  file: FileRow,
  kind: TextKind,
  maxChars: number,
): Promise<string> {
  const isRussian = context.settings.get().uiLocale !== 'en'
  return read(context, file, 'refusal.documentUnreadable', {
    ...{ kind: 'text', of: kind, maxChars, isRussian, isForPage: false },
    ...{ maxRows: SEARCHED_ROWS, maxColumns: SEARCHED_COLUMNS },
  })
}

async function read<T>(
  context: ContentNeeds,
  file: FileRow,
  failure: MessageKey,
  job: OfficeJob,
): Promise<T> {
  const tooLarge = new UserError('refusal.tooLargeToShow', { name: file.name })
  const content = await openCopy(context, file)
  // Its record can come from another device, and say anything.
  if (content.size > LIMITS.maxFileBytes) {
    await content.close()
    throw tooLarge
  }
  const work: OfficeWork = {
    job,
    bytes: await buffer(content.stream()),
    maxUnpackedBytes: LIMITS.maxUnpackedBytes,
  }
  return new Promise((resolve, reject) => {
    const worker = startThread('office-reader', {
      workerData: work,
      resourceLimits: { maxOldGenerationSizeMb: LIMITS.heapMb },
      // What the libraries say about a broken file is for nobody.
      stdout: true,
      stderr: true,
    })
    const timer = setTimeout(() => {
      reject(tooLarge)
      void worker.terminate()
    }, LIMITS.seconds * 1000)
    worker.once('message', resolve)
    worker.once('error', error => {
      const isLarge = error.message === 'Too large when unpacked' || isOutOfMemory(error)
      reject(isLarge ? tooLarge : new UserError(failure, {}, { cause: error }))
    })
    worker.once('exit', () => {
      clearTimeout(timer)
      reject(new UserError(failure))
    })
  })
}

function isOutOfMemory(error: Error): boolean {
  return 'code' in error && error.code === 'ERR_WORKER_OUT_OF_MEMORY'
}
