import { cpSync, existsSync, renameSync, rmSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'
import { openStore } from './open'

let app: TestBackend
let id: string
let toasts: string[]
let questions: string[]
const write = (body: string) => app.invoke('items:update', { id, body })
const textIn = (store: TestBackend['store']) => store.get('SELECT body FROM item_bodies')
const look = () => vi.advanceTimersByTimeAsync(3000)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  toasts = []
  questions = []
  const confirm = async (question: string) => questions.push(question) > 0
  app = startTestBackend({ onDisk: true, dialogs: { confirm } })
  app.backend.onEvent((name, payload) => {
    if (name === 'app:toast') toasts.push((payload as { message: string }).message)
  })
  const fields = { type: 'note', title: 'Заметки', project_id: app.projectId } as const
  id = app.invoke('items:create', { ...fields, prepend_note_date: false }).id
  write('прежний')
})
afterEach(() => {
  app.close()
  vi.useRealTimers()
})

it('stores nothing in a folder that was moved away, says so, and goes on when it is back', async () => {
  const { root } = app.home
  renameSync(root, `${root}-aside`)
  expect(() => write('новый')).toThrow('нет на месте')
  expect(app.invoke('items:get', { id })?.body).toBe('прежний')
  await look()
  expect(toasts).toEqual([expect.stringContaining(root)])
  renameSync(`${root}-aside`, root)
  await look()
  write('новый')
  expect([toasts.length, questions]).toEqual([1, []])
})

it.each<[string, (root: string, path: string) => void]>([
  ['its folder', root => rmSync(root, { recursive: true })],
  ['its file', (_root, path) => rmSync(path)],
  [
    'its file, of which an older copy came back',
    (_root, path) => {
      cpSync(path, `${path}.copy`)
      rmSync(path)
      renameSync(`${path}.copy`, path)
    },
  ],
])('writes a store anew when somebody has deleted %s', async (_name, remove) => {
  const { database, root } = app.home
  remove(root, database)
  expect(() => write('новый')).toThrow('нет на месте')
  await look()
  await vi.waitFor(() => expect(app.store.isInPlace).toBe(true))
  expect(questions).toHaveLength(1)
  write('новый')
  expect(existsSync(database)).toBe(true)
  app.store.close()
  const again = openStore(database)
  expect(textIn(again)).toEqual({ body: 'новый' })
  again.close()
})
