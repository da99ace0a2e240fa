/*
 * Appends a row when the selection touches the table's bottom right corner, and otherwise declines
 * with false.
 */
import { type Command, Selection } from 'prosemirror-state'
import { addRow, isInTable, selectedRect } from 'prosemirror-tables'

// Tab in the last cell goes on in a new row.
export const addRowOnTabAtEnd: Command = (state, dispatch) => {
  if (!isInTable(state)) return false
  const rect = selectedRect(state)
  const isAtEnd = rect.bottom === rect.map.height && rect.right === rect.map.width
  if (!isAtEnd) return false
  if (dispatch) {
    // The old rows end here, so in the changed document the new row opens at this position and one
    // further lies inside it.
    const end = rect.tableStart + rect.table.content.size
    const tr = addRow(state.tr, rect, rect.map.height)
    dispatch(tr.setSelection(Selection.near(tr.doc.resolve(end + 1))).scrollIntoView())
  }
  return true
}
