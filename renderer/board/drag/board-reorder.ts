// A drop that leaves the card where it stands.
export function isSameColumnBoardReorderNoop(
  sameColumn: boolean,
  sourceIndex: number,
  insertIndex: number,
  columnTaskCount: number,
): boolean {
  if (!sameColumn || sourceIndex < 0) return false
  return columnTaskCount <= 1 || insertIndex === sourceIndex
}
