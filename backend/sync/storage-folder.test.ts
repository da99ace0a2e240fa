/*
 * Runs folderStorage against a real temporary folder, made anew before each test and deleted after
 * it. The tests cover overwriting, racing first writes, repeated removal, and the difference
 * between a missing path and a failing one.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { folderStorage } from './storage-folder'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-sync-'))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const textOf = (file: Uint8Array | null) => file && Buffer.from(file).toString()

it('F2: files are written whole, again, once, and removed', async () => {
  const storage = folderStorage(folder)
  expect(await storage.read('logs/a/one')).toBeNull()
  expect(await storage.list('logs/a')).toEqual([])

  await storage.write('logs/a/one', Buffer.from('first'))
  await storage.write('logs/a/one', Buffer.from('second'))
  expect(textOf(await storage.read('logs/a/one'))).toBe('second')
  // The length 6 is that of "second", and a single entry shows that overwriting leaves no second
  // file in the listing.
  expect(await storage.list('logs/a')).toEqual([{ name: 'one', length: 6 }])

  const founders = ['one', 'two', 'three'].map(text =>
    storage.writeIfAbsent('zelkora.json', Buffer.from(text)),
  )
  const isFirst = await Promise.all(founders)
  // The three writes run at once, so the winner isn't fixed; whichever got true must be the one
  // whose text is on disk.
  expect(isFirst.filter(Boolean)).toHaveLength(1)
  const founder = ['one', 'two', 'three'][isFirst.indexOf(true)]
  expect(textOf(await storage.read('zelkora.json'))).toBe(founder)
  expect(await storage.list('')).toEqual([{ name: 'zelkora.json', length: founder?.length }])

  await storage.remove('logs/a/one')
  await storage.remove('logs/a/one')
  expect(await storage.list('logs/a')).toEqual([])
})

it('S3: a storage that fails is not an empty one', async () => {
  const storage = folderStorage(folder)
  // A plain file named heads stands where a folder is expected, so null or an empty list here
  // would pass a failure off as absence.
  await storage.write('heads', Buffer.from('a file where a folder should be'))
  await expect(storage.list('heads')).rejects.toThrow()
  await expect(storage.read('heads/a')).rejects.toThrow()
})
