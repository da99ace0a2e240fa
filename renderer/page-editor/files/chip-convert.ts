/*
 * Replaces the chip of an attached file with tables, text or a picture, or puts the new content
 * below the chip when something could not be carried over. Each conversion first waits for the
 * file, then gives up if the view was destroyed, and only then looks for the chip in the document
 * as it is now. The change is one transaction, so one undo brings the chip back. Conversions and
 * offers share two module-wide records by file id, so starting one from any editor withdraws the
 * open offer.
 */
import { Fragment, type Node, type Schema } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import type { AttachedFile, ConvertedDocument, SheetPreview } from '../../../shared/channels/files'
import { isSpreadsheetFile } from '../../../shared/code/languages'
import { ForeignReader } from '../../../shared/editor/foreign/foreign-reader'
import { withStandaloneCells } from '../../../shared/editor/foreign/standalone-cells'
import { imageChipConvertible } from '../../transfer'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../ui'
import { gridToTableNode } from '../clipboard-grid'
import { focusWhenFree } from '../commands'
import { shownLocale } from '../tables/contents/cells'

// Turns the chip of an attached file into content of the page.

const SPREADSHEET_CONVERT_MAX_ROWS = 500
const OFFER_MS = 12_000

interface ConvertOptions {
  // Where the chip stood last.
  getPosHint?(): number | undefined
}

const toast = useToastStore.getState().push

/**
 * Letter case is ignored, so "A.DOCX" counts; "a.doc" does not.
 */
export function isDocxFile(filename: string): boolean {
  return filename.toLowerCase().endsWith('.docx')
}

/**
 * File ids whose conversion is running. It is shared by all views, so two editors cannot convert
 * the same file at once.
 */
const converting = new Set<string>()
/**
 * From file id to the id of the toast that offers its conversion, for as long as that toast is up.
 */
const offers = new Map<string, string>()

// One at a time for each file: a second press does nothing.
async function withChipConvertGuard(fileId: string, run: () => Promise<void>): Promise<void> {
  // Nothing is awaited between this check and the add, so two quick presses cannot both get
  // through.
  if (converting.has(fileId)) return
  converting.add(fileId)
  // It would offer what is being done.
  useToastStore.getState().dismiss(offers.get(fileId) ?? '')
  try {
    await run()
  } finally {
    // Also after a failure, or the file could not be converted again until the module is reloaded.
    converting.delete(fileId)
  }
}

export function convertFileChipToTable(
  view: EditorView,
  fileId: string,
  readSheets: (fileId: string) => Promise<{ sheets: SheetPreview[] }>,
  { getPosHint }: ConvertOptions = {},
): Promise<void> {
  return withChipConvertGuard(fileId, async () => {
    // Null here means that orTell has already shown the error, so the return below is silent.
    const preview = await orTell(readSheets(fileId), 'fileChip.readTableError')
    if (!preview || view.isDestroyed) return
    const plan = buildSheetsFragment(preview.sheets, view.state.schema)
    if (!plan) return void toast(t('fileChip.tableNoData'), 'warn')
    const chip = copyChip(view, fileId, getPosHint)
    if (!chip) return void toast(t('fileChip.chipNotFound'), 'warn')
    // A chip at 0 with size 1 ends at 1: truncated tables are inserted at 1 and leave it above
    // them, complete ones replace 0 to 1.
    const end = chip.pos + chip.node.nodeSize
    const { tr } = view.state
    // What did not fit is only in the file.
    if (plan.truncated) tr.insert(end, plan.fragment)
    else tr.replaceWith(chip.pos, end, plan.fragment)
    view.dispatch(tr.scrollIntoView())
    focusWhenFree(view)
    if (plan.truncated) {
      toast(t('fileChip.tableTruncated', { rows: SPREADSHEET_CONVERT_MAX_ROWS }), 'warn')
    } else toast(t('fileChip.tableConverted'))
  })
}

export function convertFileChipToContent(
  view: EditorView,
  fileId: string,
  readDocument: (fileId: string) => Promise<ConvertedDocument>,
  { getPosHint }: ConvertOptions = {},
): Promise<void> {
  return withChipConvertGuard(fileId, async () => {
    const answer = await orTell(readDocument(fileId), 'docxConvert.readFailed')
    if (!answer || view.isDestroyed) return
    // A document without a browsing context: nodes made in it run no scripts and load no pictures.
    const inert = document.implementation.createHTMLDocument('')
    const doc = new ForeignReader(inert).htmlToDoc(answer.html)
    const { content } = withStandaloneCells(doc, shownLocale())
    const chip = copyChip(view, fileId, getPosHint)
    if (!chip) return void toast(t('docxConvert.chipNotFound'), 'warn')
    // With 2 charts, 1 comment and zeros elsewhere two entries are left, so the chip stays. With
    // zeros throughout the list is empty and the text takes the chip's place.
    const missing = MISSING.filter(([kind]) => answer.missing[kind] > 0)
    const end = chip.pos + chip.node.nodeSize
    const { tr } = view.state
    // What no page can show is only in the file.
    if (missing.length > 0) tr.insert(end, content)
    else tr.replaceWith(chip.pos, end, content)
    view.dispatch(tr.scrollIntoView())
    focusWhenFree(view)
    if (missing.length > 0) {
      const names = missing.map(([kind, name]) => t(name, { count: answer.missing[kind] }))
      toast(t('docxConvert.convertedInPart', { names: names.join(', ') }), 'warn')
    } else toast(t('docxConvert.convertedToText'))
  })
}

/**
 * The order here is the order of the names in the message. The keys must match those of the counts
 * in the converter's answer.
 */
const MISSING = [
  ['pictures', 'docxConvert.pictures'],
  ['charts', 'docxConvert.charts'],
  ['comments', 'docxConvert.comments'],
  ['changes', 'docxConvert.changes'],
  ['headers', 'docxConvert.headers'],
] as const

export function convertFileChipToImage(
  view: EditorView,
  fileId: string,
  getMeta: (fileId: string) => Promise<AttachedFile | null>,
  { getPosHint }: ConvertOptions = {},
): Promise<void> {
  return withChipConvertGuard(fileId, async () => {
    // A failed request ends in the same message as a file that is gone or cannot be shown as a
    // picture.
    const file = await getMeta(fileId).catch(() => null)
    if (view.isDestroyed) return
    if (!file || !imageChipConvertible(file)) {
      return void toast(t('fileChip.toImageUnavailable'), 'warn')
    }
    const chip = copyChip(view, fileId, getPosHint)
    if (!chip) return void toast(t('fileChip.chipNotFound'), 'warn')
    // The figure points to the stored file by its hash, while the chip was found by the file id.
    const figure = view.state.schema.node('image_figure', {
      attachmentId: file.hash,
      src: file.url,
      alt: file.name,
    })
    const { tr } = view.state
    view.dispatch(tr.replaceWith(chip.pos, chip.pos + chip.node.nodeSize, figure).scrollIntoView())
    focusWhenFree(view)
  })
}

/**
 * Whatever is not a spreadsheet is read as a Word document, so the caller has to rule out other
 * kinds first. No position hint is given: the chip is searched for in the whole page.
 */
export function convertFileChip(view: EditorView, fileId: string, filename: string): Promise<void> {
  return isSpreadsheetFile(filename)
    ? convertFileChipToTable(view, fileId, id =>
        invoke('files:readSpreadsheet', { fileId: id, mode: 'convert' }),
      )
    : convertFileChipToContent(view, fileId, id => invoke('files:convertDocx', { fileId: id }))
}

// Asked when the file comes into the page. The page can have another editor when the answer comes.
export function offerConvert(fileId: string, filename: string, convert: () => void): void {
  // A file of another kind gets no offer.
  if (isSpreadsheetFile(filename)) {
    offer('fileChip.offerConvert', 'fileChip.offerConvertConfirm', 'fileChip.offerConvertKeep')
  } else if (isDocxFile(filename)) {
    offer('docxConvert.offerPrompt', 'docxConvert.convert', 'docxConvert.keepAsFile')
  }

  function offer(
    prompt: 'fileChip.offerConvert' | 'docxConvert.offerPrompt',
    confirm: 'fileChip.offerConvertConfirm' | 'docxConvert.convert',
    keep: 'fileChip.offerConvertKeep' | 'docxConvert.keepAsFile',
  ): void {
    const toastId = toast(t(prompt, { filename }), 'info', {
      durationMs: OFFER_MS,
      // Keeps the map to offers that are still up, so that the guard does not dismiss one that has
      // gone.
      onDismiss: () => offers.delete(fileId),
      actions: [
        { label: t(confirm), onClick: convert },
        { label: t(keep), onClick() {} },
      ],
    })
    offers.set(fileId, toastId)
  }
}

/**
 * Tries the hinted position first, which matters when the same file has several chips: the hint
 * picks the one that was pressed. A hint that has gone stale falls back to the first chip in
 * document order.
 */
export function findFileChipPos(
  doc: Node,
  fileId: string,
  posHint = -1,
): { pos: number; node: Node } | null {
  const isChip = (node: Node | null) =>
    node?.type.name === 'file_attachment_chip' && String(node.attrs.fileId) === fileId
  // Without a hint it is -1 and nothing is looked up. In a document of size 10 the last position
  // tried is 9, as no node starts at 10.
  const hinted = posHint >= 0 && posHint < doc.content.size ? doc.nodeAt(posHint) : null
  if (hinted && isChip(hinted)) return { pos: posHint, node: hinted }
  let found: { pos: number; node: Node } | null = null
  doc.descendants((node, pos) => {
    if (!found && isChip(node)) found = { pos, node }
    // False only keeps the walk out of a node's children; siblings still come, which is why the
    // line above checks found again.
    return found === null
  })
  return found
}

function buildSheetsFragment(
  sheets: readonly Pick<SheetPreview, 'name' | 'rows' | 'truncated'>[],
  schema: Schema,
): { fragment: Fragment; truncated: boolean } | null {
  // Sheets with nothing but blank cells are dropped. If that leaves one of two, it counts as a
  // single sheet and gets no heading.
  const kept = sheets.filter(({ rows }) => rows.some(row => row.some(cell => cell.trim() !== '')))
  if (kept.length === 0) return null
  const blocks = kept.flatMap(({ name, rows }) => {
    const grid = rows.map(row => row.map(text => ({ text, background: null })))
    const read = gridToTableNode(grid, schema, { headerRow: true })
    const table = withStandaloneCells(read, shownLocale())
    const title = name.trim()
    // ProseMirror allows no empty text node, so a blank sheet name gives a heading without
    // content.
    const heading = schema.node('heading', { level: 3 }, title ? schema.text(title) : [])
    return kept.length > 1 ? [heading, table] : [table]
  })
  // Looks at all sheets, also the dropped ones: a truncated sheet may have its contents beyond the
  // rows that were read.
  return { fragment: Fragment.from(blocks), truncated: sheets.some(sheet => sheet.truncated) }
}

// Looked for after the file was read: the page can be another by then.
function copyChip(view: EditorView, fileId: string, getPosHint?: () => number | undefined) {
  // The hint is asked for now and not before the read, since typing above the chip moves it.
  const chip = findFileChipPos(view.state.doc, fileId, getPosHint?.())
  // A linked file is not converted: its chip counts as not found.
  return chip?.node.attrs.kind === 'link' ? null : chip
}

/**
 * Turns a rejection into an error toast and null, so that callers only have to stop.
 */
async function orTell<T>(
  answer: Promise<T>,
  fallback: 'fileChip.readTableError' | 'docxConvert.readFailed',
): Promise<T | null> {
  try {
    return await answer
  } catch (error) {
    toast(localizeIpcError(error, t(fallback)), 'error')
    return null
  }
}
