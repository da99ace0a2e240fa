/*
 * Checks both directions of an attachment address: building a name and an address, and getting the
 * item and file back out. The reading cases start from an address made by attachmentUrl, so a
 * change to the scheme or layout on one side alone fails here.
 */
import { describe, expect, it } from 'vitest'
import {
  attachmentFilenameFor,
  attachmentHashOf,
  attachmentUrl,
  attachmentUrlOf,
  extractAttachmentRefOccurrences,
  extractAttachmentRefs,
  parseAttachmentUrl,
} from './names'

// The MIME lookup is exact. Capitals or a charset parameter miss the table and end in "bin", like
// an unlisted type.
it.each([
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/PNG', 'bin'],
  ['text/plain; charset=utf-8', 'bin'],
  ['application/octet-stream', 'bin'],
])('names a stored %s ".%s"', (mime, extension) =>
  expect(attachmentFilenameFor('ab12', mime)).toBe(`ab12.${extension}`),
)

it.each([
  ['zelkora-attachment://n_1/ab.png', true],
  ['ZELKORA-ATTACHMENT:n_1/ab.png', true],
  ['https://example.org/ab.png', false],
  ['data:image/png;base64,AA==', false],
  ['', false],
  ['ab.png', false],
])('%s is an attachment: %s', (address, isOne) =>
  expect(attachmentUrlOf(address)).toBe(isOne ? address : null),
)

describe('addresses in texts', () => {
  const url = attachmentUrl('n_1', 'ab.png')

  // URL lowers the scheme and lets the query and fragment be cut off. %zz can't be decoded, so the
  // raw match is kept.
  it.each([
    ['in an attribute', `<img src="${url}"> <b>x</b>`, 'ab.png'],
    ['in a link of Markdown', `![x](${url}) y`, 'ab.png'],
    ['in other letters, with a query', `'ZELKORA-Attachment://n_1/ab.png?x=1#y'`, 'ab.png'],
    ['with an encoded letter', 'zelkora-attachment://n_1/%41b.png', 'Ab.png'],
    ['with a broken code', 'zelkora-attachment://n_1/%zz.png', '%zz.png'],
  ])('finds one %s', (_name, text, filename) =>
    expect(extractAttachmentRefOccurrences(text)).toEqual([{ itemId: 'n_1', filename }]),
  )

  it('gives each once when asked to', () => {
    expect(extractAttachmentRefOccurrences(`${url} ${url}`)).toHaveLength(2)
    expect(extractAttachmentRefs(`${url} ${url} ${url}`)).toHaveLength(1)
  })

  it('reads a whole value more strictly', () => {
    expect(parseAttachmentUrl('zelkora-attachment://n_1/a/%41.png')).toEqual({
      itemId: 'n_1',
      filename: 'a/A.png',
    })
    // The broken code that the search lets through gives null here, and the pattern's anchor
    // refuses even one leading space.
    expect(parseAttachmentUrl('zelkora-attachment://n_1/%zz.png')).toBeNull()
    expect(parseAttachmentUrl(` ${url}`)).toBeNull()
  })
})

it('knows a content hash from other names', () => {
  // The pattern wants exactly 64 hex digits before a dot or the end, so a 65th digit fails.
  const hash = 'ab'.repeat(32)
  expect(attachmentHashOf(`${hash.toUpperCase()}.PNG`)).toBe(hash)
  expect(attachmentHashOf(`../${hash}`)).toBeNull()
  expect(attachmentHashOf(`${hash}0.png`)).toBeNull()
})
