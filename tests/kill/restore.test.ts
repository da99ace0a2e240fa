/*
 * Builds one store and two archives of its earlier state, then restores them again and again with
 * the program told to die at a chosen step. Each run puts a fresh copy of the store in place,
 * starts the program and collects the steps it began; a plain start afterwards shows which pages
 * survived. A first run without a death gives the list of steps from which the later ones are
 * chosen. All runs share the same folders, so they have to follow one another.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Program, startProgram } from '../program'

// The program is killed before each step that a restore does on the disk. Afterwards the old
// store is there or the new one, whole.
//   npm run kill      every step; else those around the replacing

const everyStep = Number(process.env.KILL_ROUNDS ?? 0) > 50
const folder = mkdtempSync(join(tmpdir(), 'zelkora-restore-'))
const home = join(folder, 'home')
// The store before the restore, with both archives of what was there earlier.
const before = join(folder, 'before')
const chosen = join(folder, 'chosen')

const OLD = ['После']
/**
 * What stands in the archives, so it is older than OLD and new only to the store it replaces. Both
 * lists are in sorted order, because stored() sorts the titles.
 */
const NEW = ['До', 'До 2']

beforeAll(async () => {
  // Each case begins by removing this folder without force, so it has to exist before the first
  // one.
  mkdirSync(chosen)
  const program = await startProgram(home)
  // Its steps would come between those that are counted.
  await program.invoke('settings:save', { backup: { enabled: false } })
  const pages = await Promise.all(NEW.map(title => create(program, title)))
  const bytes = new Uint8Array(100_000).fill(7)
  const itemId = pages[0]?.id ?? ''
  const { url, id } = await program.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
  const body = `<p>Снимок</p><img src="${url}" data-attachment-id="${id}">`
  await program.invoke('items:update', { id: itemId, body })
  const image = await program.invoke('backup:run-now')
  const portable = await program.invoke('export:all', {})
  cpSync(dirname(image.filePath), join(folder, 'image'), { recursive: true })
  cpSync(portable.filePath, join(folder, 'portable', 'backup.zip'))
  // Both archives are made by now. From here on store and archives have no page in common, so the
  // titles alone tell which of them is live.
  for (const page of pages) await program.invoke('items:delete', { id: page.id })
  await create(program, OLD[0] ?? '')
  await program.kill()
  // Only the archives still have the picture, so a restore that forgets the files is noticed in
  // stored().
  rmSync(join(home, 'attachments', id))
  // Former stores found later can then only come from the restore.
  rmSync(join(home, 'backups'), { recursive: true })
  // Sockets are left out because cpSync refuses to copy them.
  cpSync(home, before, { recursive: true, filter: path => !path.endsWith('.sock') })
})

afterAll(() => rmSync(folder, { recursive: true, force: true }))

it.each(['image', 'portable', 'at a start'] as const)(
  '%s: leaves the old store or the new one',
  async kind => {
    rmSync(chosen, { recursive: true })
    cpSync(join(folder, kind === 'portable' ? kind : 'image'), chosen, { recursive: true })

    const all = await restoreUntil(kind, Number.POSITIVE_INFINITY)
    expect(await stored()).toEqual(NEW)
    const at = all.findIndex(step => step.startsWith('renameSync zelkora.db'))
    expect(at).toBeGreaterThan(0)
    // These are indexes from 0, while the program counts from 1, hence step + 1 below. With the
    // replacing at index 20 of 40 steps, it dies at steps 21, 22 and 39: before the replacing,
    // right after it and near the end.
    const steps = everyStep ? all.map((_, step) => step) : [at, at + 1, all.length - 2]
    const outcomes: string[] = []
    for (const step of steps) {
      await restoreUntil(kind, step + 1)
      const titles = await stored()
      expect([OLD, NEW], `killed before ${all[step]}`).toContainEqual(titles)
      outcomes.push(titles.join())
    }
    // Both sides of the step were met, in their order.
    expect([...new Set(outcomes)]).toEqual([OLD.join(), NEW.join()])
  },
  600_000,
)

// Answers the steps that were begun.
async function restoreUntil(
  kind: 'image' | 'portable' | 'at a start',
  step: number,
): Promise<string[]> {
  rmSync(home, { recursive: true, force: true })
  cpSync(before, home, { recursive: true })
  // Lies outside the home folder, which is replaced for each run, and is removed first so that the
  // steps of two runs do not mix.
  const stepsFile = join(folder, 'steps')
  rmSync(stepsFile, { force: true })
  const stepsOf = () => readFileSync(stepsFile, 'utf8').trim().split('\n')
  const isAtStart = kind === 'at a start'
  const starting = startProgram(home, {
    nodeOptions: ['--import', join(process.cwd(), 'tests/kill/die-at-step.mjs')],
    wishes: isAtStart ? ['--restore', chosen] : [],
    env: { DIE_AT: String(step), STEPS_FILE: stepsFile, ZELKORA_TEST_FILES: chosen },
  })
  if (isAtStart) {
    // Here the restore is part of the start, so a death makes the start itself fail. Both ends are
    // fine, as only the steps matter.
    await starting.then(
      program => program.kill(),
      () => {},
    )
    return stepsOf()
  }
  const program = await starting
  try {
    // From now on a second connection reads the store.
    const wanted = { query: 'После', scope: 'all', sort: 'relevance', limit: 5 } as const
    expect(await program.invoke('search:query', wanted)).toHaveLength(1)
    const choice = await program.invoke('backup:pick-restore')
    const { zipPath } = choice ?? { zipPath: '' }
    if (kind === 'image') await program.invoke('backup:restore-image', { zipPath })
    else await program.invoke('backup:restore', { zipPath, mode: 'replace' })
    // The old store becomes a backup.
    const isKept = () => formerStores().some(name => !name.endsWith('.db'))
    // The work goes on after the answer, and its steps are to be counted and killed too. So this
    // looks every 20 ms until a signal has ended the program or the backup has its full name.
    while (program.process.signalCode === null && !isKept()) {
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  } catch (error) {
    if (!(error instanceof Error) || error.message !== 'closed') throw error
  }
  await program.kill()
  return stepsOf()
}

// What the next start finds.
async function stored(): Promise<string[]> {
  const program = await startProgram(home)
  const items = await program.invoke('items:list')
  for (const { id, title } of items) {
    const item = await program.invoke('items:get', { id })
    expect(item).toMatchObject(listsOf(title))
    // A page that lost its picture gives the name -, which does not exist, so the check below
    // fails.
    const picture = /data-attachment-id="([^"]*)"/.exec(item?.body ?? '')?.[1]
    if (title === NEW[0]) expect(existsSync(join(home, 'attachments', picture ?? '-'))).toBe(true)
  }
  const titles = items.map(({ title }) => title).sort()
  // No second name of the live database stays, and after the restore the old one can be found.
  const isRestored = titles.join() === NEW.join()
  const asides = readdirSync(home).filter(name => /^zelkora\.db\.former-.*\d$/.test(name))
  if (isRestored) expect([...formerStores(), ...asides]).not.toEqual([])
  else expect(asides).toEqual([])
  expect(existsSync(join(home, 'backups/unfinished'))).toBe(false)
  await program.kill()
  const database = new Database(join(home, 'zelkora.db'))
  expect(database.pragma('integrity_check', { simple: true })).toBe('ok')
  database.close()
  return titles
}

function formerStores(): string[] {
  const backups = join(home, 'backups')
  if (!existsSync(backups)) return []
  // After before-restore- no dot may follow, so a name with an ending such as .part does not count
  // as a backup yet.
  return readdirSync(backups).filter(name => /^former-.*\.db$|before-restore-[\w-]*$/.test(name))
}

function create(program: Program, title: string) {
  return program.invoke('projects:list').then(([project]) =>
    program.invoke('items:create', {
      type: 'note',
      title,
      project_id: project?.id ?? '',
      body: `<p>${title}</p>`,
      prepend_note_date: false,
      ...listsOf(title),
    }),
  )
}

/**
 * Both lists follow from the title, so stored() can work out what a page must hold from its title
 * alone.
 */
function listsOf(title: string) {
  return {
    checklist: [{ id: 'a', text: title, done: true }],
    labels: [{ name: title, color: '#111111' }],
  }
}
