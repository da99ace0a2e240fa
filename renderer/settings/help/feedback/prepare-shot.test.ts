/*
 * Tests the preparing of a picture without a real canvas. A handmade PNG header stands for the
 * file, and a fake encoder returns blobs of given sizes while it notes each request. The notes
 * show which steps ran and in what order; an empty list proves that a file was refused before the
 * encoder was reached.
 */
import { expect, it, vi } from 'vitest'
import { prepareShot } from './prepare-shot'

const KIB = 1024

/**
 * Only the header is filled in, the rest stays zero. Width goes to byte 16 and height to byte 20,
 * big-endian as DataView writes by default, so bytes must be at least 24.
 */
function png({ width = 640, height = 480, type = 'image/png', bytes = 100 } = {}): Blob {
  const header = new Uint8Array(bytes)
  header.set([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 0, 0, 13, 0x49, 0x48, 0x44, 0x52])
  const view = new DataView(header.buffer)
  view.setUint32(16, width)
  view.setUint32(20, height)
  return new Blob([header], { type })
}

// Writes pictures of these sizes, one after the other, and tells how it was asked.
function encoder(kib: number[], canWrite = 'image/webp image/jpeg') {
  const asked: string[] = []
  const encode = async (step: { maxSide: number; quality: number; type: string }) => {
    // The slice cuts off "image/", so a step reads like "2000 0.85 webp".
    asked.push(`${step.maxSide} ${step.quality} ${step.type.slice(6)}`)
    // Answers as a canvas does: a type it can't write comes back as PNG.
    const type = canWrite.includes(step.type) ? step.type : 'image/png'
    return new Blob([new Uint8Array((kib[asked.length - 1] ?? 0) * KIB)], { type })
  }
  return { asked, encode, toBase64: async () => 'AAAA' }
}

// The sizes are in KiB, one for each call of the encoder. They sit on the border: 600 ends the
// search at once, 601 goes on, and 800 at the last step is still accepted.
it.each<[string, number[], string[]]>([
  ['a small one at the first step', [600], ['2000 0.85 webp']],
  [
    'a large one smaller and smaller',
    [900, 601, 500],
    ['2000 0.85 webp', '2000 0.7 webp', '2000 0.55 webp'],
  ],
  [
    'one that stays large at the last step',
    [999, 999, 999, 999, 800],
    ['2000 0.85 webp', '2000 0.7 webp', '2000 0.55 webp', '1600 0.55 webp', '1200 0.55 webp'],
  ],
])('takes %s', async (_name, sizes, steps) => {
  const tools = encoder(sizes)
  expect(await prepareShot(png(), tools)).toMatchObject({ ok: true, base64: 'AAAA' })
  expect(tools.asked).toEqual(steps)
})

it('goes on in JPEG where WebP can not be written', async () => {
  // The 1 belongs to the PNG that came instead of WebP, and small as it is, it must not be taken.
  // The same step is then repeated in JPEG with 700, and 500 ends it.
  const tools = encoder([1, 700, 500], 'image/jpeg')
  expect(await prepareShot(png(), tools)).toMatchObject({ ok: true, blob: { type: 'image/jpeg' } })
  expect(tools.asked).toEqual(['2000 0.85 webp', '2000 0.85 jpeg', '2000 0.7 jpeg'])
})

it.each<[string, Blob, string]>([
  ['another kind of file', png({ type: 'image/gif' }), 'type'],
  [
    'what only calls itself a picture',
    new Blob(['GIF89a and so on'], { type: 'image/png' }),
    'input',
  ],
  ['one that would fill the memory', png({ width: 16_385, height: 1 }), 'input'],
  ['a huge file', png({ bytes: 32 * KIB * KIB + 1 }), 'input'],
])('refuses %s before it is decoded', async (_name, file, reason) => {
  const tools = encoder([1])
  expect(await prepareShot(file, tools)).toEqual({ ok: false, reason })
  expect(tools.asked).toEqual([])
})

it('says when a picture stays too large or can not be read', async () => {
  const large = encoder([999, 999, 999, 999, 801])
  expect(await prepareShot(png(), large)).toEqual({ ok: false, reason: 'too-big' })
  // prepareShot logs what it catches; this keeps the one expected error out of the test's output.
  vi.spyOn(console, 'error').mockReturnValueOnce()
  const encode = () => Promise.reject(new Error('damaged'))
  const outcome = await prepareShot(png(), { ...large, encode })
  expect(outcome).toEqual({ ok: false, reason: 'encode' })
})
