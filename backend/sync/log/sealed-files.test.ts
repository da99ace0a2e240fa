/*
 * Proves that a sealed file either opens to exactly its content or not at all. Each test seals a
 * buffer in memory, then opens it as it is, cut, altered, or under another path, fleet, kind or
 * signer. No storage is involved, and the tests share one fleet with a random key.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto'
import { expect, it } from 'vitest'
import { isSignedBy, openFile, sealFile, signFile, withoutSignature } from './sealed-files'

const fleet = { id: 'fleet', keys: [randomBytes(32)] }
const MEGABYTE = 1024 * 1024

// The lengths lie around the size of a frame: 0 still makes one empty frame, exactly 1 MiB one
// full frame, and a byte more a second frame with that single byte.
it.each([0, 1, MEGABYTE - 1, MEGABYTE, MEGABYTE + 1, 3 * MEGABYTE])(
  'S4: %i bytes come back as they were, and only whole',
  length => {
    const content = randomBytes(length)
    const file = sealFile(fleet, 'segment', 'logs/a/one', content)
    const opened = openFile(fleet, 'segment', 'logs/a/one', file)
    expect(opened.kind === 'whole' && opened.content.equals(content)).toBe(true)
    // At the end of its first frame too.
    for (const end of [0, 10, 28, 44, 28 + MEGABYTE + 16, file.length - 1]) {
      // Without content the file is 28 + 16 = 44 bytes long, so ending it at 44 would cut nothing
      // off.
      if (end >= file.length) continue
      const cut = openFile(fleet, 'segment', 'logs/a/one', file.subarray(0, end))
      expect(cut).toEqual({ kind: 'broken' })
    }
  },
)

it('S4: a file is refused with any bit changed, in another place, fleet or role', () => {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  const content = Buffer.from('what was written')
  const sealed = sealFile(fleet, 'head', 'heads/a', content)
  const file = signFile(fleet.id, 'heads/a', sealed, privateKey)
  const open = (changed: Uint8Array, path = 'heads/a', key = publicKey, of = fleet) =>
    isSignedBy(of.id, path, changed, key)
      ? openFile(of, 'head', path, withoutSignature(changed)).kind
      : 'broken'
  expect(open(file)).toBe('whole')

  for (let place = 0; place < file.length; place++) {
    const changed = Buffer.from(file)
    changed[place]! ^= 1
    expect(open(changed)).not.toBe('whole')
    const isSealed = place < sealed.length
    if (isSealed) expect(openFile(fleet, 'head', 'heads/a', changed).kind).not.toBe('whole')
  }
  expect(open(file, 'heads/b')).toBe('broken')
  expect(open(file, 'heads/a', publicKey, { ...fleet, id: 'another' })).toBe('broken')
  expect(open(file, 'heads/a', generateKeyPairSync('ed25519').publicKey)).toBe('broken')
  expect(openFile(fleet, 'segment', 'heads/a', sealed).kind).toBe('broken')
})

it('F1: a newer form is told from a damaged file', () => {
  const file = sealFile(fleet, 'segment', 'logs/a/one', Buffer.from('text'))
  // Byte 2 holds the form, which `formOf` compares before any key or tag is tried.
  file[2] = 2
  expect(openFile(fleet, 'segment', 'logs/a/one', file)).toEqual({ kind: 'newer' })
})
