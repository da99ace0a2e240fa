/*
 * Checks the rules by which incoming files are sorted. The table runs classifyIngest on a name, a
 * size and a partial context, mostly at exact size limits, where one byte more changes the
 * outcome. The last test runs planLargeFileOperation and operationFileKind over the same
 * boundaries, so that the question put to the user and the operation then chosen agree.
 */
import { describe, expect, it } from 'vitest'
import {
  classifyIngest,
  type IngestContext,
  operationFileKind,
  planLargeFileOperation,
} from './file-ingest'

const MIB = 1024 * 1024
const GIB = 1024 * MIB

describe('a file becomes', () => {
  it.each<[string, number, Partial<IngestContext>, string]>([
    ['a.png', 25 * MIB, { zone: 'doc-body', source: 'bytes' }, 'image-insert'],
    ['a.png', 25 * MIB + 1, { zone: 'doc-body', source: 'bytes' }, 'refuse-over-copy-cap'],
    ['a.png', 25 * MIB + 1, { zone: 'doc-body' }, 'chip oversized'],
    ['a.bin', 1, { zone: 'doc-body' }, 'chip unknown-type'],
    ['a.excalidraw', 1, { zone: 'doc-body' }, 'chip'],
    ['README', 1, { zone: 'text-page', multi: true }, 'attach-to-page unknown-type'],
    ['a.txt', 1, { zone: 'text-page', pageEmpty: true, multi: true }, 'attach-to-page multi'],
    ['a.txt', 5 * MIB, { zone: 'text-page', pageEmpty: true }, 'load'],
    ['a.txt', 1, { zone: 'text-page' }, 'confirm-replace'],
    ['a.txt', 5 * MIB + 1, { zone: 'text-page', pageEmpty: true }, 'attach-to-page oversized'],
    ['a.svg', 9 * MIB, { zone: 'text-page', pageEmpty: true }, 'attach-to-page'],
    ['a.excalidraw', 10 * MIB, { zone: 'window' }, 'new-diagram'],
    ['a.excalidraw', 10 * MIB + 1, { zone: 'sidebar' }, 'new-container oversized'],
    ['Dockerfile', 5 * MIB, { zone: 'sidebar' }, 'new-text-page'],
    ['a.md', 5 * MIB + 1, { zone: 'window' }, 'new-container oversized'],
    ['a.JPG', 1, { zone: 'window' }, 'new-container'],
    ['a.pdf', 1, { zone: 'window' }, 'new-container unknown-type'],
  ])('%s of %i bytes, %o: %s', (name, size, context, expected) => {
    // A row names only what differs from a single file with a disk grant dropped on the window.
    const { kind, reason } = classifyIngest(
      { name, size },
      { zone: 'window', source: 'disk-grant', multi: false, ...context },
    )
    // A missing reason is filtered out, so a bare "chip" also asserts that no reason was given.
    expect([kind, reason].filter(Boolean).join(' ')).toBe(expected)
  })
})

it('asks about large files on disk only, and links the largest ones in any case', () => {
  const file = (size: number, hasPath = true) => ({ name: 'a', size, hasPath })
  const prompt = 100 * MIB
  // One file is a byte too small and the other has no path, so neither needs a question.
  expect(planLargeFileOperation([file(prompt - 1), file(prompt, false)], prompt)).toBeNull()
  // Both bounds of the choice are inclusive: exactly the prompt size asks, exactly one GiB still
  // asks, one byte more is linked.
  expect(planLargeFileOperation([file(prompt), file(GIB), file(GIB + 1), file(1)], prompt)).toEqual(
    {
      info: { count: 1, totalSize: 1 },
      choice: { count: 2, totalSize: prompt + GIB },
      linkOnly: { count: 1, totalSize: GIB + 1 },
    },
  )
  // The answer "copy" decides only the middle size; the largest is linked despite it.
  const kinds = [prompt - 1, prompt, GIB + 1].map(size => operationFileKind(size, prompt, 'copy'))
  expect(kinds).toEqual(['copy', 'copy', 'link'])
  expect(() => operationFileKind(prompt, prompt, null)).toThrow('без решения')
})
