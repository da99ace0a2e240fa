import type { Node } from 'prosemirror-model'
import { formatNumericText } from '../../../../shared/cells/grouped-number'
import { cellText, columnReader } from './cells'

// Of a cell that holds a plain number and nothing else.
export function numericCellDisplay(cell: Node, table: Node, column: number): string | null {
  const line = cell.childCount === 1 ? cell.firstChild : null
  const run = line?.type.name === 'paragraph' && line.childCount === 1 ? line.firstChild : null
  if (!run?.isText || run.marks.length > 0) return null
  return formatNumericText(cellText(cell), columnReader(table, column))
}
