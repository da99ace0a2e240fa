import type { Node } from 'prosemirror-model'

// What stands below the header of a column. It is aligned as a whole or not at all.
export function columnRule(cells: readonly Node[]): string {
  const lines = cells.flatMap(cell => cell.children).filter(line => line.textContent.trim() !== '')
  const [align, ...others] = new Set(lines.map(line => line.attrs.align ?? null))
  if (others.length > 0) return '---'
  return align === 'center' ? ':---:' : align === 'right' ? '---:' : '---'
}
