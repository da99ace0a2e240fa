/*
 * Exercises the chat channels on a test backend, from appending and cutting to hiding answers
 * whose pages are locked or gone. Most tests write to conversation "p" with `say` and read it back
 * with `shown`, where a hidden answer appears as an empty string. `maskings` counts the events
 * that tell pages about changed masks; those that follow from item changes come late, so tests
 * wait for `events` before they compare the count.
 */
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ChatMessage } from '../../../shared/channels/chat'
import { startTestBackend, type TestBackend } from '../../testing'

let app: TestBackend
let maskings: number

beforeEach(() => {
  app = startTestBackend()
  maskings = 0
  app.backend.onEvent(name => {
    if (name === 'chat:masking-changed') maskings += 1
  })
})
afterEach(() => app.close())

/**
 * Equal places give equal timestamps, which several tests need to tell apart messages that look
 * the same.
 */
const at = (place: number) => new Date(Date.UTC(2026, 0, 1, 0, 0, place)).toISOString()

/**
 * Any `answer`, even an empty object, makes it an assistant's message. Without `sources` in it the
 * answer is later hidden as "unknown".
 */
function say(content: string, place: number, answer?: Partial<ChatMessage>) {
  const message = { role: answer ? 'assistant' : 'user', content, timestamp: at(place), ...answer }
  app.request('chat:history-append', { projectKey: 'p', message })
}

const load = () => app.invoke('chat:history-load')
const shown = () => load().messagesByProject.p?.map(({ content }) => content) ?? []
const page = () =>
  app.invoke('items:create', { type: 'note', title: 'Страница', project_id: app.projectId }).id
const events = async () => {
  // Changes of items are gathered for a moment.
  await sleep(150)
  // What they cause is told a turn later. On a busy machine both timers end in the same one.
  await nextTurn()
}

it('keeps a conversation as the page sends it, equal messages apart', () => {
  expect(load()).toEqual({ empty: true, messagesByProject: {}, modeByProject: {} })
  const steps = [{ name: 'read_item', summary: 'Чтение' }]
  say('Да', 1)
  say('Да', 1)
  // `masked` is not stored. Whether an answer is hidden is worked out at each reading, and empty
  // sources hide nothing.
  say('Вот', 2, { sources: [], agentSteps: steps, masked: true })
  app.invoke('chat:mode-set', { projectKey: 'p', mode: 'agent' })
  expect(load()).toEqual({
    empty: false,
    messagesByProject: {
      p: [
        { role: 'user', content: 'Да', timestamp: at(1) },
        { role: 'user', content: 'Да', timestamp: at(1) },
        { role: 'assistant', content: 'Вот', timestamp: at(2), sources: [], agentSteps: steps },
      ],
    },
    modeByProject: { p: 'agent' },
  })
  expect(() => say('я'.repeat(1_000_001), 3)).toThrow('сообщение чата длиннее допустимого')
})

it('gives one conversation alone, and says where a proposal waits', () => {
  const source = page()
  const action = { action: 'create_project', name: 'x' } as const
  const answer = (projectKey: string, sources: string[]) => {
    // The action's id equals the key of its conversation, so the removal below names "r" twice.
    const pendingActions = [{ actionId: projectKey, createdAt: at(1), action }]
    const message = { role: 'assistant', content: 'Вот', timestamp: at(1), sources, pendingActions }
    app.request('chat:history-append', { projectKey, message })
  }
  say('Вопрос', 1)
  answer('q', [source])
  answer('r', [])
  const one = app.invoke('chat:history-load', { projectKey: 'q' })
  // Loading one conversation narrows the messages only: `empty` and the modes still speak of all
  // conversations.
  expect(one).toEqual({ ...load(), messagesByProject: { q: load().messagesByProject.q } })
  expect(app.invoke('chat:waiting-proposals')).toEqual(['q', 'r'])

  // With the answer its proposals are hidden.
  app.invoke('items:delete', { id: source })
  // "q" drops out because its answer is hidden, "r" because its list of proposals is now empty.
  app.invoke('chat:pending-action-remove', { projectKey: 'r', actionId: 'r' })
  expect(app.invoke('chat:waiting-proposals')).toEqual([])
})

// Columns: title, `keep`, the message to cut behind, the texts that are left and, in the last
// case, the timestamp of the last message the page knows.
it.each([
  ['behind the message that stays', 9, { role: 'user', timestamp: at(2) }, ['a', 'b']],
  ['behind the nearest of equal ones', 4, { role: 'user', timestamp: at(3) }, ['a', 'b', 'c', 'd']],
  ['nothing when that message is unknown', 1, { role: 'user', timestamp: at(8) }, [...'abcd', 'e']],
  ['by the count', 1, undefined, ['a']],
  ['everything', 0, undefined, []],
  ['nothing that another window has said', 1, undefined, ['a', 'e'], at(3)],
] as const)('cuts %s', (_case, keep, after, left, lastKnown?: string) => {
  // Places are 1, 2, 3, 3, so "c" and "d" share a timestamp. In the last case the known end is
  // therefore "d": with `keep` 1, "b" to "d" go, and "e", said later, stays.
  for (const [place, text] of ['a', 'b', 'c', 'd'].entries()) say(text, Math.min(place + 1, 3))
  say('e', 5)
  const last = lastKnown && ({ role: 'user', timestamp: lastKnown } as const)
  app.invoke('chat:history-truncate', { projectKey: 'p', keep, after, ...(last && { last }) })
  expect(shown()).toEqual(left)
})

it('hides answers by what they rest on, and tells only when that changes', async () => {
  const [one, other] = [page(), page()]
  say('Вопрос', 1)
  say('Про одну', 2, { sources: [one] })
  say('Про обе', 3, { sources: [one, other] })
  say('Ни о чём', 4, { sources: [] })
  say('Неизвестно', 5, {})
  await events()
  // Creating the pages left notes of changed items, but each append clears them before it adds its
  // own sources, so they cause no event.
  expect(maskings).toBe(0)

  app.invoke('items:delete', { id: other })
  // No answer rests on this second page, so its deletion must not add an event.
  app.invoke('items:delete', { id: page() })
  await events()
  expect(maskings).toBe(1)
  expect(shown()).toEqual(['Вопрос', 'Про одну', '', 'Ни о чём', ''])
  expect(load().messagesByProject.p?.[2]).toEqual({
    ...{ role: 'assistant', content: '', timestamp: at(3) },
    ...{ masked: true, maskedReason: 'missing' },
  })

  // Plain SQL fires the trigger on the items too, so this lock is noted. The check after the
  // restore finds both changes and tells of them once.
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', one)
  app.invoke('items:trash-restore', { id: other })
  await events()
  expect(maskings).toBe(2)
  expect(load().messagesByProject.p?.map(({ maskedReason }) => maskedReason)).toEqual([
    undefined,
    ...['locked', 'locked'],
    undefined,
    'unknown',
  ])
  // The page got its lock while the answer was made.
  say('Ещё', 6, { sources: [one] })
  await events()
  expect(maskings).toBe(3)
})

it('hides with a deleted page what was about it, and with a locked one all that rests on it', async () => {
  const [one, other] = [page(), page()]
  say('Про одну', 1, { sources: [one, other], subjects: [one] })
  say('Про другую', 2, { sources: [one, other], subjects: [other] })
  await events()
  app.invoke('items:delete', { id: one })
  // Purging turns a deleted item into an absent one. Both count as "missing", so the mask stays
  // the same and no second event comes.
  app.invoke('items:trash-purge', { id: one })
  await events()
  expect(shown()).toEqual(['', 'Про другую'])
  expect(maskings).toBe(1)

  const secret = page()
  // With no subjects, the deletion of this source hides nothing, while a lock on it does.
  say('Мимоходом', 3, { sources: [secret], subjects: [] })
  app.invoke('items:delete', { id: secret })
  await events()
  expect(maskings).toBe(1)
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', secret)
  expect(shown()).toEqual(['', 'Про другую', ''])
  // What a locked page has hidden is expected to stay hidden when the page is purged.
  app.invoke('items:trash-purge', { id: secret })
  expect(shown()).toEqual(['', 'Про другую', ''])
})

it('tells of a hidden answer also when the conversation goes on at once', async () => {
  const [one, other] = [page(), page()]
  say('Про одну', 1, { sources: [one] })
  say('Про другую', 2, { sources: [other] })
  await events()
  app.invoke('items:delete', { id: one })
  // The append checks the masks itself and clears the notes before the late event arrives, so the
  // deletion is told once and not twice. The truncation below does the same.
  say('Вопрос', 3)
  await events()
  expect(maskings).toBe(1)
  app.invoke('items:delete', { id: other })
  app.invoke('chat:history-truncate', { projectKey: 'p', keep: 2 })
  await events()
  expect(maskings).toBe(2)
})

it('takes in an older copy only while it has nothing', () => {
  const copy = (content: string) => ({
    messagesByProject: { p: [{ role: 'user', content, timestamp: at(1), sources: 'none' }] },
    modeByProject: { p: 'ask' },
  })
  app.request('chat:history-import', copy('Старое'))
  // The first import has filled the history, so this one changes nothing.
  app.request('chat:history-import', copy('Другое'))
  expect(shown()).toEqual(['Старое'])
})
