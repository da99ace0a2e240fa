/*
 * Feeds one mixed command line to readArguments and compares the whole result, then tries a
 * mistyped option.
 */
import { expect, it } from 'vitest'
import { readArguments } from './arguments'

it('reads files from where the user stands, and addresses of our own', () => {
  const texts = [
    '--restore',
    'old.zip',
    'notes/a.md',
    'file:///home/me/b%20c.txt',
    '--home',
    'data',
    'zelkora://p/note/x',
  ]
  expect(readArguments(texts, '/home/me')).toEqual({
    home: '/home/me/data',
    restore: '/home/me/old.zip',
    hasWindow: true,
    capture: false,
    files: ['/home/me/notes/a.md', '/home/me/b c.txt'],
    address: 'zelkora://p/note/x',
  })
  // parseArgs is strict unless told otherwise, so "--hme" throws instead of passing as a file.
  expect(() => readArguments(['--hme', 'x'], '/')).toThrow()
})
