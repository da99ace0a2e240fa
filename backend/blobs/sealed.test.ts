/*
 * Runs BlobFiles on real files in a temporary folder, to check that sealed content reads back
 * exactly and that damage is noticed. Each test starts with a new folder and a random key in
 * protection.present; setting that to null makes the same BlobFiles see a store without a
 * password. Tests that change files behind its back find them through fileOf, by the hash that add
 * answers.
 */
import { createHash, randomBytes } from 'node:crypto'
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type Protection, unprotected } from '../keys/protection'
import { BlobFiles, inParts } from './blob-files'

const FRAME = 64 * 1024

let folder: string
let protection: Protection & { present: Buffer | null }
let blobs: BlobFiles
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-sealed-'))
  protection = {
    ...unprotected,
    present: randomBytes(32),
    isProtected: () => protection.present !== null,
    key: () => protection.present,
  }
  blobs = new BlobFiles(folder, protection)
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const add = (bytes: Uint8Array) => blobs.add(inParts(bytes), () => {})
/**
 * Matching by the start of the name finds a file whether or not an extension follows the hash.
 */
const fileOf = (hash: string) =>
  join(folder, readdirSync(folder).find(name => name.startsWith(hash)) ?? '')
async function contentOf(hash: string): Promise<Buffer | null> {
  const content = await blobs.open(hash)
  return content && buffer(content.stream())
}

// The sizes lie around the border of a frame: FRAME + 1 takes two frames, the second with a single
// byte, and 0 takes none.
it.each([0, 1, FRAME - 1, FRAME, FRAME + 1, 5 * FRAME + 7])(
  'gives any part of %i bytes, sealed or open',
  async size => {
    const bytes = randomBytes(size)
    const sealed = await add(bytes)
    if (size > 100)
      expect(readFileSync(fileOf(sealed)).includes(bytes.subarray(50, 90))).toBe(false)
    // Size + 9 asks for more than there is, and gets what subarray would give: everything up to
    // the end.
    const places = [0, 1, 100, FRAME - 1, FRAME, FRAME + 1, 3 * FRAME, size - 1, size, size + 9]
    const check = async () => {
      const content = await blobs.open(sealed)
      expect(content?.size).toBe(size)
      for (const from of places.filter(place => place >= 0)) {
        for (const to of places.filter(place => place >= from)) {
          const part = await content?.read(from, to)
          expect(part?.equals(bytes.subarray(from, to)), `${from} to ${to}`).toBe(true)
        }
      }
      await content?.close()
      expect(await contentOf(sealed)).toEqual(bytes)
    }
    await check()
    protection.present = null
    // Gone before the content is added again, so the second check can't be reading the sealed
    // copy.
    rmSync(fileOf(sealed))
    await add(bytes)
    await check()
  },
)

const HEAD = 128
/**
 * The offsets hit each field of the head in turn, then the first frame, its tag (HEAD + FRAME + 3)
 * and the third frame, which starts at HEAD + 2 * FRAME + 32.
 */
const damages: [string, (path: string, other: string) => void][] = [
  ...[0, 20, 50, 60, 70, 100, HEAD, HEAD + FRAME + 3, HEAD + 2 * FRAME + 40].map(
    (at): [string, (path: string) => void] => [
      `one bit at ${at}`,
      path => {
        const bytes = readFileSync(path)
        bytes[at] = (bytes[at] ?? 0) ^ 1
        writeFileSync(path, bytes)
      },
    ],
  ),
  ...[0, 40, HEAD, HEAD + FRAME + 16, -1].map((end): [string, (path: string) => void] => [
    `cut at ${end}`,
    path => writeFileSync(path, readFileSync(path).subarray(0, end)),
  ]),
  ['something added', path => writeFileSync(path, 'x', { flag: 'a' })],
  [
    'two frames exchanged',
    path => {
      const bytes = readFileSync(path)
      const frame = (index: number) =>
        bytes.subarray(HEAD + index * (FRAME + 16), HEAD + (index + 1) * (FRAME + 16))
      // Both frames are views into the same bytes, so the first needs a real copy before it is
      // overwritten.
      const first = Buffer.from(frame(0))
      frame(1).copy(frame(0))
      first.copy(frame(1))
      writeFileSync(path, bytes)
    },
  ],
  ['another sealed one in its place', (path, other) => copyFileSync(other, path)],
  [
    'an open one in its place',
    path => {
      rmSync(path)
      writeFileSync(path.replace(/\.\w+$/, ''), 'forged')
    },
  ],
]
it.each(damages)('notices %s', async (_name, damage) => {
  const hash = await add(randomBytes(2 * FRAME + 100))
  const other = await add(randomBytes(2 * FRAME + 100))
  blobs.isAllSealed = true
  damage(fileOf(hash), fileOf(other))
  await expect(contentOf(hash)).rejects.toThrow('attachment')
})

it('takes a sealed file that somebody attaches for what it is', async () => {
  const sealed = readFileSync(fileOf(await add(randomBytes(1000))))
  protection.present = null
  // The head inside holds the hash of the 1000 bytes, not of the sealed file, so sealedWith
  // answers null under this new name.
  const hash = await add(sealed)
  protection.present = randomBytes(32)
  const part = join(folder, 'part')
  renameSync(fileOf(hash), part)
  await blobs.takeRestored(new Map([[hash, part]]))
  expect(await contentOf(hash)).toEqual(sealed)
  expect(hash).toBe(createHash('sha256').update(sealed).digest('hex'))
})
