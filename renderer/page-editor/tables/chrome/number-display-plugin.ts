/*
 * Draws formatted numbers over the cells of number columns by means of node decorations, leaving
 * the document alone. The plugin state keeps the decorations with the language and the cursor cell
 * they were made for. At a change of language everything is decorated again; otherwise updateRows
 * handles the changed tables first, then the rows of the cells that the cursor left and entered
 * are redrawn. Both ways take their rules from lookFor.
 */
import type { Node } from 'prosemirror-model'
import { type EditorState, Plugin, PluginKey, type Selection } from 'prosemirror-state'
import { CellSelection, cellAround, TableMap } from 'prosemirror-tables'
import { Decoration, type DecorationSet } from 'prosemirror-view'
import { DEFAULT_LOCALE, type Locale } from '../../../../shared/settings/record'
import { readCachedLocale } from '../../../ui'
import { columnReader, gridCell, isCovered } from '../contents/cells'
import { numericCellDisplay } from '../contents/number-format'
import { featuresOf, firstBodyRow, parseTableFormats } from '../contents/table-attrs'
import { cellPosAt, tableAround } from '../contents/table-place'
import { decorateRows, type RowLook, redrawRows, updateRows } from './row-decorations'

interface NumberDisplay {
  // The cell with the cursor shows what is typed.
  editingCell: number | null
  locale: Locale
  decos: DecorationSet
}

const tableNumberFormatKey = new PluginKey<NumberDisplay>('tableNumberFormat')

// Shows the numbers of a column as the language writes them. The text of the page stays as it is:
// the style sheet draws the number over it.
export function tableNumberFormatPlugin(): Plugin<NumberDisplay> {
  return new Plugin<NumberDisplay>({
    key: tableNumberFormatKey,
    state: {
      init: (_config, { doc }) => {
        const locale = readCachedLocale() ?? DEFAULT_LOCALE
        return { editingCell: null, locale, decos: decorateRows(doc, lookFor(null)) }
      },
      apply(tr, shown) {
        const locale = readCachedLocale() ?? DEFAULT_LOCALE
        // The language is read at each transaction, so a change of it shows with the next one,
        // even if that changes nothing else.
        if (!tr.docChanged && !tr.selectionSet && locale === shown.locale) return shown
        const editingCell = editingCellPos(tr.selection)
        const look = lookFor(editingCell)
        if (locale !== shown.locale) {
          return { editingCell, locale, decos: decorateRows(tr.doc, look) }
        }
        // Mapping comes first: the redraws below work with positions in the new document.
        let decos = updateRows(shown.decos, tr, look)
        // Where the old cursor cell is now. If it equals the new one, the cursor stayed and no
        // extra redraw is needed.
        const left = shown.editingCell === null ? null : tr.mapping.map(shown.editingCell, -1)
        if (left !== editingCell) {
          for (const cellPos of [left, editingCell])
            decos = redrawCell(decos, tr.doc, cellPos, look)
        }
        return { editingCell, locale, decos }
      },
    },
    props: { decorations: (state: EditorState) => tableNumberFormatKey.getState(state)?.decos },
  })
}

function editingCellPos(selection: Selection): number | null {
  // With whole cells selected nothing is being typed, so each cell may show its formatted number.
  if (selection instanceof CellSelection) return null
  return cellAround(selection.$head)?.pos ?? null
}

function redrawCell(
  decos: DecorationSet,
  doc: Node,
  cellPos: number | null,
  look: RowLook,
): DecorationSet {
  // A mapped position may no longer stand before a cell, for instance after its table was deleted.
  // This check and the one on the parent row leave the set as it is then.
  if (cellPos === null || cellPos > doc.content.size) return decos
  const $cell = doc.resolve(cellPos)
  const place = tableAround($cell)
  const hasNumbers = place !== null && featuresOf(place.table).formats !== null
  if (!hasNumbers || $cell.parent.type.name !== 'table_row') return decos
  // The position lies directly in a row, so one level up the index is that of the row in its
  // table.
  const row = $cell.index(-1)
  return redrawRows(decos, doc, place, look, row, row)
}

// What decides about a row besides its own cells.
function numberCondition(table: Node): string {
  const { formats } = featuresOf(table)
  const told = parseTableFormats(formats).map((format, column) =>
    format === 'number' ? columnReader(table, column).told : '',
  )
  // Compared as a string by isSame. Any difference, even in one number column, has all rows of the
  // table redrawn, since cells that did not change may now read differently.
  return JSON.stringify([formats, told])
}

function lookFor(editingCell: number | null): RowLook {
  // The cursor cell is fixed when the look is made, so each transaction that gets this far needs a
  // look of its own.
  return {
    isSame: (before, now) =>
      firstBodyRow(before) === firstBodyRow(now) &&
      numberCondition(before) === numberCondition(now),
    decorate(place) {
      const { table, row } = place
      const { formats } = featuresOf(table)
      if (formats === null) return []
      const map = TableMap.get(table)
      return parseTableFormats(formats).flatMap((format, column) => {
        const cell = format === 'number' ? gridCell(table, row, column) : null
        const pos = cellPosAt(place, row, column)
        // A merged cell is decorated once, from its first slot; the slots it covers add nothing.
        if (!cell || pos === null || isCovered(map, row, column)) return []
        // Header cells and the cursor cell get the plain class without a number, so their own text
        // stays in view.
        const isShown = row >= firstBodyRow(table) && pos !== editingCell
        const text = isShown ? numericCellDisplay(cell, table, column) : null
        const align = cell.firstChild?.attrs.align
        const look =
          text === null
            ? { class: 'note-table-number' }
            : {
                class: 'note-table-number note-table-numfmt',
                'data-num': text,
                'aria-label': text,
                ...(align && { style: `text-align: ${align}` }),
              }
        // A node decoration has to span its node exactly, from before the cell to after it.
        return [Decoration.node(pos, pos + cell.nodeSize, look)]
      })
    },
  }
}
