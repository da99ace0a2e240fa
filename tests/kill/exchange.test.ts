import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { type Program, startProgram } from '../program'

// A device is killed while it exchanges with another one, and while its password changes:
// what it had stored comes there all the same, with its pictures.
const rounds = Number(process.env.KILL_ROUNDS ?? 4)

it(`exchanges everything over ${rounds} kills`, {
  timeout: 300_000 + rounds * 20_000,
}, async () => {
  const folders = ['one', 'other', 'shared'].map(name =>
    mkdtempSync(join(tmpdir(), `zelkora-${name}-`)),
  )
  const [home = '', otherHome = '', folderPath = ''] = folders
  const storage = { backendType: 'folder', folderPath } as const
  const pages = new Map<string, string>()
  const pictures: string[] = []
  const other = await startProgram(otherHome)
  try {
    const founder = await startProgram(home)
    const founded = await founder.invoke('sync:founder', { ...storage, cloudKey: true })
    expect(founded.lastError).toBeNull()
    await founder.invoke('storage:protect', { password: PASSWORDS[0]!, trustDevice: false })
    await founder.invoke('sync:run')
    await founder.kill()
    expect(await other.invoke('sync:join-open', storage)).toMatchObject({ enabled: true })

    for (let round = 0; round < rounds; round++) {
      const { program, password } = await startUnlocked(home)
      program.invoke('sync:run').catch(() => {})
      changePassword(program, password).catch(() => {})
      const writing = writeUntilDeath(program, round)
      await expect.poll(() => pages.size).toBeGreaterThan(round)
      await sleep(Math.random() * 2000)
      await program.kill()
      await writing
      await other.invoke('sync:run')
    }

    const { program } = await startUnlocked(home)
    await vi.waitFor(
      async () => {
        await program.invoke('sync:run')
        await other.invoke('sync:run')
        for (const [id, body] of pages) {
          expect((await other.invoke('items:get', { id }))?.body).toBe(body)
        }
        for (const hash of pictures) {
          expect(existsSync(join(otherHome, 'attachments', hash))).toBe(true)
        }
      },
      { timeout: 200_000, interval: 500 },
    )
    await program.kill()
  } finally {
    await other.kill()
    for (const folder of folders) rmSync(folder, { recursive: true, force: true })
  }

  async function writeUntilDeath(program: Program, round: number): Promise<void> {
    try {
      const [project] = await program.invoke('projects:list')
      for (let number = 0; ; number++) {
        const page = { type: 'note', title: 'Страница', project_id: project?.id ?? '' } as const
        const { id } = await program.invoke('items:create', { ...page, prepend_note_date: false })
        const bytes = Buffer.alloc(6_000_000, `Кадр ${round}.${number} `)
        const picture = { itemId: id, mime: 'image/png', bytes }
        const { id: hash, url } = await program.invoke('attachments:save', picture)
        const body = `<p>${round}.${number}</p><img src="${url}">`
        await program.invoke('items:update', { id, body })
        pages.set(id, body)
        pictures.push(hash)
      }
    } catch {
      // Killed.
    }
  }
})

const PASSWORDS = ['первый пароль', 'второй пароль']

// It has one of them, whenever it was killed.
async function startUnlocked(home: string) {
  const program = await startProgram(home)
  for (const password of PASSWORDS) {
    const isOpen = await program.invoke('storage:unlock', { password }).then(
      () => true,
      () => false,
    )
    if (isOpen) return { program, password }
  }
  throw new Error('No password opens it')
}

function changePassword(program: Program, current: string): Promise<void> {
  const next = PASSWORDS.find(password => password !== current) ?? ''
  return program.invoke('storage:change-password', { current, next })
}
