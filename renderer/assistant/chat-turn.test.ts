// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import type { ChatMessage } from '../../shared/channels/chat'
import type { Project } from '../../shared/records'
import { useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { isShownAt, useBatchUndoStore } from './actions/batch-undo-store'
import { messagesOf } from './chat-edits'
import { chatScope } from './chat-scope'
import { useChatStore } from './chat-store'
import { keepAnswers, regenerateAnswer, sendMessage, stopAnswer } from './chat-turn'
import { runSlashCommand } from './commands/run-command'
import { parseSlashInput } from './commands/slash-commands'
import { useLlmConfigStore } from './llm-config-store'
import { forgetTurns, hideLiveAnswers, useTurnStore } from './turn-store'

// One conversation with a backend that keeps what it is sent and answers when it is told to.
const KEY = 'p'
let stored: ChatMessage[]
let page: ReturnType<typeof connectPage>
/**
 * Belongs to the latest `llm:chat` request: a new question replaces it, so a test has to settle
 * the first one before it asks again.
 */
let answer: { resolve(content: string): void; reject(message: string): void }

beforeEach(() => {
  stored = []
  // Stores appends and gives them back as history. Cuts and removals are ignored, so `stored`
  // keeps what the page has dropped.
  page = connectPage((channel, payload) => {
    if (channel === 'chat:history-append')
      stored.push((payload as { message: ChatMessage }).message)
    if (channel === 'chat:history-load') {
      return { empty: false, messagesByProject: { [KEY]: [...stored] }, modeByProject: {} }
    }
    // Lets creations fail; the request is recorded all the same, which is enough to look at its
    // payload.
    if (channel === 'items:create') throw new Error('full')
    if (channel !== 'llm:chat') return undefined
    return new Promise((resolve, reject) => {
      answer = {
        resolve: content => resolve({ content, actions: [], sources: [] }),
        reject: message => reject(new Error(message)),
      }
    })
  })
  forgetTurns()
  // The chat counts as loaded without a read, which asking again depends on.
  useChatStore.setState({ messagesByProject: {}, loadedKeys: new Set([KEY]), pendingWrites: [] })
  useLlmConfigStore.setState({ configured: true })
  // The pin decides the scope, so questions go to the chat under KEY whatever else is selected.
  useAppStore.setState({ chatScopePin: { projectId: KEY, workspaceFolderId: null } })
})

const shown = () => messagesOf(KEY).map(({ content }) => content)
const live = () => useTurnStore.getState().live[KEY]
const emit = (event: string, payload: object) => page.listeners.get(event)?.(payload as never)

// Resolves when the question is on its way.
async function ask(question: string) {
  // Polled, because the request goes out some steps after the call. The turn itself stays open
  // until the test settles `answer`.
  const turn = sendMessage(question)
  await expect.poll(() => page.sent.at(-1)?.channel).toBe('llm:chat')
  // In an object: returned bare, it would be waited for.
  return { turn }
}

it('shows what belongs to its own answer alone', async () => {
  // The model gets the command's expanded text, while the conversation shows and stores what was
  // typed.
  const { turn } = await ask('/поясни это')
  expect(page.sent.at(-1)?.payload).toMatchObject({ message: 'Кратко поясни: это', projectId: KEY })
  const { requestId } = live()!
  // Sent under two request ids: only the one of the live turn may end up in the answer.
  const proposal = { actionId: 'a', createdAt: '', action: { action: 'create_project', name: 'x' } }
  emit('llm:stream:token', { requestId: 'other', token: 'чужое' })
  emit('llm:stream:token', { requestId, token: 'своё' })
  emit('llm:stream:action', { requestId: 'other', ...proposal })
  emit('llm:stream:action', { requestId, ...proposal })
  await expect.poll(() => live()?.text).toBe('своё')
  answer.resolve('ответ')
  await turn
  expect(shown()).toEqual(['/поясни это', 'ответ'])
  expect(messagesOf(KEY)[1]?.pendingActions).toEqual([proposal])
  expect(stored).toEqual(messagesOf(KEY))
})

it('takes a command alone for the open page and those that are pinned', async () => {
  const before = useAppStore.getState()
  // The open page is pinned as well and must be named once, as the open page.
  useAppStore.setState({ selectedItemId: 'n_1', chatPinned: ['n_1', 'n_2'] })
  const { turn } = await ask('/суммируй')
  // Puts the state back as soon as the request is out, so other tests don't see this selection.
  useAppStore.setState(before)
  expect(page.sent.at(-1)?.payload).toMatchObject({
    message: 'Сделай сжатое резюме: открытая страница, #n_2',
  })
  answer.resolve('ответ')
  await turn
})

it('gives the model the attached page, whatever project is pinned', async () => {
  // The leading reference becomes a pinned item of the request, and the project stays that of the
  // chat.
  const { turn } = await ask('#n_3 О чём это?')
  expect(page.sent.at(-1)?.payload).toMatchObject({ projectId: KEY, pinnedItemIds: ['n_3'] })
  answer.resolve('ответ')
  await turn
})

it('follows the user again once the pinned project is deleted', () => {
  useAppStore.setState({ currentProjectId: 'сад' })
  // This list still has the pinned project, so the pin holds; the next one lacks it, and the scope
  // falls to `currentProjectId`.
  useProjectsStore.getState().setProjects([{ id: KEY }, { id: 'сад' }] as Project[])
  expect(chatScope().projectId).toBe(KEY)
  useProjectsStore.getState().setProjects([{ id: 'сад' }] as Project[])
  expect(chatScope().projectId).toBe('сад')
  // With the projects marked as loaded, later tests would lose their pin, as KEY isn't in the
  // list.
  useProjectsStore.setState({ bootstrapped: false })
})

it.each(['/note', '/task'])('%s makes something in the project that the chat shows', async word => {
  const projects = [KEY, 'сад'].map(id => ({ id, status: 'active' }) as Project)
  useProjectsStore.getState().setProjects(projects)
  const before = useAppStore.getState()
  useAppStore.setState({ activeSpaceProjectIds: new Set([KEY, 'сад']) })
  // The active scope is the other project, so only the scope of the chat can lead to KEY.
  useAppStore.getState().setActiveScope({ kind: 'project', projectId: 'сад' })
  await runSlashCommand(parseSlashInput(`${word} Полить`)!)
  useAppStore.setState(before)
  useProjectsStore.setState({ bootstrapped: false })
  const creation = page.sent.find(({ channel }) => channel === 'items:create')
  expect(creation?.payload).toMatchObject({ title: 'Полить', project_id: KEY })
})

it('tells why there is no answer, unless it was stopped', async () => {
  const failed = await ask('а')
  answer.reject('Нет связи')
  await failed.turn
  expect(shown()).toEqual(['а', 'Ошибка: Нет связи'])
  expect(useTurnStore.getState().failed[KEY]).toBe(true)

  const stopped = await ask('б')
  // After a stop the rejection leaves neither an error message nor a live turn, and the question
  // stays alone.
  stopAnswer(KEY)
  answer.reject('')
  await stopped.turn
  expect(shown()).toEqual(['а', 'Ошибка: Нет связи', 'б'])
  expect(live()).toBeUndefined()
})

it('keeps what had come of an answer that breaks off', async () => {
  const { turn } = await ask('а')
  const { requestId } = live()!
  emit('llm:stream:sources', { requestId, sources: ['n_1'] })
  emit('llm:stream:token', { requestId, token: 'Начало' })
  // The text that came is kept, with the error behind it, and the sources come along.
  answer.reject('Нет связи')
  await turn
  expect(messagesOf(KEY)[1]).toMatchObject({
    content: 'Начало\n\nОшибка: Нет связи',
    notice: 'Ошибка: Нет связи',
    // It is hidden with the page that it tells of.
    sources: ['n_1'],
  })
  expect(stored).toEqual(messagesOf(KEY))
})

it('shows a hidden answer as the backend gives it', async () => {
  const { turn } = await ask('а')
  hideLiveAnswers()
  emit('llm:stream:token', { requestId: live()?.requestId, token: 'тайна' })
  answer.resolve('тайна')
  await turn
  // Nothing appears with the end of the turn; the answer comes a moment later, read back from the
  // backend.
  expect(shown()).toEqual(['а'])
  await expect.poll(shown).toEqual(['а', 'тайна'])
})

it('writes nothing into a store that took the place of the old one', async () => {
  const { turn } = await ask('а')
  // Stands for a store that was replaced while the question was open. The late answer then reaches
  // neither the screen nor the backend.
  useChatStore.getState().revokeShownHistory()
  forgetTurns()
  answer.resolve('б')
  await turn
  expect(shown()).toEqual([])
  expect(stored.map(({ content }) => content)).toEqual(['а'])
})

it('asks again without touching what it can’t see', async () => {
  const first = await ask('а')
  answer.resolve('б')
  await first.turn
  useChatStore.setState({ loadedKeys: new Set() })
  // Does nothing, as the chat isn't loaded and its messages may not be the whole of it.
  await regenerateAnswer(KEY)
  expect(shown()).toEqual(['а', 'б'])

  useChatStore.setState({ loadedKeys: new Set([KEY]) })
  const again = regenerateAnswer(KEY)
  await expect.poll(() => page.sent.at(-1)?.channel).toBe('llm:chat')
  answer.resolve('в')
  await again
  // The cut takes 'б' away, then the question is put again behind the old one and gets its answer:
  // 'а', then 'а', 'а', then 'а', 'а', 'в'.
  expect(shown()).toEqual(['а', 'а', 'в'])
  expect(
    page.sent.find(({ channel }) => channel === 'chat:history-truncate')?.payload,
  ).toMatchObject({ keep: 1, after: { role: 'user' } })
})

it('asks again and leaves the way to undo what was applied of the old answer', async () => {
  const first = await ask('а')
  answer.resolve('б')
  await first.turn
  const [question, answered] = messagesOf(KEY)
  const card = { projectKey: KEY, messageTimestamp: answered?.timestamp ?? '' }
  // Filed under the timestamp of the answer that is about to go. Afterwards it has to be found at
  // the question, which stays.
  useBatchUndoStore.getState().register({ ...card, undoToken: 'u', text: '' })
  const again = regenerateAnswer(KEY)
  await expect.poll(() => page.sent.at(-1)?.channel).toBe('llm:chat')
  answer.resolve('в')
  await again
  const [record] = useBatchUndoStore.getState().records
  expect(record && isShownAt(record, KEY, question?.timestamp ?? '')).toBe(true)
})

it('keeps what has arrived when the window closes or the store is locked', async () => {
  await ask('а')
  const kept = keepAnswers()
  await expect.poll(() => page.sent.at(-1)?.channel).toBe('llm:stop')
  // The stub plays a backend that ends early with a part of the text; `keepAnswers` waits until
  // that part is stored.
  answer.resolve('Долгий расс')
  await kept
  expect(stored.map(({ content }) => content)).toEqual(['а', 'Долгий расс'])
})

it('asks a question without an answer again where it stands', async () => {
  // Set in the store alone, so that `stored` shows what asking again writes: the answer, and not
  // the question a second time.
  useChatStore.setState({
    messagesByProject: { [KEY]: [{ role: 'user', content: 'а', timestamp: '' }] },
  })
  const again = regenerateAnswer(KEY)
  await expect.poll(() => page.sent.at(-1)?.channel).toBe('llm:chat')
  answer.resolve('б')
  await again
  expect(shown()).toEqual(['а', 'б'])
  expect(stored.map(({ content }) => content)).toEqual(['б'])
})
