/*
 * Tests what `openStore` does with files in every sort of state: newer, damaged, cut short,
 * read-only, older, or left with a log by a crash. A test usually builds a store at `path`, closes
 * it, spoils or swaps the files on disk, and opens it again to compare rows or raw bytes. `change`
 * edits without going through the store, and `takeElsewhere` plays a second program. Closing
 * before the files are touched matters, except where a test copies the log from a store that is
 * still open.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  copyFileSync,
  existsSync,
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { connect, type DatabaseKey } from './connect'
import { migrations } from './migrations'
import { openStore, type StoreError } from './open'

let folder: string
let path: string

// Each test gets its own folder, so fixed names such as `killed.db` cannot meet the leavings of
// another test.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-store-'))
  path = join(folder, 'zelkora.db')
})

afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Opens `path` with the bare driver and no key, so neither the version check nor the migrations
 * run. It creates the file if there is none.
 */
function change(edit: (db: Database.Database) => void): void {
  const db = new Database(path)
  edit(db)
  db.close()
}

// Another program that gets the whole file deletes the log when it closes it. Those with an older SQLite
// try that whenever they have read something.
function takeElsewhere(path: string): void {
  const take = `const db = new (require('better-sqlite3-multiple-ciphers'))(process.argv[1], { timeout: 0 })
    db.pragma('locking_mode = EXCLUSIVE')
    db.pragma('user_version')`
  // Piping makes the child's error output part of the thrown message, where a test looks for
  // "database is locked".
  execFileSync(process.execPath, ['-e', take, path], { stdio: 'pipe' })
}

it.each<[string, StoreError['kind'], () => void]>([
  ['a newer version wrote', 'newer', () => change(db => db.pragma('user_version = 999'))],
  ['is no database', 'damaged', () => writeFileSync(path, 'Дневник\n'.repeat(1000))],
  [
    'is damaged inside',
    'damaged',
    () => {
      // Bytes 8192 to 122879 are overwritten, so the header stays valid and the damage lies
      // further in. `fill` throws if the file is shorter than 30 * 4096 bytes.
      const bytes = readFileSync(path)
      writeFileSync(path, bytes.fill(0xa5, 2 * 4096, 30 * 4096))
    },
  ],
  [
    'was cut short',
    'damaged',
    () => writeFileSync(path, readFileSync(path).subarray(0, 5 * 4096 + 100)),
  ],
])('refuses a file that %s, and leaves it as it is', (_name, kind, spoil) => {
  openStore(path).close()
  spoil()
  // Read after the spoiling, since it is the spoiled file that must stay untouched.
  const before = readFileSync(path)
  expect(() => openStore(path)).toThrow(expect.objectContaining({ kind }))
  expect(readFileSync(path).equals(before)).toBe(true)
})

it('goes on with the log that a kill left, and changes no copy that shares it', () => {
  const killed = join(folder, 'killed.db')
  const copy = join(folder, 'copy')
  const store = openStore(path)
  store.write(() => store.run(`INSERT INTO templates VALUES ('t', 'Встреча', '', '2026-01-01')`))
  // Copied while the store is open, because closing it would normally fold the log into the
  // database and delete it.
  for (const end of ['', '-wal']) copyFileSync(path + end, killed + end)
  store.close()
  // A hard link shares its content with the log, so writing into that log in place would show in
  // `copy`.
  linkSync(`${killed}-wal`, copy)
  const before = readFileSync(copy)

  const next = openStore(killed)
  expect(next.get('SELECT name FROM templates')).toEqual({ name: 'Встреча' })
  next.write(() => next.run('DELETE FROM templates'))
  next.close()
  expect(readFileSync(copy).equals(before)).toBe(true)
})

describe('a log that a crash left', () => {
  // These are functions because `folder` is only set once a test starts, after this block has run.
  const killed = () => join(folder, 'killed.db')
  const monday = () => join(folder, 'monday.db')

  // On Monday the store holds one template, on Tuesday hundreds. What came last lies in the log.
  function crash(key: DatabaseKey, change: string): Buffer {
    // Each text is longer than a 4096-byte page: "Tuesday" 999 times makes 6993 bytes. The ids
    // count from 0, so the last of 300 is `Tuesday299`.
    const write = (name: string, count: number) => {
      const store = openStore(path, key)
      store.write(() => {
        for (let number = 0; number < count; number++) {
          const text = name.repeat(999)
          store.run('INSERT INTO templates VALUES (?, ?, ?, ?)', name + number, name, text, '')
        }
      })
      store.close()
    }
    write('Monday', 1)
    copyFileSync(path, monday())
    write('Tuesday', 300)
    const store = openStore(path, key)
    store.write(() => store.run(change))
    for (const end of ['', '-wal']) copyFileSync(path + end, killed() + end)
    store.close()
    return readFileSync(`${killed()}-wal`)
  }

  it.each<[string, DatabaseKey, string]>([
    ['with many pages', null, 'DELETE FROM templates WHERE rowid % 2'],
    ['with one page', null, "UPDATE templates SET name = 'x' WHERE id = 'Tuesday299'"],
    ['with a password', Buffer.alloc(32, 7), 'DELETE FROM templates WHERE rowid % 2'],
  ])(
    '%s is kept out of another file that was put there, and stays beside it',
    (_name, key, change) => {
      const log = crash(key, change)
      // Monday's file now lies beside Tuesday's log. Applying that log would mix pages of two
      // different states.
      copyFileSync(monday(), killed())
      const store = openStore(killed(), key)
      expect(store.all('SELECT name FROM templates')).toEqual([{ name: 'Monday' }])
      store.close()
      const [kept = ''] = readdirSync(folder).filter(name => name.startsWith('killed.db.former-'))
      expect(readFileSync(join(folder, kept)).equals(log)).toBe(true)
    },
  )

  it('is taken in by its own file, also if that is damaged somewhere', () => {
    crash(null, "UPDATE templates SET name = 'last' WHERE id = 'Monday0'")
    const bytes = readFileSync(killed())
    const found = bytes.indexOf('TuesdayTuesday', bytes.length / 2)
    // Blanks the one page that holds the match: found at 1000000, it starts at 999424 and ends
    // before 1003520.
    writeFileSync(killed(), bytes.fill(0, found - (found % 4096), found - (found % 4096) + 4096))
    const store = openStore(killed())
    expect(store.get("SELECT name FROM templates WHERE id = 'Monday0'")).toEqual({ name: 'last' })
    store.close()
  })
})

// Nothing is write-protected for an administrator.
it.skipIf(process.getuid?.() === 0)('refuses a file that can only be read', () => {
  openStore(path).close()
  chmodSync(path, 0o400)
  expect(() => openStore(path)).toThrow(expect.objectContaining({ kind: 'read-only' }))
})

it('brings an older store up to date and keeps a copy of it alone', () => {
  // Runs the first two migrations only and records 2 as the version, so the remaining steps are
  // left to `openStore`.
  change(db => {
    for (const step of migrations.slice(0, 2)) db.exec(step)
    db.exec(`INSERT INTO templates VALUES ('t', 'Встреча', '<p>Кто был</p>', '2026-01-01')`)
    db.pragma('user_version = 2')
  })
  writeFileSync(`${path}.version-1`, 'older')
  const store = openStore(path)
  expect(store.get('SELECT name FROM templates')).toEqual({ name: 'Встреча' })
  expect(store.all('SELECT * FROM blobs')).toEqual([])
  // Has to come before `close`, as it shows that an open store keeps others from getting the whole
  // file.
  expect(() => takeElsewhere(path)).toThrow('database is locked')
  store.close()

  const copy = new Database(`${path}.version-2`, { readonly: true })
  expect(copy.prepare('SELECT body FROM templates').pluck().get()).toBe('<p>Кто был</p>')
  copy.close()
  expect(existsSync(`${path}.version-1`)).toBe(false)
  // Opening a store that is already up to date must leave no further copy.
  openStore(path).close()
  expect(existsSync(`${path}.version-${migrations.length}`)).toBe(false)
})

it.each<[string, DatabaseKey, number]>([
  ['an older version wrote', null, migrations.length - 1],
  ['has a password', Buffer.alloc(32, 7), migrations.length - 1],
  ['is up to date but for them', null, migrations.length],
])('has in a file that %s the same triggers as in a new one', (_name, key, version) => {
  // `change` would not do here, as it knows no key.
  const db = connect({ path, key })
  for (const step of migrations.slice(0, version)) db.exec(step)
  db.pragma(`user_version = ${version}`)
  // One trigger is missing and one is foreign. In the third case no migration is left to run, yet
  // both must still be put right.
  db.exec(`
    DROP TRIGGER sync_new_item;
    CREATE TRIGGER sync_former AFTER INSERT ON items BEGIN
      INSERT INTO sync_changes (record, fields) VALUES ('former/' || NEW.id, '*');
    END`)
  db.close()
  const [store, other] = [openStore(path, key), openStore(':memory:')]
  const sql = `SELECT name, sql FROM sqlite_schema WHERE type = 'trigger' ORDER BY name`
  expect(store.all(sql)).toEqual(other.all(sql))
  store.close()
  other.close()
})
