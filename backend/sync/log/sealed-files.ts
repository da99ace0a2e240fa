import {
  createCipheriv,
  createDecipheriv,
  createHash,
  hkdfSync,
  type KeyObject,
  randomBytes,
  sign,
  verify,
} from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'

// A file in the storage: "Z", its kind, the version of its form, 0; which of the fleet's keys it
// is under; 16 random bytes, from which its own key is derived; the content in frames.

export interface Fleet {
  id: string
  // Files are written under the first one, and read under any of them.
  keys: Uint8Array[]
}

export type Opened =
  | { kind: 'whole'; content: Buffer }
  // Half written, damaged, foreign, or in another file's place.
  | { kind: 'broken' }
  // Written by a newer version of this program.
  | { kind: 'newer' }

export type FileKind = 'head' | 'segment' | 'blob' | 'join' | 'key'

const FORM = 1
const KIND_LETTERS: Record<FileKind, string> = {
  head: 'H',
  segment: 'S',
  blob: 'B',
  join: 'J',
  key: 'K',
}
export const HEADER_BYTES = 4
const KEY_ID_BYTES = 8
const SALT_BYTES = 16
const CONTENT_AT = HEADER_BYTES + KEY_ID_BYTES + SALT_BYTES
const FRAME_BYTES = 1024 * 1024
const TAG_BYTES = 16
const SIGNATURE_BYTES = 64

export function sealFile(fleet: Fleet, kind: FileKind, path: string, content: Uint8Array): Buffer {
  return Buffer.concat([...sealedParts(fleet, kind, path, content)])
}

// The same for a long one: between its frames others get their turn.
export async function sealLongFile(
  ...[fleet, kind, path, content]: Parameters<typeof sealFile>
): Promise<Buffer> {
  const file = Buffer.allocUnsafe(sealedLength(content.length))
  let length = 0
  for (const part of sealedParts(fleet, kind, path, content)) {
    length += part.copy(file, length)
    await nextTurn()
  }
  return file
}

function* sealedParts(
  fleet: Fleet,
  kind: FileKind,
  path: string,
  content: Uint8Array,
): Generator<Buffer> {
  const header = headerOf(kind)
  const salt = randomBytes(SALT_BYTES)
  const fleetKey = fleet.keys[0]!
  const key = fileKey(fleetKey, salt)
  yield Buffer.concat([header, keyId(fleetKey), salt])
  for (let number = 0, start = 0; number === 0 || start < content.length; number++) {
    const end = start + FRAME_BYTES
    const cipher = createCipheriv('aes-256-gcm', key, nonce(number, end >= content.length))
    cipher.setAAD(placeOf(fleet, header, path))
    yield cipher.update(content.subarray(start, end))
    // In this mode nothing is left for the end.
    cipher.final()
    yield cipher.getAuthTag()
    start = end
  }
}

export function sealedLength(contentLength: number): number {
  const frames = Math.max(1, Math.ceil(contentLength / FRAME_BYTES))
  return CONTENT_AT + contentLength + frames * TAG_BYTES
}

export function openFile(fleet: Fleet, kind: FileKind, path: string, file: Uint8Array): Opened {
  return wholeOf([...openFrames(fleet, kind, path, file)])
}

// The same for a long one: between its frames others get their turn.
export async function openLongFile(
  ...[fleet, kind, path, file]: Parameters<typeof openFile>
): Promise<Opened> {
  const content = Buffer.allocUnsafe(file.length)
  let length = 0
  for (const frame of openFrames(fleet, kind, path, file)) {
    if (typeof frame === 'string') return { kind: frame }
    length += frame.copy(content, length)
    await nextTurn()
  }
  return { kind: 'whole', content: content.subarray(0, length) }
}

// Whole ones, or at last what is wrong with the file.
type Frame = Buffer | Exclude<Opened['kind'], 'whole'>

function wholeOf(frames: Frame[]): Opened {
  const kind = frames.find(frame => typeof frame === 'string')
  if (kind) return { kind }
  return { kind: 'whole', content: Buffer.concat(frames as Buffer[]) }
}

function* openFrames(
  fleet: Fleet,
  kind: FileKind,
  path: string,
  file: Uint8Array,
): Generator<Frame> {
  const form = formOf(kind, file)
  if (form !== 'known') return yield form
  if (file.length < CONTENT_AT) return yield 'broken'
  const header = file.subarray(0, HEADER_BYTES)
  const usedId = file.subarray(HEADER_BYTES, HEADER_BYTES + KEY_ID_BYTES)
  const fleetKey = fleet.keys.find(key => keyId(key).equals(usedId))
  if (!fleetKey) return yield 'broken'
  const key = fileKey(fleetKey, file.subarray(HEADER_BYTES + KEY_ID_BYTES, CONTENT_AT))
  let start = CONTENT_AT
  for (let number = 0; number === 0 || start < file.length; number++) {
    const end = Math.min(start + FRAME_BYTES + TAG_BYTES, file.length)
    if (end - start < TAG_BYTES) return yield 'broken'
    const decipher = createDecipheriv('aes-256-gcm', key, nonce(number, end === file.length), {
      authTagLength: TAG_BYTES,
    })
    decipher.setAAD(placeOf(fleet, header, path))
    decipher.setAuthTag(file.subarray(end - TAG_BYTES, end))
    try {
      const content = decipher.update(file.subarray(start, end - TAG_BYTES))
      decipher.final()
      yield content
    } catch {
      return yield 'broken'
    }
    start = end
  }
}

// Of a long file, in turns.
export async function hashOf(file: Uint8Array): Promise<string> {
  const hash = createHash('sha256')
  for (let start = 0; start < file.length; start += FRAME_BYTES) {
    hash.update(file.subarray(start, start + FRAME_BYTES))
    await nextTurn()
  }
  return hash.digest('hex')
}

export function signFile(fleet: string, path: string, file: Uint8Array, key: KeyObject): Buffer {
  return Buffer.concat([file, sign(null, signedPart(fleet, path, file), key)])
}

export function isSignedBy(
  fleet: string,
  path: string,
  signed: Uint8Array,
  signer: KeyObject,
): boolean {
  const file = withoutSignature(signed)
  return verify(null, signedPart(fleet, path, file), signer, signed.subarray(file.length))
}

export function withoutSignature(signed: Uint8Array): Uint8Array {
  return signed.subarray(0, Math.max(0, signed.length - SIGNATURE_BYTES))
}

export function headerOf(kind: FileKind): Buffer {
  return Buffer.from([0x5a, KIND_LETTERS[kind].charCodeAt(0), FORM, 0])
}

export function formOf(kind: FileKind, file: Uint8Array): 'known' | 'newer' | 'broken' {
  const header = headerOf(kind)
  if (file.length < HEADER_BYTES) return 'broken'
  if (file[0] !== header[0] || file[1] !== header[1]) return 'broken'
  if (file[2]! > FORM) return 'newer'
  return header.equals(file.subarray(0, HEADER_BYTES)) ? 'known' : 'broken'
}

// Tells nothing about the key.
function keyId(key: Uint8Array): Buffer {
  return createHash('sha256').update('zelkora fleet key').update(key).digest().subarray(0, 8)
}

function fileKey(fleetKey: Uint8Array, salt: Uint8Array): Uint8Array {
  return new Uint8Array(hkdfSync('sha256', fleetKey, salt, 'zelkora sync file', 32))
}

// Frames can't be swapped, and a file can't be cut at the end of one.
function nonce(number: number, isLast: boolean): Buffer {
  const bytes = Buffer.alloc(12)
  bytes.writeUInt8(isLast ? 1 : 0, 7)
  bytes.writeUInt32BE(number, 8)
  return bytes
}

function placeOf(fleet: Fleet, header: Uint8Array, path: string): Buffer {
  return Buffer.concat([header, Buffer.from(JSON.stringify([fleet.id, path]))])
}

function signedPart(fleet: string, path: string, file: Uint8Array): Buffer {
  return Buffer.concat([Buffer.from(JSON.stringify([fleet, path])), file])
}
