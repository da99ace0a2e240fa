/*
 * Encrypts content into a file bound to its fleet, kind and path, and opens it again. Sealing and
 * opening walk the same frames with AES-256-GCM and have to agree on key, nonce and additional
 * data, or the tag fails. Signing appends a signature to a sealed file, and opening a signed one
 * checks that before it decrypts the rest. A file that fails these checks comes back as a kind of
 * result instead of an exception.
 */
import {
  createCipheriv,
  createDecipheriv,
  hkdfSync,
  type KeyObject,
  randomBytes,
  sign,
  verify,
} from 'node:crypto'

// A file in the storage: "Z", its kind, the version of its form, 0; 16 random bytes, from which
// its own key is derived; the content in frames. A head ends with its device's signature.

export interface Fleet {
  id: string
  key: Uint8Array
}

export type Opened =
  | { kind: 'whole'; content: Buffer }
  // Half written, damaged, foreign, or in another file's place.
  | { kind: 'broken' }
  // Written by a newer version of this program.
  | { kind: 'newer' }

export type FileKind = 'head' | 'segment'

const FORM = 1
const KIND_LETTERS: Record<FileKind, string> = { head: 'H', segment: 'S' }
const HEADER_BYTES = 4
const SALT_BYTES = 16
const FRAME_BYTES = 1024 * 1024
const TAG_BYTES = 16
const SIGNATURE_BYTES = 64

export function sealFile(fleet: Fleet, kind: FileKind, path: string, content: Uint8Array): Buffer {
  const header = headerOf(kind)
  const salt = randomBytes(SALT_BYTES)
  const key = fileKey(fleet, salt)
  const parts = [header, salt]
  // Empty content still gets one frame, so that its tag vouches for the empty file: 4 + 16 + 16 =
  // 36 bytes. Content of exactly 1 MiB gets one frame too, marked as the last.
  for (let number = 0, start = 0; number === 0 || start < content.length; number++) {
    const end = start + FRAME_BYTES
    const cipher = createCipheriv('aes-256-gcm', key, nonce(number, end >= content.length))
    cipher.setAAD(placeOf(fleet, header, path))
    parts.push(cipher.update(content.subarray(start, end)), cipher.final(), cipher.getAuthTag())
    start = end
  }
  return Buffer.concat(parts)
}

export function openFile(fleet: Fleet, kind: FileKind, path: string, file: Uint8Array): Opened {
  const form = formOf(kind, file)
  if (form !== 'known') return { kind: form }
  const header = file.subarray(0, HEADER_BYTES)
  const key = fileKey(fleet, file.subarray(HEADER_BYTES, HEADER_BYTES + SALT_BYTES))
  const frames: Buffer[] = []
  let start = HEADER_BYTES + SALT_BYTES
  do {
    const end = Math.min(start + FRAME_BYTES + TAG_BYTES, file.length)
    // Each frame needs at least its tag, so a file that ends after the salt is broken, not empty.
    if (end - start < TAG_BYTES) return { kind: 'broken' }
    const decipher = createDecipheriv(
      'aes-256-gcm',
      key,
      nonce(frames.length, end === file.length),
      { authTagLength: TAG_BYTES },
    )
    decipher.setAAD(placeOf(fleet, header, path))
    decipher.setAuthTag(file.subarray(end - TAG_BYTES, end))
    try {
      // `final` throws when the tag doesn't fit, so no frame is kept before it is verified, and
      // one bad frame discards the whole file.
      frames.push(
        Buffer.concat([decipher.update(file.subarray(start, end - TAG_BYTES)), decipher.final()]),
      )
    } catch {
      return { kind: 'broken' }
    }
    start = end
  } while (start < file.length)
  return { kind: 'whole', content: Buffer.concat(frames) }
}

export function signFile(fleet: Fleet, path: string, file: Uint8Array, key: KeyObject): Buffer {
  return Buffer.concat([file, sign(null, signedPart(fleet, path, file), key)])
}

export function openSigned(
  fleet: Fleet,
  kind: FileKind,
  path: string,
  signed: Uint8Array,
  signer: KeyObject,
): Opened {
  const form = formOf(kind, signed)
  if (form !== 'known') return { kind: form }
  const end = signed.length - SIGNATURE_BYTES
  if (end < 0) return { kind: 'broken' }
  const file = signed.subarray(0, end)
  const isSigned = verify(null, signedPart(fleet, path, file), signer, signed.subarray(end))
  // What is left is checked for its form again: of 70 signed bytes 6 remain, too few for header
  // and salt.
  return isSigned ? openFile(fleet, kind, path, file) : { kind: 'broken' }
}

function headerOf(kind: FileKind): Buffer {
  return Buffer.from([0x5a, KIND_LETTERS[kind].charCodeAt(0), FORM, 0])
}

function formOf(kind: FileKind, file: Uint8Array): 'known' | 'newer' | 'broken' {
  const header = headerOf(kind)
  if (file.length < HEADER_BYTES + SALT_BYTES) return 'broken'
  if (file[0] !== header[0] || file[1] !== header[1]) return 'broken'
  // Has to come before the comparison of the whole header, which would call a newer form broken.
  if (file[2]! > FORM) return 'newer'
  return header.equals(file.subarray(0, HEADER_BYTES)) ? 'known' : 'broken'
}

function fileKey(fleet: Fleet, salt: Uint8Array): Uint8Array {
  // A fresh salt gives each file its own key, which is why nonces can simply count from 0 in each.
  return new Uint8Array(hkdfSync('sha256', fleet.key, salt, 'zelkora sync file', 32))
}

// Frames can't be swapped, and a file can't be cut at the end of one.
function nonce(number: number, isLast: boolean): Buffer {
  // Byte 7 marks the last frame and bytes 8 to 11 hold the number: a second and last frame has 1
  // in byte 7 and 1 in byte 11.
  const bytes = Buffer.alloc(12)
  bytes.writeUInt8(isLast ? 1 : 0, 7)
  bytes.writeUInt32BE(number, 8)
  return bytes
}

function placeOf(fleet: Fleet, header: Uint8Array, path: string): Buffer {
  // As JSON, id and path can't run into each other: "a" and "bc" differ from "ab" and "c".
  return Buffer.concat([header, Buffer.from(JSON.stringify([fleet.id, path]))])
}

function signedPart(fleet: Fleet, path: string, file: Uint8Array): Buffer {
  return Buffer.concat([Buffer.from(JSON.stringify([fleet.id, path])), file])
}
