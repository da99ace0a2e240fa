/*
 * Builds tiny picture headers byte by byte and checks which format is recognised and which size is
 * read from them. The helpers put together only the bytes that the readers look at, mostly for 640
 * × 480, so no real picture files are needed. A known format with an unreadable size keeps its
 * format but gives null for the size.
 */
import { expect, it } from 'vitest'
import { rasterDimensions, rasterWithinLimits, sniffRasterFormat } from './raster'

// Text stands for its own bytes, numbers for one byte each.
function bytes(...parts: (string | number)[]): Uint8Array {
  return Uint8Array.from(
    parts.flatMap(part =>
      typeof part === 'number' ? [part] : [...part].map(letter => letter.charCodeAt(0)),
    ),
  )
}

const PNG = [0x89, 'PNG\r\n', 0x1a, '\n'] as const
/**
 * Four bytes, highest first: 640 becomes 0, 0, 2, 128.
 */
const side = (pixels: number) => [0, 0, pixels >> 8, pixels & 0xff] as const
const png = (width: number) => bytes(...PNG, 0, 0, 0, 13, 'IHDR', ...side(width), ...side(480))
/**
 * This marker lies in the range of frame markers but is none. Its length 4 counts its own two
 * bytes, so the reader moves on by six.
 */
const huffmanTable = [0xff, 0xc4, 0, 4, 1, 2]
/**
 * Height comes before width: 1, 224 is 480 and 2, 128 is 640.
 */
const frame = (marker: number) => [0xff, marker, 0, 17, 8, 1, 224, 2, 128, 3, 0, 0, 0]
const webp = (...chunk: (string | number)[]) => bytes('RIFF', 0, 0, 0, 0, 'WEBP', ...chunk)

// WebP stores its numbers lowest byte first. With VP8X the sides are stored less one: 127 + 2 ×
// 256 + 1 = 640. In the plain kind the top two bits are no part of the size: 0x4280 & 0x3fff =
// 640.
it.each([
  ['a PNG', png(640), 'png', [640, 480]],
  ['a PNG without width', png(0), 'png', null],
  ['a cut off PNG', png(640).slice(0, 23), 'png', null],
  ['less than any header', png(640).slice(0, 11), null, null],
  ['a JPEG', bytes(0xff, 0xd8, ...frame(0xc0)), 'jpeg', [640, 480]],
  [
    'a progressive JPEG behind another segment',
    bytes(0xff, 0xd8, ...huffmanTable, ...frame(0xc2)),
    'jpeg',
    [640, 480],
  ],
  ['a JPEG that ends early', bytes(0xff, 0xd8, ...huffmanTable, 0xff, 0xc2, 0, 17), 'jpeg', null],
  [
    'a JPEG segment without length',
    bytes(0xff, 0xd8, 0xff, 0xe0, ...side(0), 0, 0, 0, 0),
    'jpeg',
    null,
  ],
  ['a GIF', bytes('GIF89a', 128, 2, 224, 1, 0, 0), 'gif', [640, 480]],
  [
    'a WebP with features',
    webp('VP8X', 0, 0, 0, 0, 0, 0, 0, 0, 127, 2, 0, 223, 1, 0),
    'webp',
    [640, 480],
  ],
  [
    'a plain WebP',
    webp('VP8 ', 0, 0, 0, 0, 0, 0, 0, 0x9d, 1, 0x2a, 128, 0x42, 224, 1),
    'webp',
    [640, 480],
  ],
  ['a lossless WebP of one pixel', webp('VP8L', 0, 0, 0, 0, 0x2f, 0, 0, 0, 0), 'webp', [1, 1]],
  ['a WebP of an unknown kind', webp('ANIM', ...Array(20).fill(1)), 'webp', null],
  [
    'an AVIF',
    bytes(0, 0, 0, 28, 'ftypavif', 'iiii', 'ispe', 0, 0, 0, 0, ...side(640), ...side(480)),
    'avif',
    [640, 480],
  ],
  ['a text', bytes('GIF is the name of a format'), null, null],
])('%s', (_name, file, format, size) => {
  expect(sniffRasterFormat(file)).toBe(format)
  expect(rasterDimensions(file)).toEqual(size && { width: size[0], height: size[1] })
})

it('takes no picture that would fill the memory', () => {
  // The square has 64,000,000 pixels, the other 67,108,864 and a side more than twice as long.
  // Going over one limit is enough to be refused.
  expect(rasterWithinLimits({ width: 8000, height: 8000 })).toBe(true)
  expect(rasterWithinLimits({ width: 16_384, height: 4096 })).toBe(false)
})
