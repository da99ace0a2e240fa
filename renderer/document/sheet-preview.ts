/*
 * Builds a detached element that shows spreadsheet rows as a table. With several sheets, a row of
 * tabs stands above one shared container, and a press on a tab swaps the table in it. Tables are
 * built when shown, the first one at once.
 */
import type { SheetPreview } from '../../shared/channels/files'
import { translateCached as t } from '../ui'
import './sheet-preview.css'

// A spreadsheet as a table to look at, a tab for each sheet.
export function buildSpreadsheetPreview(sheets: readonly SheetPreview[]): HTMLElement {
  const root = element('div', 'note-sheet-preview')
  const [first] = sheets
  if (!first) {
    root.textContent = t('sheetPreview.noSheets')
    return root
  }
  const body = document.createElement('div')
  if (sheets.length > 1) {
    const tabs = element('div', 'note-sheet-tabs')
    for (const [index, sheet] of sheets.entries()) {
      const tab = element('button', 'note-sheet-tab')
      tab.type = 'button'
      // Counted from one: a nameless second sheet gets `n` = 2.
      tab.textContent = sheet.name || t('sheetPreview.sheetName', { n: index + 1 })
      // Compared as objects, so sheets with equal names do not both light up.
      tab.classList.toggle('is-active', sheet === first)
      tab.addEventListener('click', event => {
        event.preventDefault()
        // Keeps the press from handlers on the elements around the preview.
        event.stopPropagation()
        for (const each of tabs.children) each.classList.toggle('is-active', each === tab)
        // The former table is dropped, and coming back to its tab builds it anew.
        body.replaceChildren(renderSheetTable(sheet))
      })
      tabs.append(tab)
    }
    root.append(tabs)
  }
  body.append(renderSheetTable(first))
  root.append(body)
  return root
}

function renderSheetTable({ rows, totalRows, truncated }: Omit<SheetPreview, 'name'>): HTMLElement {
  const scroller = element('div', 'note-sheet-scroll')
  if (totalRows === 0) {
    scroller.append(line('note-sheet-empty', t('sheetPreview.emptySheet')))
    return scroller
  }
  const table = element('table', 'note-sheet-table')
  for (const [index, cells] of rows.entries()) {
    const row = table.insertRow()
    for (const text of cells) {
      // The first row is taken as the header.
      const cell = document.createElement(index === 0 ? 'th' : 'td')
      cell.textContent = text
      row.append(cell)
    }
  }
  scroller.append(table)
  // One note at most, and missing rows go before missing columns: 200 rows out of 500 give `shown`
  // 200 and `total` 500, even if columns were cut too.
  if (totalRows > rows.length) {
    const counts = { shown: rows.length, total: totalRows }
    scroller.append(line('note-sheet-note', t('sheetPreview.partialRows', counts)))
  } else if (truncated) {
    scroller.append(line('note-sheet-note', t('sheetPreview.partialColumns')))
  }
  return scroller
}

function line(className: string, text: string): HTMLElement {
  const note = element('div', className)
  note.textContent = text
  return note
}

function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string) {
  return Object.assign(document.createElement(tag), { className })
}
