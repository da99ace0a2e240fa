/*
 * Writes megabytes into a fresh store, with and without a key, and checks that the log reaches the
 * database file through the keeper's worker and not within the write itself.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { LogKeeper } from './log-keeper'
import { openStore } from './open'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-log-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

it.each([
  ['a store', null],
  ['a store with a password', randomBytes(32)],
])('takes in what was written to %s, and no write does', async (_name, key) => {
  const store = openStore(join(folder, 'zelkora.db'), key)
  const keeper = new LogKeeper(error => {
    throw error
  })
  store.keepLogBy(keeper)
  // NOOP only reports the counts and moves no page, so asking doesn't disturb what is measured.
  const pages = () => store.get('PRAGMA wal_checkpoint(NOOP)')
  const write = () =>
    store.write(() => {
      // 11 bytes in UTF-8 times 200,000 is 2.2 MB; five rows make 11 MB, about 2,700 pages of 4
      // KiB.
      const text = 'слово '.repeat(200_000)
      for (let row = 0; row < 5; row++) {
        store.run('REPLACE INTO meta (key, value) VALUES (?, ?)', `${row}`, text)
      }
    })
  write()
  expect(pages()).toMatchObject({ checkpointed: 0 })
  // Returns at once if no run is under way, so the write must have started one.
  await keeper.settle()
  const { log, checkpointed } = pages() as { log: number; checkpointed: number }
  expect(log).toBeGreaterThan(2000)
  expect(checkpointed).toBe(log)
  // The log begins anew.
  store.run("DELETE FROM meta WHERE key = '0'")
  expect(pages()).toMatchObject({ checkpointed: 0 })
  store.close()
})
