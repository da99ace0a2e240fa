// How the content of an attachment lies in a store with a password.
//
//   mark 16 | name 32 | key's id 8 | length 8 | salt 32 | code 32
//   then frames of 64 KiB, the last one shorter, each with its tag of 16 bytes
//
// The name is the SHA-256 of the content, which the file itself has too. No plain file can begin
// so, not even one that somebody made on purpose: it would hold its own hash. From the salt come
// keys of its own for each file. One of them authenticates the head, and with the name and the
// length in it the whole file; under the other each frame has its number as nonce.
import {
  createCipheriv,
  createDecipheriv,
  createHmac,
  hkdfSync,
  randomBytes,
  timingSafeEqual,
} from 'node:crypto'
import { readSync } from 'node:fs'

// Another layout gets another mark.
const MARK = Buffer.from('zelkora sealed 1')
const NAME_AT = 16
const KEY_ID_AT = 48
const LENGTH_AT = 56
const SALT_AT = 64
const CODE_AT = 96
export const HEAD_BYTES = 128

const FRAME_BYTES = 64 * 1024
const TAG_BYTES = 16
const CIPHER = 'aes-256-gcm'

// What it takes to read the frames of one file.
export interface SealedContent {
  key: Uint8Array
  size: number
  // Damaged frames are read as zeros.
  isLenient?: boolean
}

export class DamagedContent extends Error {}

export function keyIdOf(key: Uint8Array): string {
  return Buffer.from(hkdfSync('sha256', key, '', 'key id', 8)).toString('hex')
}

// Of the first bytes of a file: the id of the key that sealed it. Null: it lies as it is.
export function sealedWith(name: string, head: Buffer): string | null {
  const isSealed =
    head.subarray(0, NAME_AT).equals(MARK) &&
    head.subarray(NAME_AT, KEY_ID_AT).equals(Buffer.from(name, 'hex'))
  return isSealed ? head.toString('hex', KEY_ID_AT, LENGTH_AT) : null
}

export function openHead(
  name: string,
  head: Buffer,
  key: Uint8Array,
  fileBytes: number,
): SealedContent {
  const { frameKey, headKey } = keysOf(key, head.subarray(SALT_AT, CODE_AT))
  const isWhole =
    head.length === HEAD_BYTES &&
    sealedWith(name, head) !== null &&
    timingSafeEqual(codeOf(headKey, head), head.subarray(CODE_AT)) &&
    fileBytes === sealedBytes(Number(head.readBigUInt64BE(LENGTH_AT)))
  if (!isWhole) throw new DamagedContent('The head of a sealed attachment is damaged')
  return { key: frameKey, size: Number(head.readBigUInt64BE(LENGTH_AT)) }
}

function sealedBytes(size: number): number {
  return HEAD_BYTES + size + Math.ceil(size / FRAME_BYTES) * TAG_BYTES
}

// Which bytes of the file hold a part of its content.
export function sealedRange(
  size: number,
  from: number,
  to: number,
): { at: number; length: number } {
  const first = Math.floor(from / FRAME_BYTES)
  const end = Math.min(size, Math.ceil(to / FRAME_BYTES) * FRAME_BYTES)
  const at = sealedBytes(first * FRAME_BYTES)
  return { at, length: sealedBytes(end) - at }
}

// The same part, from those bytes.
export function openRange(content: SealedContent, from: number, to: number, bytes: Buffer): Buffer {
  const { length } = sealedRange(content.size, from, to)
  if (bytes.length !== length) throw new DamagedContent('A sealed attachment was cut')
  const first = Math.floor(from / FRAME_BYTES)
  const frames: Buffer[] = []
  for (let at = 0; at < bytes.length; at += FRAME_BYTES + TAG_BYTES) {
    const frame = bytes.subarray(at, at + FRAME_BYTES + TAG_BYTES)
    frames.push(openFrame(content, first + frames.length, frame))
  }
  const start = first * FRAME_BYTES
  const [only] = frames
  const opened = only && frames.length === 1 ? only : Buffer.concat(frames)
  return opened.subarray(from - start, to - start)
}

// For workers, which have nobody to hold up.
export function readRange(file: number, content: SealedContent, from: number, to: number): Buffer {
  const { at, length } = sealedRange(content.size, from, to)
  const bytes = Buffer.allocUnsafe(length)
  let filled = 0
  while (filled < length) {
    const count = readSync(file, bytes, filled, length - filled, at + filled)
    if (count === 0) break
    filled += count
  }
  return openRange(content, from, to, bytes.subarray(0, filled))
}

// Seals a content piece by piece. Its head comes last and stands first: room is left for it.
export class Sealer {
  private readonly salt = randomBytes(CODE_AT - SALT_AT)
  private readonly keyId: string
  private readonly keys: Keys
  private readonly frame = Buffer.allocUnsafe(FRAME_BYTES)
  private filled = 0
  private frames = 0
  private size = 0

  constructor(key: Uint8Array) {
    this.keyId = keyIdOf(key)
    this.keys = keysOf(key, this.salt)
  }

  push(bytes: Uint8Array): Buffer {
    const sealed: Buffer[] = []
    for (let at = 0; at < bytes.length; ) {
      const piece = bytes.subarray(at, at + FRAME_BYTES - this.filled)
      this.frame.set(piece, this.filled)
      this.filled += piece.length
      at += piece.length
      if (this.filled === FRAME_BYTES) sealed.push(...this.seal())
    }
    this.size += bytes.length
    return Buffer.concat(sealed)
  }

  end(name: string): { head: Buffer; rest: Buffer } {
    const rest = this.filled > 0 ? Buffer.concat(this.seal()) : Buffer.alloc(0)
    const head = Buffer.alloc(HEAD_BYTES)
    MARK.copy(head)
    head.write(name, NAME_AT, 'hex')
    head.write(this.keyId, KEY_ID_AT, 'hex')
    head.writeBigUInt64BE(BigInt(this.size), LENGTH_AT)
    this.salt.copy(head, SALT_AT)
    codeOf(this.keys.headKey, head).copy(head, CODE_AT)
    return { head, rest }
  }

  private seal(): Buffer[] {
    const cipher = createCipheriv(CIPHER, this.keys.frameKey, nonceOf(this.frames))
    const sealed = cipher.update(this.frame.subarray(0, this.filled))
    cipher.final()
    this.frames += 1
    this.filled = 0
    return [sealed, cipher.getAuthTag()]
  }
}

function openFrame({ key, isLenient }: SealedContent, index: number, frame: Buffer): Buffer {
  const end = frame.length - TAG_BYTES
  const decipher = createDecipheriv(CIPHER, key, nonceOf(index), { authTagLength: TAG_BYTES })
  decipher.setAuthTag(frame.subarray(end))
  const content = decipher.update(frame.subarray(0, end))
  try {
    decipher.final()
  } catch (cause) {
    if (isLenient) return Buffer.alloc(end)
    throw new DamagedContent('A part of a sealed attachment is damaged', { cause })
  }
  return content
}

interface Keys {
  frameKey: Buffer
  headKey: Buffer
}

function keysOf(key: Uint8Array, salt: Uint8Array): Keys {
  const keys = Buffer.from(hkdfSync('sha256', key, salt, 'attachment', 64))
  return { frameKey: keys.subarray(0, 32), headKey: keys.subarray(32) }
}

function codeOf(headKey: Buffer, head: Buffer): Buffer {
  return createHmac('sha256', headKey).update(head.subarray(0, CODE_AT)).digest()
}

function nonceOf(index: number): Buffer {
  const nonce = Buffer.alloc(12)
  nonce.writeUIntBE(index, 6, 6)
  return nonce
}
