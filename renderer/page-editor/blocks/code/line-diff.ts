import { stepsBetween } from '../../../../shared/lists/common-order'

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
  const steps = stepsBetween(leftLines, rightLines, MAX_CELLS)
  if (!steps) return null
  const ops: NoteCodeDiffOp[] = []
  let [leftLine, rightLine] = [0, 0]
  for (const step of steps) {
    const last = ops.at(-1)
    if (step === 'equal') ops.push({ type: 'equal', leftLine, rightLine })
    else if (step === 'delete') ops.push({ type: 'delete', leftLine })
    else if (last?.type === 'delete') {
      ops[ops.length - 1] = { type: 'change', leftLine: last.leftLine, rightLine }
    } else ops.push({ type: 'insert', rightLine })
    if (step !== 'insert') leftLine += 1
    if (step !== 'delete') rightLine += 1
  }
  return ops
}
