/*
 * Runs the program as a process of its own on throwaway folders, ends it by signals at awkward
 * moments and compares what is found afterwards with what was noted before. The first test keeps
 * two records, the pages answered for and those it asked to delete: the writers fill them,
 * expectStored reads them at the next start, and they are copied or replaced only once the writing
 * has ended. The other tests follow an orderly end with a store that refuses rows, and the copies
 * made when an attached file is opened.
 */
import { once } from 'node:events'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import Database from 'better-sqlite3-multiple-ciphers'
import { expect, it } from 'vitest'
import { openStore } from '../../backend/store/open'
import type { Item } from '../../shared/records'
import { type Program, startProgram } from '../program'

// The program is killed in the middle of a stream of writes, again and again. What
// it had answered must be there afterwards, and nothing may be half there.
//   npm run kill -- 300      300 rounds
const rounds = Number(process.env.KILL_ROUNDS ?? 5)

// The time allowed grows with the rounds: the default 5 give 300,000 + 5 * 20,000 = 400,000 ms.
it(`keeps every answered write over ${rounds} kills`, {
  timeout: 300_000 + rounds * 20_000,
}, async () => {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-kill-'))
  const database = join(home, 'zelkora.db')
  // What the program said it had stored, by item.
  let answered = new Map<string, string>()
  let deleted = new Set<string>()
  // Lies beside the home folder, so it is removed separately at the end. Round 1 fills it with
  // copies, before round 4 puts it back for the first time.
  const earlier = { database: `${home}-earlier.db`, answered, deleted }
  try {
    for (let round = 0; round < rounds; round++) {
      const program = await startProgram(home)
      await expectStored(program, answered, deleted)
      // Not awaited yet, because the writers stop only when the program is gone. It is awaited
      // after the kill, before the records are used again.
      const writing = writeUntilDeath(program, answered, deleted, round)
      await sleep(20 + Math.random() * 400)
      expectHeld(database)
      await program.kill()
      await writing
      // Opening and closing the file works off the log that the kill left. Even rounds go without
      // it, so that the program itself has to start from the killed files.
      if (round % 2 === 1) expectWhole(database)
      // Rounds 1, 5, 9 and so on are odd, so expectWhole has just closed the file and its log is
      // folded in. Copying the database file alone is enough then.
      if (round % 4 === 1) {
        copyFileSync(database, earlier.database)
        Object.assign(earlier, { answered: new Map(answered), deleted: new Set(deleted) })
      }
      // Somebody puts the file of an earlier day over the killed one, beside its log.
      if (round % 4 === 0 && round > 0) {
        copyFileSync(earlier.database, database)
        answered = new Map(earlier.answered)
        deleted = new Set(earlier.deleted)
      }
    }
    // A kill is checked at the start of the next round, so the last one needs this extra start.
    const program = await startProgram(home)
    await expectStored(program, answered, deleted)
    await program.kill()
  } finally {
    for (const path of [home, earlier.database]) rmSync(path, { recursive: true, force: true })
  }
  // On a busy machine a round may end before its first answer.
  expect(answered.size).toBeGreaterThan(0)
})

it('ends when it is asked to, also when it can store nothing more', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-kill-'))
  const store = openStore(join(home, 'zelkora.db'))
  // Has to come before the trigger, which aborts each insert into meta but the one with the key
  // first-project.
  store.run(`INSERT INTO meta VALUES ('reminders-examined', '2026-01-01T00:00:00.000Z')`)
  store.run(`CREATE TRIGGER full BEFORE INSERT ON meta WHEN NEW.key <> 'first-project'
    BEGIN SELECT RAISE(ABORT, 'full'); END`)
  store.close()
  const program = await startProgram(home)
  try {
    // Listens before the signal is sent, so that a quick exit is not missed. The event gives code
    // and signal: [0, null] means that the program ended by itself and SIGTERM did not cut it
    // down.
    const ended = once(program.process, 'exit')
    program.leave()
    program.process.kill('SIGTERM')
    expect(await ended).toEqual([0, null])
  } finally {
    await program.kill()
    rmSync(home, { recursive: true, force: true })
  }
})

it('leaves no readable copies of attached files when it is killed', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-kill-'))
  const moved = `${home}-moved`
  const program = await startProgram(home)
  try {
    const [project] = await program.invoke('projects:list')
    const page = { type: 'note', title: 'Договор', project_id: project?.id ?? '' } as const
    const { id: itemId } = await program.invoke('items:create', {
      ...page,
      prepend_note_date: false,
    })
    const file = { itemId, name: 'Договор.txt', mime: 'text/plain', bytes: Buffer.from('Тайна') }
    const { id: fileId } = await program.invoke('files:attach', file)
    // This machine may have nothing to open it with.
    await program.invoke('files:open', { fileId }).catch(() => {})
    expect(existsSync(join(home, 'opened'))).toBe(true)
    // Somebody has put another folder in the place of the store's.
    renameSync(home, moved)
    // The old path gets an opened folder again. The clean-up has to follow the store to its new
    // name and leave this folder alone.
    mkdirSync(join(home, 'opened'), { recursive: true })
    await program.kill()
    await expect.poll(() => existsSync(join(moved, 'opened'))).toBe(false)
    expect(existsSync(join(home, 'opened'))).toBe(true)
  } finally {
    await program.kill()
    rmSync(moved, { recursive: true, force: true })
    rmSync(home, { recursive: true, force: true })
  }
})

it('keeps what other programs saved beside and over the copies, however it ends', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zelkora-kill-'))
  let program = await startProgram(home)
  try {
    const [project] = await program.invoke('projects:list')
    const page = { type: 'note', title: 'Договор', project_id: project?.id ?? '' } as const
    const { id: itemId } = await program.invoke('items:create', {
      ...page,
      prepend_note_date: false,
    })
    const names = async () => {
      const files = await program.invoke('files:list', { itemId })
      return files.map(({ name, size }) => `${name} ${size}`).sort()
    }
    // Name and size in bytes of each attachment expected so far. The list grows through both
    // passes, as the second starts from what the first one left.
    const kept = ['План.txt 5']
    const file = { itemId, name: 'План.txt', mime: 'text/plain', bytes: Buffer.from('First') }
    const { id: fileId } = await program.invoke('files:attach', file)
    for (const end of ['SIGTERM', 'SIGKILL'] as const) {
      // This machine may have nothing to open it with.
      await program.invoke('files:open', { fileId }).catch(() => {})
      const [folder = ''] = readdirSync(join(home, 'opened'))
      const beside = (name: string) => join(home, 'opened', folder, name)
      writeFileSync(beside(`${end}.txt`), 'Beside')
      writeFileSync(beside('.~lock.План.txt#'), 'Somebody')
      mkdirSync(beside('Files'))
      writeFileSync(beside('Files/1.png'), 'Picture')
      if (end === 'SIGKILL') {
        // Renaming a new file over the copy replaces the file itself, not just its content. Its 7
        // bytes are expected under a second name, because План.txt is still attached with its 5.
        writeFileSync(beside('new'), 'Over it')
        renameSync(beside('new'), beside('План.txt'))
        kept.push('План (2).txt 7', 'Files - 1 (2).png 7')
      } else kept.push('Files - 1.png 7')
      kept.push(`${end}.txt 6`)

      const ended = once(program.process, 'exit')
      program.leave()
      program.process.kill(end)
      await ended
      await expect.poll(() => existsSync(beside('.~lock.План.txt#'))).toBe(false)
      // After SIGTERM the unchanged copy is gone. After SIGKILL the one saved over stays until the
      // next start has taken it in.
      expect(existsSync(beside('План.txt'))).toBe(end === 'SIGKILL')
      program = await startProgram(home)
      await expect.poll(names).toEqual(kept.toSorted())
      await expect.poll(() => existsSync(join(home, 'opened'))).toBe(false)
    }
  } finally {
    await program.kill()
    rmSync(home, { recursive: true, force: true })
  }
})

// What somebody wrote in a page.
function written({ body, checklist = [], labels = [] }: Partial<Item>): string {
  // JSON escapes line breaks, so a state is one line and two of them can be joined by a line
  // break. The defaults make a page without lists equal to one with empty lists.
  return JSON.stringify([body, checklist, labels])
}

async function writeUntilDeath(
  program: Program,
  answered: Map<string, string>,
  deleted: Set<string>,
  round: number,
): Promise<void> {
  try {
    const [project] = await program.invoke('projects:list')
    if (!project) throw new Error('A new store has a project')
    const writer = async (number: number) => {
      for (let step = 0; ; step++) {
        // The sizes vary: step 0 has 1 word, step 1 has 38, step 108 has 3,997 and step 109 falls
        // back to 34.
        const text = `${round}.${number}.${step} ${'слово '.repeat(1 + ((step * 37) % 4000))}`
        const { id } = await program.invoke('items:create', {
          type: 'note',
          title: `Страница ${step}`,
          project_id: project.id,
          body: `<p>${text}</p>`,
          prepend_note_date: false,
        })
        const before = written({ body: `<p>${text}</p>` })
        const change = {
          body: `<p>${text} #${id}</p>`,
          checklist: [{ id: 'a', text, done: step % 2 === 0 }],
          labels: [{ name: `${round}.${step}`, color: '#111111' }],
        }
        // Killed meanwhile, either may stand there, but as a whole.
        answered.set(id, `${before}\n${written(change)}`)
        await program.invoke('items:update', { id, ...change })
        answered.set(id, written(change))
        if (step % 5 === 0) {
          // Both records change before the request. If the deletion is cut off, the page may be
          // there or not, so it must no longer count as answered.
          deleted.add(id)
          answered.delete(id)
          await program.invoke('items:delete', { id })
        }
      }
    }
    await Promise.all([writer(1), writer(2), writer(3)])
  } catch (error) {
    if (!(error instanceof Error) || error.message !== 'closed') throw error
  }
}

async function expectStored(
  program: Program,
  answered: ReadonlyMap<string, string>,
  deleted: ReadonlySet<string>,
): Promise<void> {
  const items = new Map((await program.invoke('items:list')).map(item => [item.id, item]))
  for (const [id, states] of answered) {
    expect(items.has(id), `${id} is listed`).toBe(true)
    const item = await program.invoke('items:get', { id })
    expect(states.split('\n')).toContain(written(item ?? {}))
  }
  // The last deletion may have been cut off, whole.
  const undead = [...deleted].filter(id => items.has(id))
  // Each kill can cut off one deletion of each of the three writers, so 5 rounds allow 15.
  expect(undead.length).toBeLessThanOrEqual(rounds * 3)
}

// Other programs can read the file, and with an older SQLite they delete its log when they close it,
// unless the program holds its lock.
function expectHeld(path: string): void {
  const db = new Database(path, { timeout: 0 })
  try {
    // This only sets the mode. The lock is asked for at the next read, so the error is expected
    // there.
    db.pragma('locking_mode = EXCLUSIVE')
    expect(() => db.pragma('user_version')).toThrow('database is locked')
  } finally {
    db.close()
  }
}

// The file is sound, and every item has its body, its version and its search text.
function expectWhole(path: string): void {
  const db = new Database(path)
  try {
    expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
    expect(db.pragma('foreign_key_check')).toEqual([])
    // A left join gives NULL where the partner row is missing, so each row found is an item stored
    // in part. A slug is required as well.
    const broken = db
      .prepare(
        `SELECT items.id FROM items
         LEFT JOIN item_bodies ON item_bodies.item_id = items.id
         LEFT JOIN item_versions ON item_versions.id = items.active_version_id
         LEFT JOIN search_index ON search_index.rowid = items.row
         WHERE item_bodies.body IS NULL OR item_versions.id IS NULL OR search_index.rowid IS NULL
           OR NOT EXISTS (SELECT 1 FROM item_slugs WHERE item_slugs.item_id = items.id)`,
      )
      .all()
    expect(broken).toEqual([])
    // Only a version that is active for some item may be without a row in version_texts.
    const emptied = db
      .prepare(
        `SELECT id FROM item_versions
         WHERE id NOT IN (SELECT version_id FROM version_texts)
           AND id NOT IN (SELECT active_version_id FROM items)`,
      )
      .all()
    expect(emptied).toEqual([])
  } finally {
    db.close()
  }
}
