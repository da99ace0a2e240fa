import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Item } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
let page: Item
beforeEach(() => {
  app = startTestBackend()
  page = app.invoke('items:create', {
    type: 'note',
    title: 'Страница',
    project_id: app.projectId,
    body: '<p>Один</p>',
    prepend_note_date: false,
  })
})
afterEach(() => app.close())

const MINUTE = 60_000
const write = (text: string) => app.invoke('items:update', { id: page.id, body: `<p>${text}</p>` })
const history = () => app.invoke('history:load', { itemId: page.id })
const bodies = () => history().versions.map(version => version.body)

it('gathers the changes of ten minutes in one version and keeps the older ones', () => {
  write('Два')
  app.clock.pass(9 * MINUTE)
  write('Три')
  app.clock.pass(2 * MINUTE)
  write('Четыре')
  expect(bodies()).toEqual(['<p>Четыре</p>', '<p>Три</p>'])
  expect(history().activeVersionId).toBe(history().versions[0]?.id)
})

it('goes back to an older version and on from there, losing none', () => {
  app.invoke('versions:create', { itemId: page.id, label: ' Начало ' })
  const first = history().versions[0]
  write('Два')
  expect(first).toMatchObject({ kind: 'named', label: 'Начало' })

  const back = app.invoke('versions:activate', { id: first?.id ?? '' })
  expect(back.body).toBe('<p>Один</p>')
  expect(app.invoke('versions:checkout-state', { itemId: page.id })).toMatchObject({
    activeLabel: 'Начало',
  })
  expect(bodies()).toEqual(['<p>Два</p>', '<p>Один</p>', '<p>Один</p>'])

  write('Иначе')
  expect(bodies()).toEqual(['<p>Иначе</p>', '<p>Два</p>', '<p>Один</p>', '<p>Один</p>'])
  expect(app.invoke('versions:checkout-state', { itemId: page.id })).toBeNull()
})

it('keeps the present text when the version that held it was deleted', () => {
  app.invoke('versions:create', { itemId: page.id })
  write('Два')
  const [active, first] = history().versions
  app.invoke('versions:delete', { id: active?.id ?? '' })
  expect(app.invoke('items:get', { id: page.id })?.body).toBe('<p>Два</p>')
  app.invoke('versions:activate', { id: first?.id ?? '' })
  expect(bodies()).toContain('<p>Два</p>')
})

it('makes no two versions of one time, also when the clock goes back', () => {
  app.invoke('versions:create', { itemId: page.id })
  app.clock.pass(-60 * MINUTE)
  app.invoke('versions:create', { itemId: page.id })
  write('Два')
  const times = history().versions.map(version => version.created_at)
  expect(times).toHaveLength(4)
  expect([...new Set(times)].sort().reverse()).toEqual(times)
})

it('shows nothing of a page with a lock', () => {
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', page.id)
  const [version] = history().versions
  expect(version).not.toHaveProperty('body')
  expect(version?.snapshot).not.toHaveProperty('checklist')
  expect(() => app.invoke('versions:activate', { id: version?.id ?? '' })).toThrow('заблокирована')
})
