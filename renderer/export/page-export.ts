/*
 * Exports one page in the chosen format and reports the result. Markdown, tables and the remaining
 * formats take separate routes, and whatever they throw ends in one error toast. Tables and the
 * remaining formats first store the open tabs and then read the item back, since they work on the
 * stored text. A route that gets no answer from its write ends without a result toast.
 */
import type { PageExportFormat } from '../../shared/channels/export'
import type { Item } from '../../shared/records'
import type { MessageParams } from '../../shared/translate'
import { invoke, localizeIpcError, on, translateCached as t, useToastStore } from '../ui'
import { countPageEmbeds, type ExportFormat, showsDiagrams } from './export-formats'
import { pathStep } from './file-names'
import { runMarkdownExport } from './markdown/export-markdown'
import { suggestedPageFileName } from './markdown/text-page-name'
import { drawMermaidOf } from './mermaid-drawings'
import { storeOpenTabs } from './stored-items'

// Writes a copy of the page where the user wants it. All that happens is told by toasts.
export async function exportPage(item: Item, format: ExportFormat): Promise<void> {
  try {
    if (format === 'md') await exportMarkdown(item)
    else if (format === 'xlsx') await exportTables(item)
    else await exportStoredPage(item, format)
  } catch (error) {
    console.error('[export]', error)
    tell(localizeIpcError(error, t('pageExport.exportFailed')), 'error')
  }
}

/**
 * Just a ceiling for the preparing toast, which is dismissed as soon as the write settles.
 */
const LONGEST_EXPORT_MS = 10 * 60_000
const tell = useToastStore.getState().push

function exported(destPath: string): string {
  return t('pageExport.exported', { path: destPath })
}

async function exportMarkdown({ id }: Item): Promise<void> {
  const outcome = await runMarkdownExport({ mode: 'page', itemId: id })
  if (!outcome) return
  const { length: count } = outcome.warnings
  const suffix = count > 0 ? t('pageExport.warningsSuffix', { count }) : ''
  tell(exported(outcome.destPath) + suffix, count > 0 ? 'warn' : 'info')
}

async function exportTables(item: Item): Promise<void> {
  await storeOpenTabs()
  const stored = await invoke('items:get', { id: item.id })
  const { docToXlsxSheets } = await import('../page-editor')
  const sheets = docToXlsxSheets(stored?.body ?? '')
  if (sheets.length === 0) return void tell(t('pageExport.noTables'), 'warn')
  const written = await invoke('export:xlsx', { suggestedName: nameOf(item, 'xlsx'), sheets })
  if (written) tell(exported(written.destPath), 'info')
}

async function exportStoredPage(item: Item, format: PageExportFormat): Promise<void> {
  // Has to come before the read below, or the diagrams would be drawn from older text than the
  // editor shows.
  await storeOpenTabs()
  const suggestedName = format === 'native' ? suggestedPageFileName(item) : nameOf(item, format)
  const stored = await invoke('items:get', { id: item.id })
  // Only these three formats get drawings; the others send an empty list, as does an item that is
  // no longer found.
  const isDrawn = stored && ['html', 'pdf', 'png'].includes(format)
  const drawings = isDrawn ? await drawMermaidOf(stored) : []
  const request = { itemId: item.id, format, suggestedName, drawings }
  const written = await whileTelling(() => invoke('export:page', request))
  if (!written) return
  const { destPath: path, droppedAttachments: count = 0 } = written
  const dropsDiagrams = ['html', 'pdf', 'png'].includes(format) && showsDiagrams(item)
  const params: MessageParams = { path, format: format.toUpperCase() }
  const message = dropsDiagrams ? t('pageExport.exportedDiagramsDropped', params) : exported(path)
  const files = count > 0 ? t('pageExport.attachmentsDroppedSuffix', { count }) : ''
  const pageCount = stored && format !== 'native' ? countPageEmbeds(stored) : 0
  const pages = pageCount > 0 ? t('pageExport.pagesDroppedSuffix', { count: pageCount }) : ''
  // An empty or absent checklist adds nothing. What was left out is joined into one text, and a
  // non-empty one turns the toast into a warning: a PDF of a page with two page embeds gets the
  // suffix with count 2.
  const hasList = format === 'native' && item.checklist?.length
  const missing = files + pages + (hasList ? t('pageExport.checklistDroppedSuffix') : '')
  tell(message + missing, dropsDiagrams || missing ? 'warn' : 'info')
}

/**
 * Shows a preparing toast around a write, but only from the moment the begun event arrives; a
 * write that ends before it shows none. The finally block removes the listener and the toast after
 * a failure too.
 */
async function whileTelling<Answer>(write: () => Promise<Answer>): Promise<Answer> {
  let toast: string | undefined
  const stopListening = on('export:page-begun', () => {
    const options = { variant: 'subtle', durationMs: LONGEST_EXPORT_MS } as const
    toast = tell(t('pageExport.preparing'), 'info', options)
  })
  try {
    return await write()
  } finally {
    stopListening()
    if (toast) useToastStore.getState().dismiss(toast)
  }
}

function nameOf({ title }: Item, extension: string): string {
  return `${pathStep(title || t('action.page'))}.${extension}`
}
