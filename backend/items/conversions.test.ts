/*
 * Checks the conversion of pages between HTML and text through the app's channels, on a backend
 * started anew for each test. The tables of cases compare whole bodies, so a small change in the
 * markup shows up here. The later tests look at what surrounds a conversion: a body typed
 * meanwhile, a page that expected another body, and the way back through the version that was
 * kept.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { AnswerOf, PayloadOf } from '../../shared/channels/channel'
import type { AppChannels } from '../../shared/channels/index'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

/**
 * Makes a note and answers its id. The date line is switched off so that the body holds only what
 * the test gave. The title counts too: its ending can decide how a text is read.
 */
const page = (body: string, format: 'html' | 'text' = 'html', title = 'Страница') =>
  app.invoke('items:create', {
    type: 'note',
    title,
    project_id: app.projectId,
    body,
    body_format: format,
    prepend_note_date: false,
  }).id

// Answers late when the DOM is needed.
const convert = async (payload: PayloadOf<AppChannels['items:convert-format']>) =>
  (await app.request('items:convert-format', payload)) as AnswerOf<
    AppChannels['items:convert-format']
  >

describe('a document as text', () => {
  // The last value tells whether the text lost something. A heading loses its level, while
  // paragraphs and a lone code block can be told in full, so only the heading is lossy.
  it.each([
    ['paragraphs', '<p>а &amp; б</p><p><br></p><p>в</p>', 'а & б\n\nв', false],
    ['a heading', '<h1>а</h1><p>б</p>', 'а\nб', true],
    [
      'one code block',
      '<div class="note-code-block note-code-json" data-lang="json" data-source="{&quot;a&quot;: &quot;&lt;p&gt;&quot;}" data-lang-pinned="true"><span class="note-code-source-store">{"a": "&lt;p&gt;"}</span></div>',
      '{"a": "<p>"}',
      false,
    ],
    [
      'a code block about itself, with empty lines and the line for the caret',
      '<div class="note-code-block note-code-css" data-lang="css" data-source=".note-code-block {}\n\n\n\n.b {}"><span class="note-code-source-store">.note-code-block {}\n\n\n\n.b {}</span></div><p><br></p>',
      '.note-code-block {}\n\n\n\n.b {}',
      false,
    ],
  ])('%s', async (_name, html, text, isLossy) => {
    const id = page(html)
    const { item, anchorVersionId } = await convert({ id, to: 'text' })
    expect(item).toMatchObject({ body: text, body_format: 'text' })
    // Only a lossy conversion answers the id of a version to go back to.
    expect(anchorVersionId !== null).toBe(isLossy)
    // The former page is the second version in the list, so the first is skipped.
    const [, former] = app.invoke('history:load', { itemId: id }).versions
    expect(former?.kind).toBe('restore_point')
    // The version is kept with or without loss, and holds the HTML just as it was before.
    expect(app.invoke('versions:get', { id: former?.id ?? '' }).body).toBe(html)
    expect(former?.convert_anchor ?? false).toBe(isLossy)
  })
})

describe('a text as document', () => {
  // Blanks that HTML would fold together or drop, such as two spaces, a leading indent or a tab,
  // are expected inside this span. Single spaces between words stay bare.
  const kept = (blanks: string) => `<span style="white-space: pre-wrap">${blanks}</span>`
  // The title steers the reading: .md is taken as Markdown and .json becomes a code block. The
  // .csv cases here must stay paragraphs: in two of them semicolons or tabs part the columns, and
  // in the third the lines differ in their number of commas.
  it.each([
    ['Заметка', 'а\n \n<б>', '<p>а</p><p><br></p><p>&lt;б&gt;</p>'],
    ['Стихи', 'а  б\n  в\n\tг', `<p>а${kept('  ')}б</p><p>${kept('  ')}в</p><p>${kept('\t')}г</p>`],
    [
      'копия.md',
      `[а](zelkora://p/note/b#abcde)\n\n![в](zelkora-attachment://n_1/${'0'.repeat(64)}.png)\n\n[г](zelkora:x)`,
      `<p><a href="zelkora://p/note/b#abcde" class="zelkora-item-link">а</a></p><figure class="note-img-figure"><img src="zelkora-attachment://n_1/${'0'.repeat(64)}.png" data-attachment-id="${'0'.repeat(64)}" alt="в"></figure><p>г (zelkora:x)</p>`,
    ],
    [
      'план.md',
      '# а\n\n- [x] б',
      '<h1>а</h1><ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>б</span></li></ul>',
    ],
    [
      'копия страницы.md',
      '> **💡** а\n\n<u>б</u><br><mark>в</mark>',
      '<div class="note-callout" data-kind="tip"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>а</p></div></div><p><u>б</u><br><mark style="background-color: #fef08a">в</mark></p>',
    ],
    [
      'запись.md',
      '---\r\ntitle: а\r\ntags:\r\n  - б\r\n---\r\n\r\nв',
      '<div class="note-code-block note-code-yaml" data-lang="yaml" data-source="title: а\ntags:\n  - б"><span class="note-code-source-store">title: а\ntags:\n  - б</span></div><p>в</p>',
    ],
    [
      'данные.json',
      '{"а": 1}',
      '<div class="note-code-block note-code-json" data-lang="json" data-source="{&quot;а&quot;: 1}"><span class="note-code-source-store">{"а": 1}</span></div>',
    ],
    ['опись.csv', 'Что;Цена, ₽\nстол;12,5', '<p>Что;Цена, ₽</p><p>стол;12,5</p>'],
    [
      'опыт.csv',
      't\tA, B, C\n0,5\t0,1',
      '<p>t<span style="white-space: pre-wrap">\t</span>A, B, C</p><p>0,5<span style="white-space: pre-wrap">\t</span>0,1</p>',
    ],
    ['мысли.csv', 'Да, нет\nИ ещё', '<p>Да, нет</p><p>И ещё</p>'],
  ])('%s', async (title, text, html) => {
    const id = page(text, 'text', title)
    expect((await convert({ id, to: 'html' })).item).toMatchObject({
      body: html,
      body_format: 'html',
    })
  })
})

it('a list with commas becomes a table, cell by cell', async () => {
  // Covers a comma and a line break inside quotes, a number with leading zeros, quotes that wrap
  // only part of a cell, empty cells, and a last line break that must add no row.
  const text = '"Имя",Телефон,Заметка\r\n"Ким, Анна",007,"раз\nдва | *три*"\r\n"О" или "А",,\r\n'
  const id = page(text, 'text', 'Люди.csv')
  const { body } = (await convert({ id, to: 'html' })).item
  // Reads the rows first and then the paragraph in each cell, so the test doesn't depend on the
  // markup around them.
  const rows = [...(body ?? '').matchAll(/<tr>(.*?)<\/tr>/g)].map(([, row = '']) =>
    [...row.matchAll(/<p>(.*?)<\/p>/g)].map(([, cell]) => cell),
  )
  // The signs | and * stay plain characters: a cell is not read as Markdown. An empty cell holds a
  // line break.
  expect(rows).toEqual([
    ['Имя', 'Телефон', 'Заметка'],
    ['Ким, Анна', '007', 'раз<br>два | *три*'],
    ['"О" или "А"', '<br>', '<br>'],
  ])
})

it('keeps what was typed while the document was made', async () => {
  const id = page('старое', 'text')
  // Not awaited on purpose: the update below has to land after the conversion has read the old
  // body and before it looks at the page again.
  const conversion = convert({ id, to: 'html' })
  app.invoke('items:update', { id, body: 'новое' })
  await expect(conversion).rejects.toThrow('Страница изменилась')
  // Neither the body nor the format of the refused conversion was stored.
  expect(app.invoke('items:get', { id })).toMatchObject({ body: 'новое', body_format: 'text' })
})

it('turns a page into a text only when it still is what the page took it for', async () => {
  const id = page('<p>старое</p>')
  // expectedBody is what the page believes is stored; html is the document it wants turned into
  // text.
  const flip = (expectedBody: string, html: string) =>
    app.request('items:flip-page-to-text', {
      id,
      title: 'Т',
      expectedBody,
      source: { kind: 'document', html },
    })
  // The stored body is another one than expected, so the answer is a reason and not an error.
  expect(await flip('<p>другое</p>', '<p>х</p>')).toEqual({ flipped: false, reason: 'stale-body' })
  // The heading makes this lossy, so an anchor is answered along with the flip.
  const { anchorVersionId } = (await flip('<p>старое</p>', '<h1>новое</h1>')) as {
    anchorVersionId: string
  }
  expect(app.invoke('items:get', { id })).toMatchObject({ title: 'Т', body: 'новое' })
  // The anchor holds the document that was sent with the flip, not the body that was stored before
  // it.
  expect(app.invoke('versions:get', { id: anchorVersionId }).body).toBe('<h1>новое</h1>')
})

it('takes a conversion back, and nothing that was done since', async () => {
  // A table can't survive as text, so each conversion below is lossy and has an anchor.
  const table = '<table><tbody><tr><td><p>а</p></td></tr></tbody></table>'
  const id = page(table)
  const before = app.invoke('items:get', { id })
  // Converts at once but answers a function that takes it back later, so that a test can change
  // the item in between.
  const undo = async () => {
    const { anchorVersionId } = await convert({ id, to: 'text' })
    return () => app.invoke('versions:activate', { id: anchorVersionId ?? '', only_text: true })
  }
  const takeBack = await undo()
  expect(takeBack()).toMatchObject({ body: before?.body, body_format: 'html' })
  // It is the page again, and no older version that one looks at.
  expect(app.invoke('versions:checkout-state', { itemId: id })).toBeNull()
  // The first way back restored the table, so this converts the same document a second time.
  const takeBackLater = await undo()
  const done = {
    status: 'done',
    due_date: '2030-01-07',
    labels: [{ name: 'Важно', color: '#ff0000' }],
    checklist: [{ id: 'a', text: 'Паспорт', done: true }],
  }
  app.invoke('items:update', { id, ...done })
  // With only_text the body and its format return, while status, date, labels and checklist keep
  // what was set after the conversion.
  expect(takeBackLater()).toMatchObject({ body: before?.body, body_format: 'html', ...done })
})
