/*
 * Checks which line numbers are reported on each side, how single steps are paired into changes,
 * and where the size limit stops the work.
 */
import { expect, it } from 'vitest'
import { computeDiffOps, computeNoteCodeLineDiff } from './line-diff'

const lines = (text: string) => text.split('').join('\n')

it.each([
  ['equal texts', lines('abc'), lines('abc'), [], []],
  ['one changed line', lines('abc'), lines('axc'), [2], [2]],
  ['nothing in common', lines('ab'), lines('xy'), [1, 2], [1, 2]],
  ['a line break at the end', 'a\n', 'a', [2], []],
  ['blanks at the end of a line', 'a ', 'a', [1], [1]],
  ['line breaks of Windows', 'a\r\nb', 'a\nb', [], []],
  ['an empty half', 'a', '\n\n', [1], [1, 2, 3]],
  ['a line that has moved', lines('abcd'), lines('bcda'), [1], [4]],
])('finds the lines that differ: %s', (_name, leftText, rightText, left, right) => {
  expect(computeNoteCodeLineDiff(leftText, rightText)).toEqual({ left, right })
})

it('pairs a deleted line with the line that follows in its place', () => {
  const types = (left: string, right: string) =>
    computeDiffOps([...left], [...right])?.map(({ type }) => type)
  // The steps are two deletions and two insertions. The first insertion turns the deletion just
  // before it into a change; the second finds a change there and stays an insertion.
  expect(types('ab', 'xy')).toEqual(['delete', 'change', 'insert'])
  expect(types('aab', 'ab')).toEqual(['equal', 'delete', 'equal'])
})

it('marks nothing in texts that would take too long', () => {
  const text = (count: number, mark: string) =>
    Array.from({ length: count }, (_, line) => `${mark}${line}`).join('\n')
  // 3000 × 3000 cells exceed the limit of 4,000,000. The 20,000 shared lines below still get
  // through, so they can't be counted in full.
  expect(computeNoteCodeLineDiff(text(3000, 'a'), text(3000, 'b')).left).toEqual([])
  const shared = text(20_000, 'a')
  expect(computeNoteCodeLineDiff(`${shared}\nx`, `${shared}\ny`).left).toEqual([20_001])
})
