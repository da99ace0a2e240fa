/*
 * Starts two programs that exchange through a shared folder, kills one of them at random moments,
 * and checks what both hold in the end. The first test kills it during writes, an exchange and a
 * password change, and expects on the other device the pages and pictures whose writing was
 * answered. The second kills it while the state of a restored backup is chosen over a newer one.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { type Program, startProgram } from '../program'

// A device is killed while it exchanges with another one, and while its password changes:
// what it had stored comes there all the same, with its pictures.
const rounds = Number(process.env.KILL_ROUNDS ?? 4)

// The limit grows with the rounds: the default of 4 gives 300,000 + 80,000 = 380,000 ms.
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
    // From here on each start of this device needs an unlock, while the other one gets no
    // password.
    await founder.invoke('storage:protect', { password: PASSWORDS[0]!, trustDevice: false })
    await founder.invoke('sync:run')
    await founder.kill()
    expect(await other.invoke('sync:join-open', storage)).toMatchObject({ enabled: true })

    for (let round = 0; round < rounds; round++) {
      const { program, password } = await startUnlocked(home)
      program.invoke('sync:run').catch(() => {})
      // Neither this nor the exchange is awaited, so the kill can fall before, within or after
      // them. Their rejections are swallowed because the death of the program is expected.
      changePassword(program, password).catch(() => {})
      const writing = writeUntilDeath(program, round)
      // The map is shared by the rounds, so round 2 goes on only when three pages are stored in
      // total.
      await expect.poll(() => pages.size).toBeGreaterThan(round)
      await sleep(Math.random() * 2000)
      await program.kill()
      // The writer stops when a call fails after the kill. Waiting for it means that no page is
      // added later, while the next program runs.
      await writing
      await other.invoke('sync:run')
    }

    const { program } = await startUnlocked(home)
    // One pass may not bring everything over, so both devices exchange again, the written one
    // first, until each recorded body and picture file is there.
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
        // The fill text repeats up to six million bytes and holds round and number, such as 2.0
        // and 2.1, so no two pictures have equal bytes.
        const bytes = Buffer.alloc(6_000_000, `Кадр ${round}.${number} `)
        const picture = { itemId: id, mime: 'image/png', bytes }
        const { id: hash, url } = await program.invoke('attachments:save', picture)
        const body = `<p>${round}.${number}</p><img src="${url}">`
        await program.invoke('items:update', { id, body })
        // Recorded only after the update was answered. A page cut off by the kill halfway is not
        // expected on the other device.
        pages.set(id, body)
        pictures.push(hash)
      }
    } catch {
      // Killed.
    }
  }
})

it(`brings the lists of a backup to everybody over ${rounds} kills`, {
  timeout: 300_000 + rounds * 20_000,
}, async () => {
  const folders = ['one', 'other', 'shared'].map(name =>
    mkdtempSync(join(tmpdir(), `zelkora-${name}-`)),
  )
  const [home = '', otherHome = '', folderPath = ''] = folders
  const storage = { backendType: 'folder', folderPath } as const
  const other = await startProgram(otherHome)
  // Replaced after every kill. The closures below and the cleanup read the variable when they run,
  // so they reach the program that is alive.
  let program = await startProgram(home)
  try {
    // Only 'a' is done, so lists('a', 'b') also shows whether the marks of the checklist come
    // through.
    const lists = (...names: string[]) => ({
      checklist: names.map(name => ({ id: name, text: name, done: name === 'a' })),
      labels: names.map(name => ({ name, color: '#111111' })),
    })
    await program.invoke('sync:founder', { ...storage, cloudKey: true })
    await program.invoke('sync:run')
    expect(await other.invoke('sync:join-open', storage)).toMatchObject({ enabled: true })
    const [project] = await program.invoke('projects:list')
    const page = { type: 'note', title: 'Сборы', project_id: project?.id ?? '' } as const
    const { id } = await program.invoke('items:create', { ...page, ...lists('a', 'b') })
    const shownBy = async ({ invoke }: Program) => {
      await invoke('sync:run')
      const { checklist, labels } = (await invoke('items:get', { id })) ?? {}
      return { checklist, labels }
    }
    const exchanged = { timeout: 100_000, interval: 200 }
    await program.invoke('sync:run')
    await expect.poll(() => shownBy(other), exchanged).toEqual(lists('a', 'b'))
    // The backup holds a and b. The change to b and c comes after it and reaches both devices, so
    // the restore goes back behind a state that is already exchanged.
    const { filePath } = await program.invoke('backup:run-now')
    await other.invoke('items:update', { id, ...lists('b', 'c') })
    await other.invoke('sync:run')
    await expect.poll(() => shownBy(program), exchanged).toEqual(lists('b', 'c'))

    await program.kill()
    program = await startProgram(home, { env: { ZELKORA_TEST_FILES: dirname(filePath) } })
    // The exchange is off during the restore and is turned on again only once the old state is in
    // place.
    await program.invoke('sync:configure', { ...storage, enabled: false })
    const { zipPath } = (await program.invoke('backup:pick-restore')) ?? { zipPath: '' }
    await program.invoke('backup:restore-image', { zipPath })
    await program.invoke('sync:configure', { ...storage, enabled: true })
    // An earlier round may have made the choice before its kill, so it is made only while the
    // status asks for it. The exchange is run in either case.
    const choose = async () => {
      const { remedy } = await program.invoke('sync:status')
      if (remedy === 'say what counts') await program.invoke('sync:count-state', { of: 'own' })
      await program.invoke('sync:run')
    }
    for (let round = 0; round < rounds; round++) {
      const choosing = choose().catch(() => {})
      await sleep(Math.random() * 300)
      await program.kill()
      await choosing
      program = await startProgram(home)
    }
    // The last round ended with a kill, so the choice is finished here undisturbed. Both devices
    // must then show the restored a and b, not the newer b and c.
    await choose()
    for (const each of [other, program]) {
      await expect.poll(() => shownBy(each), exchanged).toEqual(lists('a', 'b'))
    }
  } finally {
    await Promise.all([program.kill(), other.kill()])
    for (const folder of folders) rmSync(folder, { recursive: true, force: true })
  }
})

const PASSWORDS = ['первый пароль', 'второй пароль']

// It has one of them, whenever it was killed.
async function startUnlocked(home: string) {
  const program = await startProgram(home)
  // A kill during the change leaves it open which password holds, so both are tried in turn and a
  // refusal leads to the next. The one that worked is returned, since the next change needs it as
  // the current one.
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
  // With two passwords this swaps them: the first leads to the second, and the second back to the
  // first.
  const next = PASSWORDS.find(password => password !== current) ?? ''
  return program.invoke('storage:change-password', { current, next })
}
