// What differs between two texts, line by line.

export type NoteCodeDiffOp =
  | { type: 'equal' | 'change'; leftLine: number; rightLine: number }
  | { type: 'delete'; leftLine: number }
  | { type: 'insert'; rightLine: number }

// The numbers of the lines that the other text doesn't have, from 1 on, in their order.
export interface NoteCodeLineDiff {
  left: readonly number[]
  right: readonly number[]
}

export const NO_DIFFERENCES: NoteCodeLineDiff = { left: [], right: [] }

// The table that the comparison fills. Beyond it one would wait at every key.
const MAX_CELLS = 4_000_000

// Nothing is marked in texts that are too long to be compared.
export function computeNoteCodeLineDiff(leftText: string, rightText: string): NoteCodeLineDiff {
  const ops = computeDiffOps(splitLines(leftText), splitLines(rightText)) ?? []
  const left: number[] = []
  const right: number[] = []
  for (const op of ops) {
    if (op.type === 'equal') continue
    if (op.type !== 'insert') left.push(op.leftLine + 1)
    if (op.type !== 'delete') right.push(op.rightLine + 1)
  }
  return { left, right }
}

function splitLines(text: string): string[] {
  return text.split(/\r?\n/)
}

// Null: the texts are too long.
export function computeDiffOps(
  leftLines: readonly string[],
  rightLines: readonly string[],
): NoteCodeDiffOp[] | null {
  // Leaving out equal lines at the beginning changes no answer; at the end it would.
  let start = 0
  while (start < leftLines.length && leftLines[start] === rightLines[start]) start += 1
  const [left, right] = numbered(leftLines.slice(start), rightLines.slice(start))
  const [rows, columns] = [left.length + 1, right.length + 1]
  if (rows * columns > MAX_CELLS) return null

  // common[i * columns + j]: how many lines the texts from i and from j on have in common.
  const common = new Uint16Array(rows * columns)
  const at = (i: number, j: number) => common[i * columns + j] as number
  for (let i = left.length - 1; i >= 0; i--) {
    const line = left[i]
    let cell = (i + 1) * columns - 2
    for (let j = right.length - 1; j >= 0; j--, cell--) {
      common[cell] =
        line === right[j]
          ? (common[cell + columns + 1] as number) + 1
          : Math.max(common[cell + columns] as number, common[cell + 1] as number)
    }
  }

  const ops: NoteCodeDiffOp[] = []
  for (let line = 0; line < start; line++) {
    ops.push({ type: 'equal', leftLine: line, rightLine: line })
  }
  let [i, j] = [0, 0]
  while (i < left.length || j < right.length) {
    const [leftLine, rightLine] = [start + i, start + j]
    if (i < left.length && j < right.length && left[i] === right[j]) {
      ops.push({ type: 'equal', leftLine, rightLine })
      i += 1
      j += 1
    } else if (i < left.length && (j === right.length || at(i + 1, j) >= at(i, j + 1))) {
      ops.push({ type: 'delete', leftLine })
      i += 1
    } else {
      const last = ops.at(-1)
      if (last?.type === 'delete') {
        ops[ops.length - 1] = { type: 'change', leftLine: last.leftLine, rightLine }
      } else ops.push({ type: 'insert', rightLine })
      j += 1
    }
  }
  return ops
}

// Equal lines get equal numbers, which compare faster than texts.
function numbered(left: readonly string[], right: readonly string[]): [Uint32Array, Uint32Array] {
  const numbers = new Map<string, number>()
  const numberOf = (line: string) => {
    const known = numbers.get(line) ?? numbers.size
    numbers.set(line, known)
    return known
  }
  return [Uint32Array.from(left, numberOf), Uint32Array.from(right, numberOf)]
}
