import { parseNumericCell } from '../../../../shared/editor/column-totals'
import { collator } from '../../../../shared/text/collator'

export type SortDirection = 'asc' | 'desc'

const texts = collator(undefined, { numeric: true, sensitivity: 'base' })

// Numbers by their value, however they are written: 900 comes before "4 000 ₽".
export function compareCellText(a: string, b: string, direction: SortDirection): number {
  const [left, right] = [numberOf(a), numberOf(b)]
  const order = left !== null && right !== null ? left - right : texts.compare(a, b)
  return direction === 'asc' ? order : -order
}

function numberOf(text: string): number | null {
  if (text === '') return null
  const value = Number(text)
  return Number.isNaN(value) ? parseNumericCell(text) : value
}

// Up, down, and back to the order of before.
export function nextSortDirection(
  sorted: number | null,
  direction: SortDirection | null,
  clicked: number,
): SortDirection | null {
  if (sorted !== clicked || direction === null) return 'asc'
  return direction === 'asc' ? 'desc' : null
}
