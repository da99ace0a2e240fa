// Tells pictures by their first bytes and reads their size there, without decoding them.
// Names and headers of files and answers are never trusted for it.

import { MAX_RASTER_AREA_PX, MAX_RASTER_SIDE_PX } from '../limits'

export type RasterFormat = 'png' | 'jpeg' | 'gif' | 'webp' | 'avif'

export interface PixelSize {
  width: number
  height: number
}

export const RASTER_MIME: Record<RasterFormat, string> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  avif: 'image/avif',
}

export function sniffRasterFormat(bytes: Uint8Array): RasterFormat | null {
  if (bytes.length < 12) return null
  const start = textAt(bytes, 0, 12)
  if (start.startsWith('\x89PNG\r\n\x1a\n')) return 'png'
  if (start.startsWith('\xff\xd8\xff')) return 'jpeg'
  if (/^GIF8[79]a/.test(start)) return 'gif'
  if (/^RIFF.{4}WEBP/s.test(start)) return 'webp'
  if (/^.{4}ftypavi[fs]/s.test(start)) return 'avif'
  return null
}

// Null also for a header that is cut off or names an empty picture.
export function rasterDimensions(bytes: Uint8Array): PixelSize | null {
  const format = sniffRasterFormat(bytes)
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const size = format && readers[format](bytes, view)
  return size && size.width > 0 && size.height > 0 ? size : null
}

// A small file can name a size that would fill the memory once it is decoded.
export function rasterWithinLimits({ width, height }: PixelSize): boolean {
  return (
    width <= MAX_RASTER_SIDE_PX &&
    height <= MAX_RASTER_SIDE_PX &&
    width * height <= MAX_RASTER_AREA_PX
  )
}

type Reader = (bytes: Uint8Array, view: DataView) => PixelSize | null

const readers: Record<RasterFormat, Reader> = {
  png(bytes, view) {
    if (bytes.length < 24 || textAt(bytes, 12, 4) !== 'IHDR') return null
    return { width: view.getUint32(16), height: view.getUint32(20) }
  },

  // Segments follow one another up to the frame header, which has the size.
  jpeg(_bytes, view) {
    let offset = 2
    while (offset + 9 < view.byteLength) {
      if (view.getUint8(offset) !== 0xff) return null
      const marker = view.getUint8(offset + 1)
      if (marker >= 0xd0 && marker <= 0xd9) {
        offset += 2
        continue
      }
      const length = view.getUint16(offset + 2)
      if (length < 2) return null
      if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
        return { width: view.getUint16(offset + 7), height: view.getUint16(offset + 5) }
      }
      offset += 2 + length
    }
    return null
  },

  gif: (_bytes, view) => ({ width: view.getUint16(6, true), height: view.getUint16(8, true) }),

  webp(bytes, view) {
    const chunk = textAt(bytes, 12, 4)
    if (chunk === 'VP8X' && bytes.length >= 30) {
      const side = (offset: number) =>
        1 + view.getUint16(offset, true) + view.getUint8(offset + 2) * 0x10000
      return { width: side(24), height: side(27) }
    }
    if (chunk === 'VP8 ' && bytes.length >= 30 && textAt(bytes, 23, 3) === '\x9d\x01\x2a') {
      return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff }
    }
    if (chunk === 'VP8L' && bytes.length >= 25 && bytes[20] === 0x2f) {
      const sides = view.getUint32(21, true)
      return { width: (sides & 0x3fff) + 1, height: ((sides >>> 14) & 0x3fff) + 1 }
    }
    return null
  },

  // The box stands somewhere among others near the beginning.
  avif(bytes, view) {
    for (let offset = 0; offset + 16 <= bytes.length; offset++) {
      if (bytes[offset] === 0x69 && textAt(bytes, offset, 4) === 'ispe') {
        return { width: view.getUint32(offset + 8), height: view.getUint32(offset + 12) }
      }
    }
    return null
  },
}

function textAt(bytes: Uint8Array, offset: number, length: number): string {
  return String.fromCharCode(...bytes.subarray(offset, offset + length))
}
