/*
 * Takes a store on disk through its protection: plain, given a password, locked, refused a wrong
 * password and opened again. Whether text is encrypted is judged from outside, by looking for its
 * bytes in the files under the home folder, so the backend has to run on disk.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'

/**
 * The spaces at both ends count: trimmed, it has to be refused as wrong.
 */
const PASSWORD = ' пароль с пробелом '
const SECRET = 'Ландыши под мостом'
const LOCKED = 'Хранилище заблокировано — разблокируйте его и повторите.'

let app: TestBackend

beforeEach(() => {
  app = startTestBackend({ onDisk: true })
})

afterEach(() => app.close())

function write(title: string) {
  return app.invoke('items:create', {
    type: 'note',
    title,
    project_id: app.projectId,
    body: `<p>${SECRET}</p>`,
    prepend_note_date: false,
  })
}

function filesWith(text: string, folder = app.home.root): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(name => statSync(join(folder, name)).isFile())
    .filter(name => readFileSync(join(folder, name)).includes(text))
}

it('protects an open store, locks it and opens it again', async () => {
  const { id } = write('Весна')
  // Shows that the search finds plain text at all; without this the empty results below would
  // prove nothing.
  expect(filesWith(SECRET)).not.toEqual([])
  const { recoveryPhrase } = await app.invoke('storage:protect', {
    password: PASSWORD,
    trustDevice: true,
  })
  expect(recoveryPhrase.split(' ')).toHaveLength(12)
  expect(filesWith(SECRET)).toEqual([])
  expect(await app.invoke('storage:status')).toMatchObject({
    protection: 'protected',
    locked: false,
  })
  const second = write('Лето')
  expect(filesWith(SECRET)).toEqual([])

  await app.invoke('storage:lock')
  expect(() => app.invoke('items:get', { id })).toThrow(LOCKED)
  await expect(app.invoke('storage:unlock', { password: PASSWORD.trim() })).rejects.toThrow(
    'Неверный пароль',
  )
  await app.invoke('storage:unlock', { password: PASSWORD })
  expect(app.invoke('items:get', { id: second.id })?.body).toContain(SECRET)
})
