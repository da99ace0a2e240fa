import { describe, expect, it } from 'vitest'
import { buildClipboardFingerprintBytes, clipboardSnapshotHash } from './clipboard'

const none = { html: null, text: null, image: null }

describe('the fingerprint', () => {
  it.each([
    ['text only', { ...none, text: 'abc' }, '-:3:abc-:'],
    ['bytes, not letters', { ...none, text: 'é' }, '-:2:é-:'],
    ['line ends of any system', { ...none, html: 'a\r\nb\rc' }, '5:a\nb\nc-:-:'],
    ['an empty text is no missing one', { ...none, text: '' }, '-:0:-:'],
    ['an image', { ...none, image: { width: 800, height: 600 } }, '-:-:13:image:800x600'],
  ])('%s', (_name, reps, expected) => {
    expect(new TextDecoder().decode(buildClipboardFingerprintBytes(reps))).toBe(expected)
  })

  it('is the SHA-256 of these bytes in lower-case hexadecimal', async () => {
    // printf -- '-:3:abc-:' | sha256sum
    expect(await clipboardSnapshotHash({ ...none, text: 'abc' })).toBe(
      '4417f3978b5d89d405168f1d1f402b1fe4aa6285a4c704da9175fd2bc00f0032',
    )
  })
})
