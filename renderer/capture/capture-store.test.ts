// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CaptureDraft } from '../../shared/channels/capture'
import { connectPage } from '../shell/testing'
import {
  addLetters,
  arrive,
  cycleTarget,
  hide,
  hideContent,
  keepInNewStore,
  putBack,
  save,
  setText,
  useCapture,
} from './capture-store'

/**
 * Its `sent` lists what the store asked for, and a channel added to `failing` gives the store no
 * answer.
 */
let page: ReturnType<typeof connectPage>
// Of the saves, in their order.
let answers: { store(): void; refuse(text: string): void }[]
/**
 * What `capture:take-drafts` answers, as left by an earlier window.
 */
let former: CaptureDraft
/**
 * The payload of the latest `capture:keep-draft`, so what would still be there after a sudden end.
 */
let draft: CaptureDraft
let projects: { projects: { id: string; name: string }[]; targetProjectId: string | null }

beforeEach(async () => {
  // The store waits 150 ms between a save and the hiding of the window; with a false clock the
  // tests decide when that time is over.
  vi.useFakeTimers()
  answers = []
  projects = { projects: [], targetProjectId: null }
  former = { text: '', leftOver: null }
  draft = former
  page = connectPage((channel, payload) => {
    if (channel === 'capture:projects') return projects
    if (channel === 'capture:take-drafts') return former
    if (channel === 'capture:keep-draft') draft = payload as CaptureDraft
    if (channel !== 'capture:save') return undefined
    // A save stays open until a test calls `store` or `refuse`, which leaves room to type or press
    // Enter while it is under way.
    return new Promise((resolve, reject) => {
      answers.push({ store: () => resolve(true), refuse: text => reject(new Error(text)) })
    })
  })
  // Takes the empty drafts and the projects, so tests begin with `areDraftsTaken` and
  // `areProjectsKnown` set.
  await arrive()
})

afterEach(() => {
  vi.useRealTimers()
  // The store belongs to the module and outlives a test. `true` replaces the whole state instead
  // of merging into it.
  useCapture.setState(useCapture.getInitialState(), true)
})

const state = () => useCapture.getState()
const saved = () =>
  page.sent.filter(({ channel }) => channel === 'capture:save').map(({ payload }) => payload)
const isHidden = () => page.sent.some(({ channel }) => channel === 'capture:hide')
/**
 * Moves the false clock and lets waiting promises go on. With 0 it is enough for answers that are
 * already there.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

it('stores a text once, however often Enter is pressed, and goes when it is stored', async () => {
  setText(' Лампа \n')
  // The first call sets `sent` before it waits for anything, so the other two return at once.
  for (let press = 0; press < 3; press++) void save()
  expect(isHidden()).toBe(false)
  answers[0]?.store()
  // 100 of the 150 ms have passed: the text still stands in the field, and the next `save` returns
  // because it equals `confirmed`.
  await settle(100)
  void save()
  expect(state()).toMatchObject({ text: ' Лампа \n', status: { kind: 'saved' } })
  // Were the program to end now, it would not come back as unsaved.
  expect(draft.text).toBe('')
  await settle(50)
  expect(state()).toMatchObject({ text: '', status: { kind: 'idle' } })
  expect(saved()).toEqual([{ text: 'Лампа' }])
  expect(isHidden()).toBe(true)
})

it.each([
  ['while it saves', 0],
  ['while it says that it has saved', 100],
])('keeps what is typed on %s', async (_name, typedAfterMs) => {
  setText('Лампа')
  void save()
  if (typedAfterMs > 0) answers[0]?.store()
  // At 0 the answer comes after the typing, and `confirm` itself sees another text. At 100 the
  // timer is already running and finds the change when it ends at 150; the second `store()` then
  // does nothing, as the promise is settled.
  await settle(typedAfterMs)
  setText('Лампа и провод')
  answers[0]?.store()
  await settle(1000)
  expect(state()).toMatchObject({ text: 'Лампа и провод', status: { kind: 'saved-stale' } })
  expect(isHidden()).toBe(false)
})

it('gives back every text that was not stored', async () => {
  // Saves `text`, types `next` while the save is open, then refuses it.
  const fails = async (text: string, next: string) => {
    setText(text)
    void save()
    setText(next)
    await settle()
    // Were the program to end now, it would be there at the next start.
    expect(Object.values(draft).join()).toContain(text)
    answers.at(-1)?.refuse('На диске нет места')
    await settle()
  }
  // An empty field takes the refused text back. In the next two calls the field holds something
  // newer, so 'Один' and then 'Два' go to `leftOver`.
  await fails('Один', '')
  expect(state()).toMatchObject({ text: 'Один', leftOver: null })
  await fails('Один', 'Два')
  await fails('Два', 'Три')
  expect(state()).toMatchObject({
    text: 'Три',
    leftOver: 'Один\n\nДва',
    status: { kind: 'error', message: 'На диске нет места' },
  })
  putBack()
  await settle()
  expect(draft).toEqual({ text: 'Три\n\nОдин\n\nДва', leftOver: null })
})

it('puts what an earlier window has left before what was typed since', async () => {
  // Back to a window that has not taken its drafts yet, which undoes the `arrive` of `beforeEach`.
  useCapture.setState(useCapture.getInitialState(), true)
  former = { text: 'Вчера', leftOver: 'Раньше' }
  setText('Сег')
  // The store is locked.
  page.failing.add('capture:take-drafts')
  await arrive()
  setText('Сегодня')
  await settle()
  expect(draft).toEqual({ text: 'Сегодня', leftOver: null })
  page.failing.clear()
  await arrive()
  await settle()
  expect(state()).toMatchObject({ text: 'Вчера\n\nСегодня', leftOver: 'Раньше' })
  expect(draft).toEqual({ text: 'Вчера\n\nСегодня', leftOver: 'Раньше' })
  // Typed in the other window, before this one came.
  addLetters('Не ')
  expect(state().text).toBe('Вчера\n\nНе Сегодня')
})

it('shows nothing from before a lock until the store is open again', async () => {
  setText('До')
  hideContent()
  page.failing.add('capture:projects')
  setText('После')
  // `loadProjects` gets no answer and returns early, so 'До' stays in `hidden` while the draft on
  // disk already joins both.
  await arrive()
  await settle()
  expect(state().text).toBe('После')
  // Were the program to end now, all of it would be there at the next start.
  expect(draft).toEqual({ text: 'До\n\nПосле', leftOver: null })
  page.failing.clear()
  await arrive()
  expect(state()).toMatchObject({ text: 'До\n\nПосле', hidden: null })
})

it('keeps its target as long as it is there, and goes round with Tab', async () => {
  const offer = async (ids: string, targetProjectId: string) => {
    projects = { projects: [...ids].map(id => ({ id, name: id })), targetProjectId }
    await arrive()
    return state().targetId
  }
  expect(await offer('abc', 'c')).toBe('c')
  // From the last place round to the first: (2 + 1 + 3) % 3 = 0. The step back gives (0 - 1 + 3) %
  // 3 = 2, which is 'c' again.
  cycleTarget(1)
  expect(state().targetId).toBe('a')
  cycleTarget(-1)
  expect(await offer('abc', 'a')).toBe('c')
  expect(await offer('ab', 'b')).toBe('b')
})

it('shows a note that was left at the locked store to nobody before that is open', async () => {
  const open = projects
  useCapture.setState({ areProjectsKnown: false })
  projects = null as never
  await arrive()
  setText('Врачу позвонить')
  // With the projects unknown, `hide` also moves the text to `hidden`.
  hide()
  await arrive()
  expect(state().text).toBe('')
  setText('Лампа')
  await settle()
  expect(draft.text).toBe('Врачу позвонить\n\nЛампа')
  projects = open
  await arrive()
  expect(state().text).toBe('Врачу позвонить\n\nЛампа')
})

it('keeps what was begun in the store that took the place of the one before', async () => {
  setText('Лампа')
  await settle()
  // Stands for a store without the draft. The text in the field doesn't change, so the
  // subscription alone would not write it again.
  draft = { text: '', leftOver: null }
  keepInNewStore()
  await settle()
  expect(draft.text).toBe('Лампа')
})
