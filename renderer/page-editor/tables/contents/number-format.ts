import type { Node } from 'prosemirror-model'
import { formatNumericText } from '../../../../shared/cells/grouped-number'
import type { Locale } from '../../../../shared/settings/record'

// Of a cell that holds a plain number and nothing else.
export function numericCellDisplay(cell: Node, locale: Locale): string | null {
  const line = cell.childCount === 1 ? cell.firstChild : null
  const run = line?.type.name === 'paragraph' && line.childCount === 1 ? line.firstChild : null
  if (!run?.isText || run.marks.length > 0) return null
  return formatNumericText(run.text ?? '', locale)
}
