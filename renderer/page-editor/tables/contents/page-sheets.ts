import type { XlsxSheet } from '../../../../shared/channels/export'
import { htmlToDoc } from '../../core/page-reader'
import { deriveTableTitle } from '../commands/table-actions'
import { isNoteTable } from './table-attrs'
import { tableToXlsxSheet } from './table-text'

// A sheet for each table of a stored page, in their order.
export function docToXlsxSheets(body: string): XlsxSheet[] {
  const sheets: XlsxSheet[] = []
  htmlToDoc(body).descendants(node => {
    if (!isNoteTable(node)) return true
    sheets.push({ name: deriveTableTitle(node), ...tableToXlsxSheet(node) })
    return false
  })
  return sheets
}
