import { execFileSync } from 'node:child_process'
import {
  cpSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Program, startProgram } from '../program'

// Whoever can write in the store's folder puts something else in the place of everything that the
// program keeps there. It opens, or names what keeps it from that, and changes nothing elsewhere.

const PASSWORD = 'мой пароль'
const place = mkdtempSync(join(tmpdir(), 'zelkora-foreign-'))
// As the program has left it.
const sound = join(place, 'sound')
const home = join(place, 'home')
// Other files of the same user, under the names that the program looks for.
const precious = join(place, 'precious')
const env = { XDG_STATE_HOME: join(place, 'state') }

beforeAll(async () => {
  const program = await startProgram(home, { env })
  await useAll(program)
  await program.invoke('storage:protect', { password: PASSWORD, trustDevice: false })
  await useAll(program)
  await program.kill()
  for (const name of ['browser', 'dragged', 'opened', 'drafts', 'backups/unfinished']) {
    mkdirSync(join(home, name), { recursive: true })
    writeFileSync(join(home, name, 'letter'), 'of the user')
  }
  for (const name of ['llm.md', 'zelkora.db.version-1', 'backups/former-2026-01-01-000000.db']) {
    writeFileSync(join(home, name), 'of the user')
  }
  cpSync(home, sound, { recursive: true })
  cpSync(home, precious, { recursive: true })
  const others = new Database(join(precious, 'others.db'))
  others.exec('CREATE TABLE places (address); PRAGMA user_version = 1')
  others.close()
})
afterAll(() => rmSync(place, { recursive: true, force: true }))

// Each way may be refused.
async function useAll(program: Program): Promise<void> {
  const ways = [
    () => program.invoke('storage:unlock', { password: PASSWORD }),
    async () => {
      const [project] = await program.invoke('projects:list')
      const page = { type: 'note', title: 'Дневник', project_id: project?.id ?? '' } as const
      const { id } = await program.invoke('items:create', { ...page, prepend_note_date: false })
      const file = { itemId: id, name: 'снимок.png', mime: 'image/png', bytes: Buffer.from(id) }
      await program.invoke('files:attach', file)
    },
    () => program.invoke('backup:run-now'),
    () => program.invoke('export:all', {}),
    () => program.invoke('settings:save', { theme: 'dark', backup: { keepCount: 1 } }),
    () => program.invoke('spellcheck:remove-word', { word: 'зелкора' }),
    () =>
      program.invoke('telemetry:record', { src: 'renderer', kind: 'longtask', ms: 1, name: '' }),
    () => program.invoke('storage:lock'),
  ]
  for (const way of ways) await way().catch(() => {})
}

const exchanges: Record<string, (path: string, name: string) => void> = {
  'a link': (path, name) => symlinkSync(join(precious, name), path),
  'a file of another program': (path, name) =>
    linkSync(join(precious, /\.db|lock/.test(name) ? 'others.db' : 'llm.md'), path),
  // Others beside it begin like it.
  'a hostile name': (path, name) => {
    cpSync(join(sound, name), path, { recursive: true })
    for (const end of ['$(touch pasted)', '`id`\n', "'; rm -rf ~ #", '.part']) {
      writeFileSync(`${path}${end}`, '')
    }
    symlinkSync(precious, `${path}.version-0`)
  },
  'a pipe': path => execFileSync('mkfifo', [path]),
  'a folder': (path, name) =>
    cpSync(join(precious, statSync(join(precious, name)).isFile() ? 'drafts' : name), path, {
      recursive: true,
    }),
}

it
  .skipIf(process.platform === 'win32')
  .each(Object.keys(exchanges).flatMap(form => [1, 2].map(depth => ({ form, depth }))))(
  'meets $form at depth $depth without harm',
  async ({ form, depth }) => {
    rmSync(home, { recursive: true, force: true })
    cpSync(sound, home, { recursive: true })
    const names = (readdirSync(home, { recursive: true, encoding: 'utf8' }) as string[]).filter(
      name => name.split('/').length === depth,
    )
    for (const name of names) {
      rmSync(join(home, name), { recursive: true })
      exchanges[form]?.(join(home, name), name)
    }
    // What SQLite would look for by itself.
    if (depth === 1 && form === 'a file of another program') {
      const journal = journalThatDeletes(join(precious, 'zelkora.keys'))
      for (const name of names) writeFileSync(join(home, `${name}-journal`), journal)
      // They are there only while the store is open, or after a kill.
      for (const end of ['-wal', '-shm']) {
        linkSync(join(precious, 'llm.md'), join(home, `zelkora.db${end}`))
      }
    }
    const before = contentOf(precious)

    const program = await startMending(names)
    await useAll(program)
    await program.kill()
    expect(contentOf(precious)).toEqual(before)
  },
)

// Puts back what the program says it stumbles over, as its user would.
async function startMending(names: readonly string[]): Promise<Program> {
  const mended = new Set<string>()
  for (;;) {
    try {
      return await startProgram(home, { env })
    } catch (error) {
      // A database that lies open in the place of one with a password isn't named by its path.
      const told = String(error).replace('База без пароля'.toLowerCase(), join(home, 'zelkora.db'))
      const [named] = names
        .filter(name => told.includes(join(home, name)) && !mended.has(name))
        .sort((one, other) => other.length - one.length)
      if (!named) throw error
      mended.add(named)
      rmSync(join(home, named), { recursive: true, force: true })
      cpSync(join(sound, named), join(home, named), { recursive: true })
    }
  }
}

// One that says that it belongs to a transaction over several databases, whose common file goes with
// the last of them.
function journalThatDeletes(path: string): Buffer {
  const mark = Buffer.from('d9d505f920a163d7', 'hex')
  const head = Buffer.alloc(516)
  mark.copy(head)
  for (const [at, value] of [
    [16, 1],
    [20, 512],
    [24, 4096],
    [512, 1],
  ] as const) {
    head.writeUInt32BE(value, at)
  }
  const name = Buffer.from(path)
  const end = Buffer.alloc(8)
  end.writeUInt32BE(name.length)
  end.writeUInt32BE(
    name.reduce((sum, byte) => sum + byte, 0),
    4,
  )
  return Buffer.concat([head, name, end, mark])
}

function contentOf(folder: string): Record<string, string> {
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' }) as string[]
  return Object.fromEntries(
    names.sort().map(name => {
      const path = join(folder, name)
      return [name, statSync(path).isFile() ? readFileSync(path, 'base64') : 'a folder']
    }),
  )
}
