import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Program, startProgram } from '../program'

// The program is killed before each step by which a password comes, changes or goes. Afterwards
// the store opens, with the password of before or after, and holds what it held.
//   npm run kill      every step; else those around the decisive one

const everyStep = Number(process.env.KILL_ROUNDS ?? 0) > 50
const folder = mkdtempSync(join(tmpdir(), 'zelkora-protect-'))
const home = join(folder, 'home')
const plain = join(folder, 'plain')
const encrypted = join(folder, 'encrypted')

const OLD = 'старый пароль'
const NEW = 'новый пароль'
const TEXT = 'Ландыши под мостом'
const MODEL_KEY = 'sk-geheim-123'
const PICTURES = [1, 2, 3].map(length => Buffer.from(TEXT.repeat(length * 2000)))
const pictures: { url: string }[] = []
let phrase = ''

beforeAll(async () => {
  const program = await startProgram(home)
  const [project] = await program.invoke('projects:list')
  const { id: itemId } = await program.invoke('items:create', {
    type: 'note',
    title: TEXT,
    project_id: project?.id ?? '',
    body: `<p>${TEXT}</p>`,
    prepend_note_date: false,
  })
  for (const bytes of PICTURES) {
    pictures.push(await program.invoke('attachments:save', { itemId, mime: 'image/png', bytes }))
  }
  // Its steps would come between those that are counted.
  const backup = { enabled: false }
  await program.invoke('settings:save', { llm: { apiKey: MODEL_KEY }, backup })
  await program.kill()
  cpSync(home, plain, { recursive: true, filter: path => !path.endsWith('.sock') })
  await changeUntil(plain, protect, Number.POSITIVE_INFINITY)
  cpSync(home, encrypted, { recursive: true, filter: path => !path.endsWith('.sock') })
})

afterAll(() => rmSync(folder, { recursive: true, force: true }))

async function protect(program: Program): Promise<void> {
  const answer = await program.invoke('storage:protect', { password: OLD, trustDevice: false })
  // The first one makes `encrypted`.
  if (!phrase) phrase = answer.recoveryPhrase
}

it.each([
  {
    name: 'protecting',
    before: () => plain,
    change: protect,
    decisive: /^renameSync zelkora\.db zelkora\.db/,
    outcomes: ['open', OLD],
  },
  {
    name: 'another password',
    before: () => encrypted,
    change: async (program: Program) => {
      await program.invoke('storage:unlock', { password: OLD })
      await program.invoke('storage:change-password', { current: OLD, next: NEW })
    },
    decisive: /^renameSync zelkora\.keys\.part/,
    outcomes: [OLD, NEW],
  },
  {
    name: 'a new password by the phrase',
    before: () => encrypted,
    change: (program: Program) =>
      program.invoke('storage:unlock-recovery', { phrase, newPassword: NEW }),
    decisive: /^renameSync zelkora\.keys\.part/,
    outcomes: [OLD, NEW],
  },
  {
    name: 'unprotecting',
    before: () => encrypted,
    change: async (program: Program) => {
      await program.invoke('storage:unlock', { password: OLD })
      await program.invoke('storage:unprotect', { password: OLD })
    },
    decisive: /^renameSync zelkora\.db zelkora\.db/,
    outcomes: [OLD, 'open'],
  },
])(
  '$name: leaves a store that opens',
  async ({ before, change, decisive, outcomes }) => {
    const all = await changeUntil(before(), change, Number.POSITIVE_INFINITY)
    expect(await opensWith()).toBe(outcomes[1])
    expect(all.findIndex(step => decisive.test(step))).toBeGreaterThan(0)
    // By their names: on a busy machine others come between them. The archive from before is whole,
    // and has no name yet.
    const archived = /^rename zelkora-\S+\.part/
    const few = [...(all.some(step => archived.test(step)) ? [archived] : []), decisive]
    const steps = everyStep ? all.map((_, step) => step + 1) : [...few.map(String), `${decisive}+`]
    const met: string[] = []
    for (const step of steps) {
      await changeUntil(before(), change, step)
      met.push(await opensWith())
    }
    // Both sides of the step were met, in their order.
    expect([...new Set(met)]).toEqual(outcomes)
  },
  600_000,
)

// Answers the steps that were begun.
async function changeUntil(
  before: string,
  change: (program: Program) => Promise<unknown>,
  step: number | string,
): Promise<string[]> {
  rmSync(home, { recursive: true, force: true })
  cpSync(before, home, { recursive: true })
  const stepsFile = join(folder, 'steps')
  rmSync(stepsFile, { force: true })
  const program = await startProgram(home, {
    nodeOptions: ['--import', join(process.cwd(), 'tests/kill/die-at-step.mjs')],
    env: { DIE_AT: String(step), STEPS_FILE: stepsFile },
  })
  try {
    await change(program)
  } catch (error) {
    if (!(error instanceof Error) || error.message !== 'closed') throw error
  }
  await program.kill()
  return readFileSync(stepsFile, 'utf8').trim().split('\n')
}

// What the next start needs to show the page: nothing ("open"), or which password.
async function opensWith(): Promise<string> {
  const program = await startProgram(home)
  const { locked, protection } = await program.invoke('storage:status')
  let password = 'open'
  if (locked) {
    // Nothing of the text lies beside it, whenever the program was killed.
    expect(filesWith(TEXT).filter(name => !name.startsWith('attachments/'))).toEqual([])
    const isOld = await program.invoke('storage:unlock', { password: OLD }).then(
      () => true,
      () => false,
    )
    if (!isOld) await program.invoke('storage:unlock', { password: NEW })
    password = isOld ? OLD : NEW
  }
  expect(protection).toBe(locked ? 'protected' : 'unprotected')
  const titles = (await program.invoke('items:list')).map(({ title }) => title)
  expect(titles).toEqual([TEXT])
  expect((await program.invoke('settings:get')).llm.apiKey).toBe(MODEL_KEY)
  expect(readdirSync(join(home, 'backups')).filter(name => name.endsWith('.part'))).toEqual([])
  // By a connection of its own.
  const wanted = { query: 'Ландыши', scope: 'all', sort: 'relevance', limit: 5 } as const
  expect(await program.invoke('search:query', wanted)).toHaveLength(1)
  for (const [index, { url }] of pictures.entries()) {
    expect(PICTURES[index]?.equals(await program.load(url))).toBe(true)
  }
  // What a run left behind that was killed goes on by itself.
  while ((await program.invoke('storage:status')).attachments?.status === 'busy');
  expect(filesWith(TEXT).some(name => name.startsWith('attachments/'))).toBe(!locked)
  if (locked) expect(filesWith(MODEL_KEY)).toEqual([])
  await program.kill()
  return password
}

// Apart from the archive that the user gets before.
function filesWith(text: string): string[] {
  return readdirSync(home, { recursive: true, encoding: 'utf8' }).filter(name => {
    const path = join(home, name)
    return !name.endsWith('.zip') && statSync(path).isFile() && readFileSync(path).includes(text)
  })
}
