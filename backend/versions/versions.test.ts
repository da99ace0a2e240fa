import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Item } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'
import { packVersions } from './pack'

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
const bodyOf = ({ id }: { id: string }) => app.invoke('versions:get', { id }).body
const bodies = () => history().versions.map(bodyOf)

it('gathers the changes of ten minutes in one version and keeps the older ones', () => {
  write('Два')
  app.clock.pass(9 * MINUTE)
  write('Три')
  app.clock.pass(2 * MINUTE)
  write('Четыре')
  expect(bodies()).toEqual(['<p>Четыре</p>', '<p>Три</p>'])
  expect(history().activeVersionId).toBe(history().versions[0]?.id)
})

it('keeps a text that was erased right after it was written', () => {
  const text = 'Долгий рассказ. '.repeat(20)
  write(text)
  write('')
  write('Заново')
  expect(bodies()).toEqual(['<p>Заново</p>', `<p>${text}</p>`])
})

it('keeps a drawing that was cleared right after it was made', () => {
  const { id } = app.invoke('items:create', {
    type: 'diagram',
    title: 'Схема',
    project_id: app.projectId,
  })
  const draw = (shapes: number, isDeleted: boolean) => {
    const elements = Array.from({ length: shapes }, (_, place) => ({
      ...{ id: `s${place}`, type: 'rectangle', x: place, y: 0, width: 10, height: 10 },
      isDeleted,
    }))
    const body = JSON.stringify({
      type: 'excalidraw',
      version: 2,
      elements,
      appState: {},
      files: {},
    })
    return app.invoke('items:update', { id, body }).body
  }
  const drawn = draw(2, false)
  const cleared = draw(2, true)
  const { versions } = app.invoke('history:load', { itemId: id })
  expect(versions.map(bodyOf)).toEqual([cleared, drawn])
})

it('keeps what one window has written when another one replaces it', () => {
  write('Здесь')
  const body = '<p>Там</p>'
  app.backend.request('items:update', { id: page.id, body }, { id: 'other', page: 'main' })
  write('Здесь и дальше')
  write('Здесь и ещё дальше')
  expect(bodies()).toEqual(['<p>Здесь и ещё дальше</p>', body, '<p>Здесь</p>'])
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

it.each([
  ['ahead', 3650, ['2026-03-05', '2026-03-05', '2026-03-05', '2026-03-05']],
  ['behind', -3650, ['2026-03-05', '2026-03-05', '2026-03-05', '2026-03-05']],
])('dates versions rightly once a clock that was years %s is right again', (_name, days, dates) => {
  const { now } = app.clock
  app.clock.now = new Date(now.getTime() + days * 24 * 60 * MINUTE)
  write('один')
  app.clock.pass(20 * MINUTE)
  write('два')
  app.clock.now = new Date(now.getTime() + 60 * MINUTE)
  write('три')
  expect(bodies()).toEqual(['<p>три</p>', '<p>два</p>', '<p>один</p>', '<p>Один</p>'])
  expect(history().versions.map(({ created_at }) => created_at.slice(0, 10))).toEqual(dates)
})

it('shows nothing of a page with a lock', () => {
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', page.id)
  const [version] = history().versions
  expect(version).toMatchObject({ text_key: null, preview: null })
  expect(bodyOf(version!)).toBeNull()
  expect(version?.snapshot).not.toHaveProperty('checklist')
  expect(() => app.invoke('versions:activate', { id: version?.id ?? '' })).toThrow('заблокирована')
})

it('keeps the texts of a year small, and each of them as it was', async () => {
  const texts = ['<p>Один</p>']
  const paragraphs = Array.from({ length: 300 }, (_, line) => `<p>Абзац ${line} 👍 о том о сём</p>`)
  for (let day = 0; day < 100; day++) {
    app.clock.pass(24 * 60 * MINUTE)
    paragraphs.splice((day * 37) % 300, day % 3, `<p>Запись ${day} 👎</p>`, `<p>День ${day}</p>`)
    texts.unshift(paragraphs.join(''))
    app.invoke('items:update', { id: page.id, body: texts[0] })
  }
  await packVersions(app.store)
  expect(bodies()).toEqual(texts)
  const size = app.store.get<{ kept: number }>(
    'SELECT sum(length(content)) AS kept FROM version_texts',
  )
  expect(size?.kept).toBeLessThan(texts.join('').length / 50)

  // Others are told by those that go or that become the active one.
  const versions = history().versions
  for (const place of [70, 50, 30]) {
    app.invoke('versions:delete', { id: versions[place]?.id ?? '' })
    texts.splice(place, 1)
  }
  app.invoke('versions:activate', { id: versions[40]?.id ?? '' })
  expect(bodies()).toEqual(texts)
  await packVersions(app.store)
  expect(bodies()).toEqual(texts)
  app.invoke('versions:activate', { id: versions[0]?.id ?? '' })
  expect(bodies()).toEqual(texts)
})
