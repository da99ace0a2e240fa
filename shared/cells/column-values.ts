import type { CellValue } from './cell-value'

type Reading = (value: CellValue | null) => CellValue | null

// Of "1,250" alone nobody knows whether it is more than a thousand. Beside "2,400.50" it is.
// The column is asked for when there is such a cell.
export function readAmong(column: () => Iterable<CellValue | null>): Reading {
  let groupMarks: ReadonlySet<string> | undefined
  return value => {
    if (value?.kind !== 'number' || value.openMark === '') return value
    groupMarks ??= groupMarksOf(column())
    const { openMark, value: size } = value
    if (!groupMarks.has(openMark)) return value
    return { ...value, value: Math.round(size * 1000), fraction: 0, groupMark: openMark }
  }
}

function groupMarksOf(column: Iterable<CellValue | null>): ReadonlySet<string> {
  const marks = new Set<string>()
  for (const value of column) if (value?.kind === 'number') marks.add(value.groupMark)
  return marks
}
