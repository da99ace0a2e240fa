import { promisify } from 'node:util'
import {
  type BrotliOptions,
  brotliCompress,
  brotliCompressSync,
  brotliDecompressSync,
  constants,
} from 'node:zlib'

// A text told by another one: in their order, what is new in it, and what it takes from the other
// text, by place and length.
type Part = string | [from: number, length: number]

// How many letters have to agree before they are worth a reference.
const RUN = 24

export function partsOf(text: string, base: string): Part[] {
  const places = placesOf(base)
  const parts: Part[] = []
  let told = 0
  let at = 0
  let hash = hashAt(text, 0)
  while (at + RUN <= text.length) {
    let from = places[slotOf(hash, places)] as number
    if (from >= 0 && isSameRun(text, at, base, from)) {
      let end = at + RUN
      let baseEnd = from + RUN
      while (end < text.length && text.charCodeAt(end) === base.charCodeAt(baseEnd)) {
        end += 1
        baseEnd += 1
      }
      while (at > told && from > 0 && text.charCodeAt(at - 1) === base.charCodeAt(from - 1)) {
        at -= 1
        from -= 1
      }
      if (at > told) parts.push(text.slice(told, at))
      parts.push([from, end - at])
      told = end
      at = end
      hash = hashAt(text, at)
    } else {
      hash = nextHash(hash, text.charCodeAt(at), text.charCodeAt(at + RUN))
      at += 1
    }
  }
  if (told < text.length) parts.push(text.slice(told))
  return parts
}

export function newLetters(parts: readonly Part[]): number {
  return parts.reduce((sum, part) => sum + (typeof part === 'string' ? part.length : 0), 0)
}

export function packParts(parts: readonly Part[]): Buffer {
  return brotliCompressSync(JSON.stringify(parts), LIGHTLY)
}

// Beside the program: a long text takes its time.
export function packWhole(text: string): Promise<Buffer> {
  return compress(JSON.stringify([text]), LIGHTLY)
}

const compress = promisify<string, BrotliOptions, Buffer>(brotliCompress)
const LIGHTLY: BrotliOptions = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }

export function unpackText(packed: Buffer, base: string): string {
  const parts = JSON.parse(brotliDecompressSync(packed).toString()) as Part[]
  return parts
    .map(part => (typeof part === 'string' ? part : base.slice(part[0], part[0] + part[1])))
    .join('')
}

// The beginning of every run that the text can be cut into, by its hash.
function placesOf(text: string): Int32Array {
  const runs = Math.floor(text.length / RUN)
  const places = new Int32Array(2 ** Math.ceil(Math.log2(runs * 2 + 2))).fill(-1)
  // The first of several equal ones stays.
  for (let run = runs - 1; run >= 0; run--) {
    places[slotOf(hashAt(text, run * RUN), places)] = run * RUN
  }
  return places
}

function slotOf(hash: number, places: Int32Array): number {
  return (hash ^ (hash >>> 15)) & (places.length - 1)
}

const FACTOR = 0x01000193
const LAST_FACTOR = Array.from({ length: RUN }).reduce<number>(power => Math.imul(power, FACTOR), 1)

function hashAt(text: string, from: number): number {
  let hash = 0
  for (let at = from; at < from + RUN; at++) {
    hash = (Math.imul(hash, FACTOR) + text.charCodeAt(at)) | 0
  }
  return hash
}

// Of the run that begins one letter later.
function nextHash(hash: number, gone: number, come: number): number {
  return (Math.imul(hash, FACTOR) + come - Math.imul(LAST_FACTOR, gone)) | 0
}

function isSameRun(text: string, at: number, base: string, from: number): boolean {
  for (let step = 0; step < RUN; step++) {
    if (text.charCodeAt(at + step) !== base.charCodeAt(from + step)) return false
  }
  return true
}
