/*
 * Turns one table, named by its position in the document, into clipboard text, a spreadsheet file
 * or a new page. Each way begins by looking the table up in the current state and stops without a
 * message if none is there. Copying and exporting only read the document, while extraction also
 * puts an embed of the new page where the table was. That replacement comes after an await, so the
 * table has to be found again before the document is touched.
 */
import { Fragment, type Node } from 'prosemirror-model'
import { Selection } from 'prosemirror-state'
import { canonicalizeNoteDocForPersist } from '../../../../shared/editor/canonical'
import { zelkoraSchema } from '../../../../shared/editor/schema/schema'
import type { MessageKey } from '../../../../shared/messages'
import { invoke, translateCached, useToastStore } from '../../../ui'
import type { EditorSession } from '../../editor/editor-session'
import { createPageOf, cutTitle } from '../../page/extract-to-page'
import { rememberExtracted } from '../../page/extracted-pages'
import { shownRows } from '../contents/filter-plugin'
import { isNoteTable } from '../contents/table-attrs'
import { tableInfoAtPos, tablesIn } from '../contents/table-place'
import {
  firstWordsOf,
  tableToCsv,
  tableToMarkdown,
  tableToTsv,
  tableToXlsxSheet,
} from '../contents/table-text'

// A table leaves the page: as text or as a file, without the rows that a filter hides, or whole as a page
// of its own.

type TextForm = 'markdown' | 'csv' | 'tsv'

const TEXT_FORMS: Record<TextForm, { write(table: Node): string; done: MessageKey }> = {
  markdown: { write: tableToMarkdown, done: 'richEditor.tableCopiedMarkdown' },
  csv: { write: tableToCsv, done: 'richEditor.tableCopiedCsv' },
  tsv: { write: tableToTsv, done: 'richEditor.tableCopiedTsv' },
}

function tell(
  key: MessageKey,
  level: 'info' | 'warn' | 'error',
  params?: Record<string, string>,
): void {
  useToastStore.getState().push(translateCached(key, params), level)
}

export async function copyTableAs(
  { view }: EditorSession,
  form: TextForm,
  tablePos: number,
): Promise<void> {
  const place = tableInfoAtPos(view.state.doc, tablePos)
  if (!place) return
  const { table } = place
  const { write, done } = TEXT_FORMS[form]
  // Row indexes become row nodes. The copy made of them keeps the table's attributes, and the
  // document itself is not changed.
  const rows = shownRows(view.state, place).map(row => table.child(row))
  try {
    await navigator.clipboard.writeText(write(table.copy(Fragment.from(rows))))
    tell(done, 'info')
  } catch {
    tell('richEditor.tableCopyFailed', 'error')
  }
}

export async function exportTableXlsx({ view }: EditorSession, tablePos: number): Promise<void> {
  const place = tableInfoAtPos(view.state.doc, tablePos)
  if (!place) return
  const name = deriveTableTitle(place.table)
  // Each run of characters that file names may not hold becomes one space: "Q1/Q2" gives "Q1 Q2",
  // and "???" gives nothing, so the fallback name is used. The sheet keeps the title as it was.
  const base = name.replace(/[\\/:*?"<>|]+/g, ' ').trim()
  const fileName = base || translateCached('richEditor.tableFilenameFallback')
  // Its numbers are read among all of their column.
  const { rows, merges } = tableToXlsxSheet(place.table)
  // flatMap takes off one level of arrays, so each row is wrapped once more to stay a row.
  const shown = shownRows(view.state, place).flatMap(row => [rows[row] ?? []])
  try {
    const written = await invoke('export:xlsx', {
      suggestedName: `${fileName}.xlsx`,
      sheets: [{ name, rows: shown, merges }],
    })
    // An empty result is neither success nor failure, and nothing is said.
    if (written) tell('richEditor.exported', 'info', { path: written.destPath })
  } catch {
    tell('richEditor.tableExportFailed', 'error')
  }
}

export function deriveTableTitle(table: Node): string {
  const words = firstWordsOf(table)
  return words ? cutTitle(words) : translateCached('noteTableToolbar.table')
}

// The new page stands in the place of the table.
export async function extractTableToPage(session: EditorSession, tablePos: number): Promise<void> {
  const place = tableInfoAtPos(session.view.state.doc, tablePos)
  if (!place) return
  const { table } = place
  const body = canonicalizeNoteDocForPersist(zelkoraSchema.node('doc', null, [table]))
  // This is checked before the page is created, so a table that can't be written leaves no empty
  // page behind.
  if (body === '') return tell('richEditor.tableReadFailed', 'warn')
  const created = await createPageOf(session, {
    title: deriveTableTitle(table),
    body,
    withoutProject: 'richEditor.savePageBeforeExtractTable',
  })
  if (!created) return
  // One may have gone on writing meanwhile.
  const { view } = session
  // A destroyed view counts as a table that is not found: the page exists by now, but nothing is
  // replaced.
  const pos = view.isDestroyed ? null : findCapturedTablePos(view.state.doc, table, tablePos)
  if (pos === null) return tell('richEditor.tableReplaceFailed', 'warn')
  rememberExtracted(created, [table])
  const embed = zelkoraSchema.node('page_embed', { pageId: created.id })
  const tr = view.state.tr.replaceWith(pos, pos + table.nodeSize, embed)
  // The position is resolved in the changed document, just behind the embed, and the search for a
  // place goes forward first.
  const after = Selection.near(tr.doc.resolve(pos + embed.nodeSize), 1)
  view.dispatch(tr.setSelection(after).scrollIntoView())
  view.focus()
}

// Two tables may be alike: the one that was meant comes first.
function findCapturedTablePos(doc: Node, table: Node, before: number): number | null {
  // nodeAt throws for a position beyond the end, which is possible once the document has become
  // shorter.
  const there = before <= doc.content.size ? doc.nodeAt(before) : null
  if (isNoteTable(there) && there.eq(table)) return before
  return tablesIn(doc).find(place => place.table.eq(table))?.tablePos ?? null
}
