/*
 * Takes the folder or file of an open store away from a running backend, or puts another file
 * there, and checks what is refused, asked, reported and finally found on disk. The setup starts
 * the backend with a note whose body is 'прежний' and collects its toasts, questions and logged
 * failures in shared variables. A test changes the files, moves the faked clock on with `look`,
 * then waits for the outcome. `answer` is read only when the question comes, so a test must set it
 * before `look`.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { bringBack } from '../backup/restoring/without-store'
import { Keyring } from '../keys/keyring'
import { startTestBackend, type TestBackend } from '../testing'
import { openStore } from './open'

let app: TestBackend
let id: string
let toasts: string[]
let questions: string[]
let failures: string[]
let answer: boolean | null | Promise<boolean>
const write = (body: string) => app.invoke('items:update', { id, body })
const textIn = (store: TestBackend['store']) => store.get('SELECT body FROM item_bodies')
const look = () => vi.advanceTimersByTimeAsync(3000)

beforeEach(() => {
  // Only intervals are faked: `look` sets off the periodic work at will, while promises and file
  // access run as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  toasts = []
  questions = []
  failures = []
  answer = true
  const confirm = async (question: string) => {
    questions.push(question)
    return answer
  }
  const log = { error: (area: string) => void failures.push(area) }
  app = startTestBackend({ onDisk: true, dialogs: { confirm }, log })
  app.backend.onEvent((name, payload) => {
    if (name === 'app:toast') toasts.push((payload as { message: string }).message)
    // No window is there to save its edits, so the test reports at once that this is done.
    if (name === 'app:flush-saves') {
      app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
    }
  })
  const fields = { type: 'note', title: 'Заметки', project_id: app.projectId } as const
  id = app.invoke('items:create', { ...fields, prepend_note_date: false }).id
  write('прежний')
})
afterEach(async () => {
  await app.close()
  vi.useRealTimers()
})

it('stores nothing in a folder that was moved away, says so, and goes on when it is back', async () => {
  const { root } = app.home
  renameSync(root, `${root}-aside`)
  expect(() => write('новый')).toThrow('нет на месте')
  // Reading goes on, since only writes ask whether the file is in its place.
  expect(app.invoke('items:get', { id })?.body).toBe('прежний')
  await look()
  expect(toasts).toEqual([expect.stringContaining(root)])
  renameSync(`${root}-aside`, root)
  await look()
  write('новый')
  // Still the one toast from before, and no question: the file was moved, not deleted.
  expect([toasts.length, questions]).toEqual([1, []])
})

it('goes on when the store can not be written anew, and asks again', async () => {
  const { root } = app.home
  rmSync(root, { recursive: true })
  // A plain file under the folder's name: nothing can be created below it until it is removed.
  writeFileSync(root, '')
  await look()
  await vi.waitFor(() => expect(failures).toContain('place of the store'))
  expect(app.invoke('items:get', { id })).toMatchObject({ body: 'прежний' })
  rmSync(root)
  await look()
  await vi.waitFor(() => expect(app.store.isInPlace).toBe(true))
  // One question from the attempt that failed, one from the attempt after the obstacle was gone.
  expect(questions).toHaveLength(2)
  write('новый')
})

it.each<[string, (root: string, path: string) => void]>([
  ['its folder', root => rmSync(root, { recursive: true })],
  ['its file', (_root, path) => rmSync(path)],
])('writes a store anew when somebody has deleted %s', async (_name, remove) => {
  const { database, root } = app.home
  // Both remember what they have read, and follow what changes.
  const lists = () => JSON.stringify([app.invoke('items:list'), app.invoke('sidebar:today')])
  // Fills what they remember before the file is exchanged, or a stale list couldn't show up below.
  lists()
  remove(root, database)
  expect(() => write('новый')).toThrow('нет на месте')
  await look()
  await vi.waitFor(() => expect(app.store.isInPlace).toBe(true))
  expect(questions).toHaveLength(1)
  write('новый')
  app.invoke('items:update', { id, title: 'Дневник' })
  // Three pieces mean that the new title occurs twice in the two lists together.
  expect(lists().split('Дневник')).toHaveLength(3)
  expect(existsSync(database)).toBe(true)
  app.store.close()
  const again = openStore(database)
  expect(textIn(again)).toEqual({ body: 'новый' })
  again.close()
})

/**
 * Never settles, so the question stays open until the backend is closed.
 */
const later = new Promise<boolean>(() => {})
it.each<[string, typeof answer, string, string]>([
  ['he wants his own back', true, 'прежний', 'в лавке'],
  ['nobody can be asked', null, 'прежний', 'в лавке'],
  ['he wants the other one', false, 'в лавке', 'прежний'],
  ['the program ends before he answers', later, 'в лавке', 'прежний'],
])(
  'keeps both when another store has taken its place, and %s',
  async (_when, says, here, aside) => {
    answer = says
    const { database, root } = app.home
    const shop = `${root}/from-the-shop`
    app.store.copyTo(shop)
    const other = openStore(shop)
    other.run("UPDATE item_bodies SET body = 'в лавке'")
    other.close()
    // Some clouds keep what they replace.
    if (says) renameSync(database, `${root}/replaced`)
    // Unless the database was renamed just before, this takes its last name away: only the open
    // connection still holds 'прежний', and it has to be saved from there.
    renameSync(shop, database)
    expect(() => write('новый')).toThrow('занял другой файл')
    await look()
    const kept = () =>
      readdirSync(root, { recursive: true, encoding: 'utf8' })
        .filter(name => /\/former-|before-restore-[-\d]*\w{6}$/.test(name))
        .map(name => join(root, name))
    if (says !== later) {
      await vi.waitFor(() => expect(toasts.at(-1)).toContain(`--restore ${kept()[0]}`))
    }
    await app.backend.close()
    const textNow = () => {
      const store = openStore(database)
      const text = textIn(store)
      store.close()
      return text
    }
    expect(textNow()).toEqual({ body: here })
    const [beside = '', ...rest] = kept()
    // Exactly one file is set aside. `replaced` doesn't match the pattern and isn't counted.
    expect(rest).toEqual([])
    // The next start makes a backup of it.
    if (says === later) renameSync(beside, database)
    else await bringBack(app.home, beside)
    // Bringing back what was set aside must give the other text, so neither store was lost.
    expect(textNow()).toEqual({ body: aside })
  },
)

it('asks nobody where it can not, keeps the settings, and says that the pictures are lost', async () => {
  answer = null
  const { root, settings } = app.home
  const bytes = Uint8Array.of(0x89, 0x50, 0x4e, 0x47)
  // Makes the messages English, which the last check relies on.
  app.invoke('settings:save', { uiLocale: 'en' })
  const { url } = await app.invoke('attachments:save', { itemId: id, mime: 'image/png', bytes })
  write(`<img src="${url}">`)
  const before = readFileSync(settings, 'utf8')
  rmSync(root, { recursive: true })
  await look()
  await vi.waitFor(() => expect(toasts).toContainEqual(expect.stringContaining('(1)')))
  expect(readFileSync(settings, 'utf8')).toBe(before)
  expect(toasts.at(-1)).toContain('written it again')
})

it('writes the keys of a store with a password anew, too', async () => {
  await app.invoke('storage:protect', { password: 'длинный пароль', trustDevice: false })
  const { database, root } = app.home
  rmSync(root, { recursive: true })
  await look()
  await vi.waitFor(() => expect(app.store.isInPlace).toBe(true))
  await app.backend.close()
  // A fresh keyring knows only what lies on disk, so the password opens it only if the keys were
  // written again, and the database opens only if they fit it.
  const keyring = new Keyring(app.home)
  expect(await keyring.openByPassword('длинный пароль')).toBe(true)
  const again = openStore(database, keyring.key('database'))
  expect(textIn(again)).toEqual({ body: 'прежний' })
  again.close()
})
