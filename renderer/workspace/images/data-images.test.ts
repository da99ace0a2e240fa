// @vitest-environment jsdom
import { describe, expect, it, vi } from 'vitest'
import { normalizeBodyDataImages, type SaveAttachment } from './body-images'
import { isDataImageTooLarge } from './data-image'

/**
 * Only the start of a GIF: the signature, then width 2 and height 1 as two bytes each, the low one
 * first. That is enough to tell the format and the size.
 */
const GIF = `data:image/gif;base64,${btoa('GIF89a\x02\x00\x01\x00\x00\x00')}`
/**
 * Valid base64 that calls itself a PNG, so only a look at the bytes can turn it down.
 */
const TEXT = `data:image/png;base64,${btoa('not a picture at all')}`

describe('pictures in old bodies', () => {
  const save = vi.fn<SaveAttachment>(async (_channel, { itemId }) => ({
    id: 'ab',
    url: `zelkora-attachment://${itemId}/ab.gif`,
  }))

  it('become attachments, and what is no picture stays', async () => {
    // Three pictures, three ways: the first is stored, the second decodes but has no known format,
    // and the third makes `atob` throw on "?".
    const { body, changed } = await normalizeBodyDataImages(
      `<p>а <img src="${GIF}"></p><img src="${TEXT}"><img src="data:image/gif;base64,?">`,
      'n_1',
      save,
    )
    expect(changed).toBe(true)
    expect(body).toBe(
      '<p>а <img src="zelkora-attachment://n_1/ab.gif" data-attachment-id="ab" data-natural-width="2" data-natural-height="1"></p>' +
        `<img src="${TEXT}"><img src="data:image/gif;base64,?">`,
    )
    // One call in all: the two others never reach the store.
    expect(save.mock.calls).toEqual([
      ['attachments:save', { itemId: 'n_1', mime: 'image/gif', bytes: expect.any(Uint8Array) }],
    ])
  })

  it('do not keep a page from opening when they can not be stored', async () => {
    const logged = vi.spyOn(console, 'error').mockReturnValue()
    const body = `<p>а</p><img src="${GIF}">`
    const failing = () => Promise.reject(new Error('На диске нет места'))
    // The only picture fails, so `changed` stays false and the body comes back as it was.
    expect(await normalizeBodyDataImages(body, 'n_1', failing)).toEqual({ body, changed: false })
    expect(logged).toHaveBeenCalled()
  })
})

it('has a limit for the text of a picture', () => {
  const start = 'data:image/png;base64,'
  // The start of the address doesn't count: exactly 34,952,540 characters behind the comma still
  // pass, one more does not.
  expect(isDataImageTooLarge(start + 'A'.repeat(34_952_540))).toBe(false)
  expect(isDataImageTooLarge(start + 'A'.repeat(34_952_541))).toBe(true)
})
