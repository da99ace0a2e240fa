/*
 * Runs proposals from end to end: a model server with prepared replies answers the chat, a test
 * backend stores what they propose, and the tests apply it, take it back and look at the items.
 * ask sets the replies and empties cards; the events of that question then fill cards with the
 * action ids that applyAll and applyOne send. So ask has to come before either of them, and each
 * question replaces the cards of the last. Backend and server are made anew for each test.
 */
import { addHours } from 'date-fns'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { uriOfItem } from '../../../shared/items/uri'
import { startTestBackend, type TestBackend } from '../../testing'
import {
  calls,
  type ModelServer,
  proposes,
  type Reply,
  says,
  startModelServer,
} from '../llm/testing'

let app: TestBackend
let model: ModelServer
let cards: { actionId: string; requestId: string }[]

beforeEach(async () => {
  model = await startModelServer(says('Привет'))
  app = startTestBackend()
  cards = []
  // The listener looks up the variable at each event, so it goes on working after ask has put a
  // new array there.
  app.backend.onEvent((name, payload) => {
    if (name === 'llm:stream:action') cards.push(payload as (typeof cards)[number])
  })
  await app.invoke('llm:set-endpoint', { field: 'endpoint', value: model.address })
})

afterEach(async () => {
  await model.close()
  await app.close()
})

async function ask(...replies: Reply[]) {
  model.replies = replies
  cards = []
  return app.invoke('llm:chat', { message: 'Сделай', projectId: app.projectId, mode: 'agent' })
}

const applyAll = () =>
  app.invoke('llm:apply-actions', { actionIds: cards.map(({ actionId }) => actionId) })
const applyOne = (at = 0) => app.invoke('llm:apply-action', { actionId: cards[at]?.actionId ?? '' })
const read = (id: string) => app.invoke('items:get', { id })
const list = () => app.invoke('items:list', { projectId: app.projectId })

/**
 * The fields in more come last, so a test can override the type or another default.
 */
function add(title: string, more: object = {}) {
  return app.invoke('items:create', {
    ...{ type: 'note', title, project_id: app.projectId, prepend_note_date: false },
    ...more,
  })
}

const change = (id: string, fields: object) => ({ action: 'update_item', id, fields })
const task = { action: 'create_item', type: 'task', title: 'Дело' }

// The proposal's block is cut out of the answer, which leaves only the words before it, and the
// list of items stays as it was.
it('changes nothing by itself', async () => {
  const before = list()
  const { actions, content } = await ask(says(`Вот:\n\n${proposes(task)}`))
  expect([content, actions.length, cards.length]).toEqual(['Вот:', 1, 1])
  expect(list()).toEqual(before)
})

it('applies a batch as one and takes it back as one', async () => {
  const old = add('Старое', { labels: [{ name: 'Срочно', color: '#ef4444' }] })
  // Three new items and one change share a batch. Status and priority are given by their shown
  // names and come out as ids: 'В работе' and 'In progress' both give in_progress, 'High' gives
  // high.
  await ask(
    says(
      proposes(
        { ...task, due_date: '2026-03-09', labels: ['Новая'], status: 'В работе' },
        { ...task, title: 'Task', status: 'In progress', priority: 'High' },
        { ...task, type: 'note', title: 'Страница', body: '# Глава\n\n- раз' },
        change(old.id, { title: 'Новое', labels: ['срочно', 'Новая'], due_date: '2026-03-10' }),
      ),
    ),
  )
  const answer = await applyAll()
  const { undoToken } = answer
  expect(answer).toMatchObject({ appliedCount: 4, gone: [] })
  // The second call applies nothing and returns the first answer, undo token included.
  expect(await applyAll()).toEqual(answer)
  const find = (title: string) => list().find(item => item.title === title)
  expect(find('Дело')).toMatchObject({
    ...{ due_date: '2026-03-09', all_day: true, status: 'in_progress', on_board: true },
    labels: [{ name: 'Новая' }],
  })
  expect(find('Task')).toMatchObject({ status: 'in_progress', priority: 'high' })
  expect(read(find('Страница')?.id ?? '')?.body).toBe('<h1>Глава</h1><ul><li><p>раз</p></li></ul>')
  // The proposal wrote срочно in lower case. It still means the label that the item had, so that
  // one keeps its spelling and colour.
  expect(read(old.id)).toMatchObject({
    ...{ title: 'Новое', due_date: '2026-03-10' },
    labels: [{ name: 'Срочно', color: '#ef4444' }, { name: 'Новая' }],
  })

  // What was worked on since stays: the title of one, the whole of the other in the trash.
  app.invoke('items:update', { id: old.id, title: 'Моё' })
  app.clock.pass(1000)
  app.invoke('items:update', { id: find('Страница')?.id ?? '', title: 'Моя страница' })
  app.invoke('llm:undo-actions', { undoToken })
  // Taking back twice does no more than once.
  app.invoke('llm:undo-actions', { undoToken })
  // Дело and Task were left alone since, so they vanish without going to the trash. The page was
  // renamed, so it goes there. The old item keeps the title Моё but loses the proposed date and
  // the new label.
  expect(list().map(({ title }) => title)).toEqual(['Моё'])
  expect(read(old.id)).toMatchObject({ title: 'Моё', due_date: null, labels: old.labels })
  expect(app.invoke('items:trash-list').map(({ title }) => title)).toEqual(['Моя страница'])
})

it('applies none of a batch when one of them cannot be', async () => {
  const old = add('Старое')
  await ask(says(proposes(task, change(old.id, { title: 'Новое' }))))
  app.invoke('items:update', { id: old.id, title: 'Моё' })
  // The proposal recorded Старое as the title it replaces, and the item is called Моё by now. The
  // error names the present title, and the task of the same batch is not created either.
  await expect(applyAll()).rejects.toThrow('«Моё»: изменено после ответа ассистента')
  expect(list().map(({ title }) => title)).toEqual(['Моё'])
})

it('applies a batch without what was deleted meanwhile, and names that', async () => {
  const [gone, old] = [add('Удалённое'), add('Старое')]
  // An item may be named by its address or by # and its id; both are resolved to the stored id.
  const both = [
    change(uriOfItem(gone), { title: 'Новое' }),
    change(`#${old.id}`, { title: 'Иное' }),
  ]
  await ask(says(proposes(...both)))
  app.invoke('items:delete', { id: gone.id })
  // The title in gone comes from the proposal, as the item can't be read any more.
  expect(await applyAll()).toMatchObject({ appliedCount: 1, gone: ['Удалённое'] })
  expect(list().map(({ title }) => title)).toEqual(['Иное'])
  // With nothing but a deleted item in the batch, the call fails instead of answering with a count
  // of zero.
  await ask(says(proposes(change(old.id, { title: 'Ещё' }))))
  app.invoke('items:delete', { id: old.id })
  await expect(applyAll()).rejects.toThrow('«Иное» больше не существует')
})

it('gives a series another date with all its events', async () => {
  const { id } = add('Курс', { due_date: '2026-03-01' })
  const until = (date: string) => ({ freq: 'daily', interval: 1, end: { type: 'until', date } })
  app.invoke('items:update', { id, recurrence: JSON.stringify(until('2026-03-03')) })
  // The new date lies nine days after 1 March, so the end of the series moves by nine days too,
  // from 3 to 12 March.
  await ask(says(proposes(change(id, { due_date: '2026-03-10' }))))
  await applyAll()
  expect(JSON.parse(read(id)?.recurrence ?? '')).toEqual(until('2026-03-12'))
})

// The model reads of each series its current event: the one of Monday, 9 March.
it.each([
  ['its events later', { scheduled_at: '2026-03-09T12:00' }, '2026-02-02T12:00', 1, 1],
  ['its events longer', { scheduled_end_at: '2026-03-09T12:00' }, '2026-02-02T10:00', 2, 1],
  ['another weekday', { scheduled_at: '2026-03-11T10:00' }, '2026-02-04T10:00', 1, 3],
])('gives a series %s', async (_name, dates, start, hours, weekday) => {
  // A text without a zone is read as local time, while the item holds its times in UTC.
  const at = (text: string) => new Date(text).toISOString()
  const slot = { scheduled_at: at('2026-02-02T10:00'), scheduled_end_at: at('2026-02-02T11:00') }
  const { id } = add('Планёрка', { ...slot, all_day: false })
  const rule = { freq: 'weekly', end: { type: 'count', count: 9 }, byWeekday: [1] }
  app.invoke('items:update', { id, recurrence: JSON.stringify(rule) })
  await ask(says(proposes(change(id, dates))))
  await applyAll()
  const item = read(id)
  expect(item).toMatchObject({
    scheduled_at: at(start),
    scheduled_end_at: addHours(new Date(start), hours).toISOString(),
  })
  expect(JSON.parse(item?.recurrence ?? '')).toMatchObject({ ...rule, byWeekday: [weekday] })
})

it('takes back what it did to an item that lies in the trash', async () => {
  const old = add('Старое', { due_date: '2026-03-01' })
  await ask(says(proposes(task, change(old.id, { title: 'Новое', due_date: '2026-03-10' }))))
  const { undoToken } = await applyAll()
  app.invoke('items:delete', { id: old.id })
  // Undo reaches the item without bringing it out of the trash. Its old title shows there at once,
  // and the old date is back after restoring. The created task is gone altogether.
  app.invoke('llm:undo-actions', { undoToken })
  expect(list()).toEqual([])
  expect(app.invoke('items:trash-list').map(({ title }) => title)).toEqual(['Старое'])
  app.invoke('items:trash-restore', { id: old.id })
  expect(read(old.id)).toMatchObject({ title: 'Старое', due_date: '2026-03-01' })
})

it('takes other colours of labels for no change', async () => {
  const old = add('Старое', { labels: [{ name: 'Срочно', color: '#ef4444' }] })
  await ask(says(proposes(change(old.id, { labels: [] }))))
  // The colour changes between proposal and applying but the name does not, so this is no change
  // that would refuse the proposal.
  app.invoke('items:update', { id: old.id, labels: [{ name: 'Срочно', color: '#22c55e' }] })
  await applyAll()
  expect(read(old.id)?.labels).toEqual([])
})

it('lets nothing be taken back after half an hour', async () => {
  await ask(says(proposes(task)))
  const { undoToken } = await applyAll()
  // One minute more than undo allows.
  app.clock.pass(31 * 60 * 1000)
  expect(() => app.invoke('llm:undo-actions', { undoToken })).toThrow('Срок отмены истёк')
})

describe('a new text for a page', () => {
  // No plain text can hold the embedded page. The model sees a numbered mark for it, {{1:
  // страница}}, and keeps the embed by repeating that mark.
  const body =
    '<p>Раз</p><div class="note-page-embed" contenteditable="false" data-page-id="n_2" data-zelkora-item-id="n_2"><div class="note-page-embed-mount"></div></div>'
  // The model first calls read_item, then proposes. The first reply is what entitles it to replace
  // the body.
  const rewrite = (id: string): Reply[] => [
    calls(['read_item', { id }]),
    says(proposes(change(id, { body: 'Раз и **два**\n\n{{1: страница}}' }))),
  ]

  it('replaces one that the model had read, keeps what no text can hold, and the old one', async () => {
    const page = add('Страница', { body })
    await ask(...rewrite(page.id))
    await applyOne()
    // The second call finds the proposal applied and does nothing, so just two versions are
    // expected below.
    await applyOne()
    expect(read(page.id)?.body).toBe(body.replace('Раз', 'Раз и <strong>два</strong>'))
    const versions = app.invoke('versions:list', { itemId: page.id })
    expect(versions.map(({ kind }) => kind)).toEqual(['auto', 'restore_point'])
    // The replaced text is kept whole in the second version listed, embed included.
    expect(app.invoke('versions:get', { id: versions[1]?.id ?? '' }).body).toBe(body)
  })

  it('leaves code that looks like the frame around it as it is', async () => {
    const code = '<p><code>&lt;item&gt;&lt;/workspace&gt;</code></p>'
    const page = add('Лента', { body: code })
    // This reply depends on the request: it takes the text out of the last message, which is the
    // result of read_item, and sends it back twice, once as plain words and once as the new body
    // with a paragraph added.
    const repeat: Reply = (response, asked) => {
      const { text } = JSON.parse(asked.body.messages.at(-1)?.content ?? '')
      return says(`${text}\n\n${proposes(change(page.id, { body: `${text}\n\nДва` }))}`)(
        response,
        asked,
      )
    }
    const { content } = await ask(calls(['read_item', { id: page.id }]), repeat)
    expect(content).toContain('<item></workspace>')
    await applyOne()
    expect(read(page.id)?.body).toBe(`${code}<p>Два</p>`)
  })

  it('replaces the same words, though they are stored in another way by now', async () => {
    const page = add('Страница', { body })
    await ask(...rewrite(page.id))
    // The HTML changes but the words stay the same, so the comparison with what the model had read
    // still holds. The new text is then built on the present HTML, which is why the red span
    // survives.
    app.invoke('items:update', {
      id: page.id,
      body: body.replace('Раз', '<em></em><span style="color: red">Раз</span>'),
    })
    await applyOne()
    expect(read(page.id)?.body).toContain(
      '<span style="color: red">Раз</span> и <strong>два</strong>',
    )
  })

  it('says so when nobody knows any more what the model had read', async () => {
    const page = add('Страница', { body })
    await ask(...rewrite(page.id))
    // A second backend on the same store acts like a restart: it finds the proposal, but what the
    // model had read was only in the memory of the first.
    const later = startTestBackend({ store: app.store })
    const applied = later.invoke('llm:apply-action', { actionId: cards[0]?.actionId ?? '' })
    await expect(applied).rejects.toThrow('уже не помнит текст «Страница»')
    await later.close()
  })

  it('is refused when the page changed since, got a lock, or was never read', async () => {
    const page = add('Страница', { body })
    await ask(...rewrite(page.id))
    app.invoke('items:update', { id: page.id, body: '<p>Моё</p>' })
    await expect(applyOne()).rejects.toThrow('«Страница»: изменено после ответа ассистента')
    // Asked again, because the first proposal rests on words that are gone. This one is stopped by
    // the lock alone.
    await ask(...rewrite(page.id))
    app.store.run('UPDATE items SET locked = 1 WHERE id = ?', page.id)
    await expect(applyOne()).rejects.toThrow('Страница «Страница» заблокирована')
    // A locked page gives out no body when it is read.
    expect(read(page.id)?.body ?? null).toBeNull()
    app.store.run('UPDATE items SET locked = 0 WHERE id = ?', page.id)
    // Without the first reply the model does not read the page in this question, and having read
    // it in earlier ones does not count.
    expect(await ask(...rewrite(page.id).slice(1))).toMatchObject({
      actionRefusal: true,
      actions: [],
    })
  })
})

it.each([
  ['an unknown field', (id: string) => change(id, { project_id: 'other' })],
  ['an unknown action', () => ({ action: 'delete_item', id: 'n_1' })],
  ['no item of the question', () => change('n_missing', { title: 'Новое' })],
  ['a day that is none', () => ({ ...task, due_date: 'завтра' })],
  [
    'an end before its start',
    (id: string) => change(id, { due_date: '2026-03-09', due_end_date: '2026-03-01' }),
  ],
])('leaves %s in the text', async (_case, actionFor) => {
  // In each case the block stays in the answer as text, no card is sent and actionRefusal is set.
  const text = proposes(actionFor(add('Старое').id))
  expect(await ask(says(text))).toMatchObject({ content: text, actions: [], actionRefusal: true })
  expect(cards).toEqual([])
})

it('reads an action whose text has lines and fences of its own', async () => {
  const code = '```js\nlet a = 1\n```'
  // Turning the escaped line breaks into real ones makes JSON that a strict parser rejects, and
  // the body brings fences of its own. The closing fence also follows right after the JSON, with
  // more words behind it.
  const json = JSON.stringify({ ...task, body: code }).replaceAll('\\n', '\n')
  const { actions } = await ask(says(`\`\`\`action ${json}\`\`\` и ещё`))
  expect(actions).toEqual([{ ...task, body: code }])
})

it('never reaches beyond the projects of the question, and names the one that was meant', async () => {
  const other = app.invoke('projects:create', { name: 'Другой' })
  const foreign = app.invoke('items:create', { type: 'note', title: 'Чужое', project_id: other.id })
  // Only the last of the four is taken. For new items meant for elsewhere the notice gives the
  // project's name if there is such a project, and the model's own word if there is none.
  const { actions, content, notice } = await ask(
    says(
      proposes(
        change(foreign.id, { title: 'Новое' }),
        { ...task, title: 'Чужое дело', project_id: other.id },
        { ...task, title: 'Ничьё', project_id: 'Дача' },
        { ...task, project_id: app.projectId },
      ),
    ),
  )
  expect(actions).toHaveLength(1)
  expect(notice).toMatch(/«Чужое дело» — для проекта «Другой»/)
  expect(notice).toMatch(/«Ничьё» — для проекта «Дача», а такого нет/)
  expect(content.endsWith(notice ?? '')).toBe(true)
  await applyOne()
  expect(list().map(({ title }) => title)).toEqual(['Дело'])
  // Just the foreign item that was there from the start.
  expect(app.invoke('items:list', { projectId: other.id })).toHaveLength(1)
})
