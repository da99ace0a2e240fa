import { buffer } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { crc32, createDeflate, inflate } from 'node:zlib'

// PNG pictures of one width, one below the other, as a single one. Their rows stay as they are
// packed: only the first of each leans on the row above it, which was none.
export async function joinPictures(strips: readonly Uint8Array[]): Promise<Uint8Array> {
  const [first] = strips
  if (!first || strips.length === 1) return first ?? new Uint8Array()
  const header = Buffer.from(chunksOf(first).find(({ type }) => type === 'IHDR')?.content ?? [])
  const bytesPerPixel = header[COLOUR_TYPE] === WITH_ALPHA ? 4 : 3
  const rowBytes = 1 + header.readUInt32BE(0) * bytesPerPixel

  const packed = createDeflate()
  const whole = buffer(packed)
  let height = 0
  for (const strip of strips) {
    const content = chunksOf(strip).filter(({ type }) => type === 'IDAT')
    const rows = await unpack(Buffer.concat(content.map(chunk => chunk.content)))
    freeFirstRow(rows.subarray(0, rowBytes), bytesPerPixel)
    height += rows.length / rowBytes
    if (!packed.write(rows)) await new Promise(resolve => packed.once('drain', resolve))
  }
  packed.end()
  header.writeUInt32BE(height, 4)
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', await whole),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

const unpack = promisify<Uint8Array, Buffer>(inflate)

const SIGNATURE = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const COLOUR_TYPE = 9
const WITH_ALPHA = 6

function chunksOf(png: Uint8Array): { type: string; content: Uint8Array }[] {
  const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength)
  const chunks = []
  for (let at = SIGNATURE.length; at < bytes.length; ) {
    const length = bytes.readUInt32BE(at)
    const type = bytes.toString('latin1', at + 4, at + 8)
    chunks.push({ type, content: bytes.subarray(at + 8, at + 8 + length) })
    at += length + 12
  }
  return chunks
}

function chunk(type: string, content: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), content])
  const frame = Buffer.alloc(body.length + 8)
  frame.writeUInt32BE(content.length, 0)
  body.copy(frame, 4)
  frame.writeUInt32BE(crc32(body), body.length + 4)
  return frame
}

// The first byte says how the others are told from their neighbours. Below an empty row "up" is
// "as it is" and "nearest" is "left"; an average has to be reckoned out.
function freeFirstRow(row: Buffer, bytesPerPixel: number): void {
  const [asItIs, left, up, average, nearest] = [0, 1, 2, 3, 4]
  if (row[0] === up) row[0] = asItIs
  if (row[0] === nearest) row[0] = left
  if (row[0] !== average) return
  row[0] = asItIs
  for (let at = 1 + bytesPerPixel; at < row.length; at++) {
    row[at] = (row[at] ?? 0) + ((row[at - bytesPerPixel] ?? 0) >> 1)
  }
}
