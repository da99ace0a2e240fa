import type { SentList } from './recurring'
import type { Repeat } from './repeated-texts'
import type { RowEntry } from './rows'

// How requests, answers and events travel between a page and the backend.
//
// A frame is JSON text. Byte arrays and long texts stand beside it, not in it: the
// message is then binary and holds the length of the JSON (4 bytes, little-endian), the
// JSON `[frame, places]` and all parts one after another. In the frame `null` stands where
// a part belongs, and `places` says where that is. No value needs an escape, so no
// user's text can be taken for one.
//
// A page's body goes as the letters lie in memory, in UTF-16: to escape it, to encode it
// and to undo both takes four times as long. Other long messages are binary as well, since
// browsers take three times as long over the same in a text message.

export type Message = string | Uint8Array

export type Frame =
  | { kind: 'request'; id: number; channel: string; payload?: unknown; repeats?: Repeat[] }
  // `echo` names the answer's fields that hold the same text as in the request: the
  // sender still has it.
  | {
      kind: 'answer'
      id: number
      answer?: unknown
      echo?: string[]
      lists?: SentList[]
      list?: RowEntry[]
    }
  // The first entries of a long list. The answer brings the last ones.
  | { kind: 'part'; id: number; list: RowEntry[] }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'event'; name: string; payload?: unknown }

const ROWS_PER_MESSAGE = 1000

// The messages of a long list, from the JSON texts of its entries. A page reads it in
// pieces: no frame has to wait for all of it.
export function* encodeList(id: number, entries: readonly string[]): Generator<Message> {
  let start = 0
  for (; entries.length - start > ROWS_PER_MESSAGE; start += ROWS_PER_MESSAGE) {
    const part = entries.slice(start, start + ROWS_PER_MESSAGE)
    yield textMessage(`{"kind":"part","id":${id},"list":[${part.join()}]}`)
  }
  yield textMessage(`{"kind":"answer","id":${id},"list":[${entries.slice(start).join()}]}`)
}

// A body of 64 million characters outside Latin takes 128 MB.
export const MAX_MESSAGE_BYTES = 512 * 1024 * 1024

export function encodeFrame(frame: Frame): string | Uint8Array {
  if (!holdsParts(frame)) return textMessage(JSON.stringify(frame))

  const parts: Uint8Array[] = []
  const places: Place[] = []
  const rest = takeParts(frame, [], (part, path) => {
    const isText = typeof part === 'string'
    const bytes = isText ? lettersOf(part) : part
    parts.push(bytes)
    places.push({ path, size: bytes.byteLength, ...(isText && { isText }) })
  })
  return binaryMessage(JSON.stringify([rest, places]), parts)
}

function textMessage(text: string): string | Uint8Array {
  return text.length < LONG_TEXT_CHARS ? text : binaryMessage(`[${text},[]]`, [])
}

// From this length on a text travels beside its frame, and only as far as it is new.
export const LONG_TEXT_CHARS = 8192

function binaryMessage(text: string, parts: readonly Uint8Array[]): Uint8Array {
  const head = new TextEncoder().encode(text)
  const size = parts.reduce((sum, bytes) => sum + bytes.byteLength, 4 + head.byteLength)
  const message = new Uint8Array(size)
  new DataView(message.buffer).setUint32(0, head.byteLength, true)
  message.set(head, 4)
  let offset = 4 + head.byteLength
  for (const bytes of parts) {
    message.set(bytes, offset)
    offset += bytes.byteLength
  }
  return message
}

// Throws on what is no frame.
export function decodeFrame(message: string | Uint8Array): Frame {
  if (typeof message === 'string') return checked(JSON.parse(message))
  const length = new DataView(message.buffer, message.byteOffset, 4).getUint32(0, true)
  let offset = 4 + length
  const [frame, places] = JSON.parse(new TextDecoder().decode(message.subarray(4, offset)))
  for (const { path, size, isText } of places as Place[]) {
    const part = message.subarray(offset, offset + size)
    // A copy of its own: a view would keep the whole message in memory.
    put(frame, path, isText ? letters.decode(part) : new Uint8Array(part))
    offset += size
  }
  return checked(frame)
}

type Path = (string | number)[]

interface Place {
  path: Path
  size: number
  isText?: true
}

// The systems that we run on all keep the lower byte first.
function lettersOf(text: string): Uint8Array {
  const codes = new Uint16Array(text.length)
  for (let at = 0; at < text.length; at++) codes[at] = text.charCodeAt(at)
  return new Uint8Array(codes.buffer)
}

const letters = new TextDecoder('utf-16le', { ignoreBOM: true })

type Part = Uint8Array | string

function isPart(value: unknown): value is Part {
  if (typeof value !== 'string') return value instanceof Uint8Array
  // The decoder would replace half a character.
  return value.length >= LONG_TEXT_CHARS && value.isWellFormed()
}

// Most answers hold none, among them lists of 10,000 records: this pass costs a
// small part of what writing them as text does.
function holdsParts(value: object): boolean {
  if (Array.isArray(value)) return value.some(holdsPart)
  for (const key in value) {
    if (holdsPart((value as Record<string, unknown>)[key])) return true
  }
  return false
}

function holdsPart(value: unknown): boolean {
  return isPart(value) || (isObject(value) && holdsParts(value))
}

// The same value with null for its parts; only what holds some is copied.
function takeParts(value: object, path: Path, take: (part: Part, path: Path) => void): unknown {
  let copy: Record<string, unknown> | undefined
  for (const key in value) {
    // A list is read as a table too, with its indexes as keys.
    const inner = (value as Record<string, unknown>)[key]
    const place = [...path, key]
    let rest = inner
    if (isPart(inner)) {
      take(inner, place)
      rest = null
    } else if (isObject(inner)) {
      rest = takeParts(inner, place, take)
    }
    if (rest === inner) continue
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>
    copy[key] = rest
  }
  return copy ?? value
}

// Follows own fields only: a path from outside must not lead into a prototype.
function put(frame: unknown, path: Path, part: Part): void {
  let target = frame
  for (const [depth, key] of path.entries()) {
    if (!isObject(target) || !Object.hasOwn(target, key)) break
    const fields = target as Record<string | number, unknown>
    if (depth === path.length - 1) {
      fields[key] = part
      return
    }
    target = fields[key]
  }
  throw new Error('A part without a place')
}

function checked(frame: Frame): Frame {
  const { kind } = frame
  const hasId = 'id' in frame && typeof frame.id === 'number'
  if (kind === 'request' && hasId && typeof frame.channel === 'string') return frame
  if (kind === 'answer' && hasId) return frame
  if (kind === 'part' && hasId && Array.isArray(frame.list)) return frame
  if (kind === 'failure' && hasId && typeof frame.message === 'string') return frame
  if (kind === 'event' && typeof frame.name === 'string') return frame
  throw new Error('Not a frame')
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
