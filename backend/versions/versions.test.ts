/*
 * Drives a started test backend through its channels and checks which texts stay in an item's
 * history. A test saves bodies with items:update, lets time pass on app.clock, and reads the
 * outcome back through history:load and versions:get, newest first. Later tests also activate,
 * delete and pack versions, merge an older text with a newer one, and replay seeded random edits.
 * The backend and its note are made anew before each test, so no history carries over. Within a
 * test the order of saves, clock moves and history reads matters, since ids are picked by their
 * place in the list at that moment.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  emptyScene,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../shared/pages/diagram-body'
import type { Item } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'
import { textOfHtml } from '../texts/body-text'
import { packVersions } from './pack'

let app: TestBackend
let page: Item
// This first body is where the `<p>Один</p>` at the end of several expected lists comes from.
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
/**
 * Wraps the text in a single paragraph, so a text with `</p><p>` inside it saves several.
 */
const write = (text: string) => app.invoke('items:update', { id: page.id, body: `<p>${text}</p>` })
const history = () => app.invoke('history:load', { itemId: page.id })
/**
 * Null for a locked page, which is why callers that need a string fall back to ''.
 */
const bodyOf = ({ id }: { id: string }) => app.invoke('versions:get', { id }).body
const bodies = () => history().versions.map(bodyOf)

// Два is saved at minute 0, Три at 9 and Четыре at 11. Три takes the place of Два, but Четыре
// begins a new version although it comes just 2 minutes after Три: the ten minutes count from the
// start of a version, not from its last change.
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
  // 16 letters 20 times make 320. No time passes between the saves, so it is the loss of so much
  // text that has to make a version here, not the clock.
  const text = 'Долгий рассказ. '.repeat(20)
  write(text)
  write('')
  write('Заново')
  expect(bodies()).toEqual(['<p>Заново</p>', `<p>${text}</p>`])
})

it('makes no version of new lines that only look otherwise', () => {
  const lines = Array.from({ length: 9 }, (_, line) => `Строка ${line} о том, что ещё нужно купить`)
  // Ten saves, from no bold line to nine. The markup changes while the letters stay the same.
  for (let bold = 0; bold <= lines.length; bold++) {
    write(lines.map((line, at) => (at < bold ? `<strong>${line}</strong>` : line)).join('</p><p>'))
  }
  expect(history().versions).toHaveLength(1)
})

// Shapes are bits, and the kept drawings are listed newest first. In the second row s0, s1 and s2
// go one after another while s3 and s4 come; 0b0111 and 0b11000 together still show all five. In
// the third row whatever was erased is back in 0b1111, so one version is enough.
it.each([
  ['at once', [0b1111, 0b0000], [0b0000, 0b1111]],
  ['one by one, while others are drawn', [0b0111, 0b1110, 0b11100, 0b11000], [0b11000, 0b0111]],
  ['and is there again', [0b0111, 0b0110, 0b0111, 0b1101, 0b1111], [0b1111]],
])('keeps a drawing that was erased %s', (_name, drawn, kept) => {
  const { id } = app.invoke('items:create', {
    type: 'diagram',
    title: 'Схема',
    project_id: app.projectId,
  })
  // A bit for each shape that stands there. Erased ones stay in the scene.
  const draw = (shapes: number) => {
    // All five shapes are written each time, and a zero bit just sets the flag: 0b0110 marks s0,
    // s3 and s4 as deleted.
    const elements = Array.from({ length: 5 }, (_, place) => ({
      ...{ id: `s${place}`, type: 'rectangle', x: place, y: 0, width: 10, height: 10 },
      isDeleted: (shapes & (1 << place)) === 0,
    }))
    const body = serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
    app.invoke('items:update', { id, body })
    return body
  }
  // Finds the bits again by the exact body. A body that came back altered would give undefined and
  // fail the comparison.
  const bodies = new Map(drawn.map(shapes => [draw(shapes), shapes]))
  const { versions } = app.invoke('history:load', { itemId: id })
  expect(versions.map(version => bodies.get(bodyOf(version) ?? ''))).toEqual(kept)
})

it('keeps what one window has written when another one replaces it', () => {
  write('Здесь')
  const body = '<p>Там</p>'
  // The last argument makes the request come from another window. No time passes, so the change of
  // writer alone has to separate the versions, while the two later saves from the first window
  // still share one.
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
  // Going back adds no version. Один is there twice: as the note's first text and as the named
  // version.
  expect(bodies()).toEqual(['<p>Два</p>', '<p>Один</p>', '<p>Один</p>'])

  write('Иначе')
  expect(bodies()).toEqual(['<p>Иначе</p>', '<p>Два</p>', '<p>Один</p>', '<p>Один</p>'])
  expect(app.invoke('versions:checkout-state', { itemId: page.id })).toBeNull()
})

it('brings the newer text back, and all that has changed since an older one was gone on from', () => {
  // The id serves as the text too, so entries can be told apart at a glance.
  const entry = (id: string, done = false) => ({ id, text: id, done })
  const update = (change: object) => app.invoke('items:update', { id: page.id, ...change })
  update({ checklist: [entry('a')], priority: 'low' })
  app.invoke('versions:create', { itemId: page.id })
  const [older] = history().versions
  update({ body: '<p>Два</p>', checklist: [entry('a'), entry('b')], priority: 'high' })
  const [newer] = history().versions

  app.invoke('versions:activate', { id: older?.id ?? '' })
  update({ checklist: [entry('a', true)], due_date: '2030-01-07', status: 'done' })
  const gone_on_from = older?.id ?? ''
  // Merges against the older version: b and the high priority come from the newer one, while the
  // tick on a, the date and the status come from what was done since. The low priority of the
  // older version doesn't count as a change.
  expect(app.invoke('versions:activate', { id: newer?.id ?? '', gone_on_from })).toMatchObject({
    body: '<p>Два</p>',
    checklist: [entry('a', true), entry('b')],
    priority: 'high',
    due_date: '2030-01-07',
    status: 'done',
  })
  expect(app.invoke('versions:checkout-state', { itemId: page.id })).toBeNull()
  expect(bodies().slice(0, 3)).toEqual(['<p>Два</p>', '<p>Один</p>', '<p>Два</p>'])
})

// Each row gives what was written in the older text and what the merge must return. A sentence, a
// word and a tick are carried over; a slip, a single letter and a replaced line leave the newer
// text exactly as it was.
it.each([
  [
    'a sentence',
    '<p>Лодка</p><p>Река. Завтра пойдёт дождь.</p>',
    '<p>Лодка. Река</p><p>Река. Завтра пойдёт дождь.</p>',
  ],
  ['a word', '<p>Лодка</p><p>Река</p><p>Весло</p>', '<p>Лодка. Река</p><p>Река</p><p>Весло</p>'],
  ['a slip', '<p>Лодка</p><p>Рекаъ</p>', '<p>Лодка. Река</p><p>Река</p>'],
  [
    'a tick',
    '<p>Лодка</p><p>Река</p><ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span></span></li></ul>',
    '<p>Лодка. Река</p><p>Река</p><ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span></span></li></ul>',
  ],
  ['a letter instead of all', '<p>М</p>', '<p>Лодка. Река</p><p>Река</p>'],
  ['a line instead of another', '<p>Лодка</p><p>Купить весло</p>', '<p>Лодка. Река</p><p>Река</p>'],
])(
  'brings the newer text back whole, after %s was written in an older one',
  (_what, since, whole) => {
    const update = (body: string) => app.invoke('items:update', { id: page.id, body })
    update('<p>Лодка</p><p>Река</p>')
    app.invoke('versions:create', { itemId: page.id })
    // Has to be read before the next update, which puts another version in first place.
    const gone_on_from = history().versions[0]?.id ?? ''
    update('<p>Лодка. Река</p><p>Река</p>')
    const id = history().versions[0]?.id ?? ''
    app.invoke('versions:activate', { id: gone_on_from })
    update(since)
    expect(app.invoke('versions:activate', { id, gone_on_from }).body).toBe(whole)
    // Also holds where the merge left the writing out: it can still be found in the history.
    expect(bodies()).toContain(since)
    expect(app.invoke('versions:checkout-state', { itemId: page.id })).toBeNull()
  },
)

it.each([
  ['a picture was deleted', '<p>Цена 120</p>'],
  ['a digit was corrected', '<p>Цена 150</p><img src="p" data-attachment-id="p">'],
  ['a digit was added', '<p>Цена 1200</p><img src="p" data-attachment-id="p">'],
])(
  'brings the newer text back as it was, and tells so, where %s in an older one',
  async (_what, since) => {
    const told: string[] = []
    app.backend.onEvent(name => told.push(name))
    const update = (body: string) => app.invoke('items:update', { id: page.id, body })
    const older = '<p>Цена 120</p><img src="p" data-attachment-id="p">'
    update(older)
    app.invoke('versions:create', { itemId: page.id })
    const gone_on_from = history().versions[0]?.id ?? ''
    update(`${older}<p>Лодка</p>`)
    const id = history().versions[0]?.id ?? ''
    app.invoke('versions:activate', { id: gone_on_from })
    update(since)
    expect(app.invoke('versions:activate', { id, gone_on_from }).body).toBe(`${older}<p>Лодка</p>`)
    // The event may come after the answer, so it is waited for.
    await vi.waitFor(() => expect(told).toContain('app:toast'))
    // Nothing here names that version; bringing the newer text back has to do so when it can't
    // take the change over.
    expect(history().versions.find(version => bodyOf(version) === since)?.kind).toBe('named')
  },
)

it('takes what was done since from the newest text, also while another version is shown', () => {
  const versions = ['Один', 'Один. Два', 'Один. Два. Три'].map(text => {
    write(text)
    app.invoke('versions:create', { itemId: page.id })
    return history().activeVersionId ?? ''
  })
  // In the order of writing, oldest first, unlike the history.
  const [oldest = '', gone_on_from = '', id = ''] = versions
  app.invoke('versions:activate', { id: gone_on_from })
  write('Один. Два</p><p>С тех пор')
  // Now the shown text is neither the one gone on from nor the one with the new paragraph, so a
  // merge that took the shown text would lose С тех пор.
  app.invoke('versions:activate', { id: oldest })
  expect(app.invoke('versions:activate', { id, gone_on_from }).body).toBe(
    '<p>Один. Два. Три</p><p>С тех пор</p>',
  )
})

it('brings a newer drawing back with what was drawn since, or tells where that is', async () => {
  const { id } = app.invoke('items:create', {
    type: 'diagram',
    title: 'Схема',
    project_id: app.projectId,
  })
  const draw = (texts: Record<string, string>) => {
    const elements = Object.entries(texts).map(([id, text]) => ({ id, type: 'text', text }))
    const body = serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
    app.invoke('items:update', { id, body })
    app.invoke('versions:create', { itemId: id })
    return app.invoke('history:load', { itemId: id }).activeVersionId ?? ''
  }
  const told: string[] = []
  app.backend.onEvent(name => told.push(name))
  const gone_on_from = draw({ a: '', b: 'Дом' })
  const newer = draw({ a: 'План', b: 'Дом', c: '' })
  // Draws `since` on top of the first drawing, then asks for the newer one and returns the
  // elements of the merge. Another kind of body gives an empty list, which fails the comparison.
  const bringBack = (since: Record<string, string>) => {
    app.invoke('versions:activate', { id: gone_on_from })
    draw(since)
    const { body } = app.invoke('versions:activate', { id: newer, gone_on_from })
    const scene = parseDiagramItemBody(body)
    return scene.kind === 'excalidraw' ? scene.payload.elements : []
  }
  const [a, b] = [
    { id: 'a', text: 'План' },
    { id: 'b', text: 'Дом' },
  ]
  // b is left out of what was drawn since and yet stays, and d is added behind. The list has to
  // match in length as well.
  expect(bringBack({ a: '', d: '' })).toMatchObject([a, b, { id: 'c' }, { id: 'd' }])
  for (const since of [
    { a: 'Сад', b: 'Дом' },
    { a: '', b: 'Сад' },
  ]) {
    // Empties the same array the listener fills. Otherwise the toast of the round before would
    // satisfy the wait.
    told.length = 0
    expect(bringBack(since)).toMatchObject([a, b, { id: 'c' }])
    await vi.waitFor(() => expect(told).toContain('app:toast'))
  }
})

it('keeps the present text when the version that held it was deleted', () => {
  app.invoke('versions:create', { itemId: page.id })
  write('Два')
  const [active, first] = history().versions
  app.invoke('versions:delete', { id: active?.id ?? '' })
  expect(app.invoke('items:get', { id: page.id })?.body).toBe('<p>Два</p>')
  // After the deletion the page's text could be lost by this switch, so by now a version has to
  // hold it again.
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
  // A time used twice would shorten the set, and a wrong order would show after sorting, so this
  // checks both.
  expect([...new Set(times)].sort().reverse()).toEqual(times)
})

it.each([
  ['ahead', 3650, ['2026-03-05', '2026-03-05', '2026-03-05', '2026-03-05']],
  ['behind', -3650, ['2026-03-05', '2026-03-05', '2026-03-05', '2026-03-05']],
])('dates versions rightly once a clock that was years %s is right again', (_name, days, dates) => {
  const { now } = app.clock
  // Ten years off, either way. The versions saved meanwhile must keep their order and still end up
  // on the right day once the clock is set back below.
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
  // The two emoji share the first half of their surrogate pair, so a reference can end in the
  // middle of one. JSON.stringify escapes a lone half, and joining the parts makes the pair whole
  // again.
  const paragraphs = Array.from({ length: 300 }, (_, line) => `<p>Абзац ${line} 👍 о том о сём</p>`)
  for (let day = 0; day < 100; day++) {
    app.clock.pass(24 * 60 * MINUTE)
    // Takes out none, one or two paragraphs and puts in two, at a place that jumps by 37: day 5
    // replaces two at 185. After 100 days the 300 paragraphs have become 401.
    paragraphs.splice((day * 37) % 300, day % 3, `<p>Запись ${day} 👎</p>`, `<p>День ${day}</p>`)
    texts.unshift(paragraphs.join(''))
    app.invoke('items:update', { id: page.id, body: texts[0] })
  }
  await packVersions(app.store)
  expect(bodies()).toEqual(texts)
  const size = app.store.get<{ kept: number }>(
    'SELECT sum(length(content)) AS kept FROM version_texts',
  )
  // There are 101 texts, so all of them together get about the room of two.
  expect(size?.kept).toBeLessThan(texts.join('').length / 50)

  // Others are told by those that go or that become the active one.
  const versions = history().versions
  // From the back to the front: a removal at 70 leaves places 50 and 30 as they were, so the list
  // loaded once still fits `texts`.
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

// Whatever one writes, erases, moves and undoes: of no text that was ever saved do the versions lack
// more than a few lines.
const SEEDS = Array.from({ length: 20 }, (_, at) => at + 1)
it.each(SEEDS)('finds what was erased among the versions (seed %i)', seed => {
  let state = seed * 7919
  // The same seed replays the same edits. The product stays far below 2 ** 53 and is therefore
  // exact, and the state never becomes 0, where it would stick.
  const random = (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
  const letters = (count: number) =>
    Array.from({ length: count }, () => String.fromCharCode(1072 + random(32))).join('')
  const newLine = () => `<p>${letters(3 + random(40))}</p>`
  const saved: string[][] = []
  let lines = [newLine()]
  // The most seconds between two saves. At 5 a whole run takes no more than 150 * 4 = 600 seconds,
  // so time hardly separates versions; at 240 it takes hours.
  const pace = [5, 30, 240][seed % 3] ?? 0
  for (let turn = 0; turn < 150; turn++) {
    const at = random(lines.length + 1)
    const some = 1 + random(random(4) === 0 ? 12 : 2)
    // Four in ten insert, four erase, one moves lines to the end and one goes back to one of the
    // last nine saved texts. On the first turn none is saved, random(0) gives NaN, and the text
    // becomes empty.
    const what = random(10)
    if (what < 4) lines.splice(at, 0, ...Array.from({ length: some }, newLine))
    else if (what < 8) lines.splice(at, some)
    else if (what === 8) lines.push(...lines.splice(at, some))
    else lines = saved[saved.length - 1 - random(Math.min(saved.length, 9))]?.slice() ?? []
    // Two places at once.
    if (random(5) === 0) lines.splice(0, 1, newLine())
    // A copy, since later turns change `lines` in place.
    saved.push([...lines])
    app.invoke('items:update', { id: page.id, body: lines.join('') })
    if (random(20) === 0) app.invoke('items:update', { id: page.id, title: letters(5) })
    app.clock.pass(random(pace) * 1000)
  }
  // A line counts as kept if it stands in any version, not necessarily together with its
  // neighbours.
  const kept = new Set(bodies().flatMap(body => body?.match(/<p>.*?<\/p>/g) ?? []))
  const lost = saved.map(text => textOfHtml(text.filter(line => !kept.has(line)).join('')).length)
  // A line has 3 to 42 letters, so two of the longest may be missing from a saved text, but not
  // three.
  expect(Math.max(...lost)).toBeLessThanOrEqual(100)
  // Nor does each change make a version.
  expect(history().versions.length).toBeLessThan(150)
})
