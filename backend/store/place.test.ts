import { cpSync, renameSync, rmSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
let toasts: string[]

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  toasts = []
  app = startTestBackend({ onDisk: true })
  app.backend.onEvent((name, payload) => {
    if (name === 'app:toast') toasts.push((payload as { message: string }).message)
  })
})
afterEach(() => {
  app.close()
  vi.useRealTimers()
})

it.each<[string, (root: string, aside: string) => void]>([
  ['moved away and back', renameSync],
  [
    'copied to another disk and back',
    (from, to) => {
      cpSync(from, to, { recursive: true })
      rmSync(from, { recursive: true })
    },
  ],
])('says that the folder of the store is gone, and goes on when it was %s', async (_name, move) => {
  const { root } = app.home
  const aside = `${root}-aside`
  const { id } = app.invoke('items:create', {
    type: 'note',
    title: 'Заметки',
    project_id: app.projectId,
  })
  move(root, aside)
  expect(() => app.invoke('items:update', { id, body: 'текст' })).toThrow('нет на месте')
  await vi.advanceTimersByTimeAsync(5000)
  expect(toasts).toEqual([expect.stringContaining(root)])
  expect(app.invoke('items:get', { id })?.title).toBe('Заметки')

  move(aside, root)
  await vi.advanceTimersByTimeAsync(5000)
  app.invoke('items:update', { id, body: 'текст' })
  expect(app.invoke('items:get', { id })?.body).toBe('текст')
  expect(toasts).toHaveLength(1)
})
