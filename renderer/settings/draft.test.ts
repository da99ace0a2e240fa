// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import type { AppSettings } from '../../shared/settings/record'
import { flushPendingSettingsWrites, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import {
  changeSettings,
  draftOf,
  nameEmptyPriorities,
  readSettings,
  saveNow,
  useDraft,
} from './draft'

let backend: TestBackend
let page: ReturnType<typeof connectPage>

beforeEach(async () => {
  // Goes in before the page connects, so that the delay before a save runs on the fake clock,
  // which pause moves on.
  vi.useFakeTimers()
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  // The draft store lives at module level and outlasts a test, so it is emptied by hand before the
  // settings are read anew.
  useDraft.setState({ stored: null, changed: {}, began: {}, isKeyTyped: false, status: null })
  await readSettings()
})
afterEach(async () => {
  await backend.close()
  vi.useRealTimers()
})

const shown = () => draftOf(useDraft.getState()) as AppSettings
const status = () => useDraft.getState().status
/**
 * Counts what the page sent. A direct backend.invoke goes round the page, so it can play another
 * writer without showing up here.
 */
const saves = () => page.sent.filter(each => each.channel === 'settings:save')
const pause = () => vi.advanceTimersByTimeAsync(500)

it('stores the changed settings alone, and nothing when none was changed', async () => {
  await saveNow()
  expect(saves()).toEqual([])

  // Meanwhile another part of the program writes.
  backend.invoke('settings:save', { tray: { enabled: false, closeToTray: false } })
  changeSettings({ navControlsVisible: false })
  changeSettings(({ recent }) => ({ recent: { ...recent, visible: true } }))
  // The function form gets the draft with the change made just before, so visible stays true
  // beside the limit of 7.
  changeSettings(({ recent }) => ({ recent: { ...recent, limit: 7 } }))
  expect(useAppStore.getState()).toMatchObject({
    navControlsVisible: false,
    recentSettings: { visible: true, limit: 7 },
  })
  await pause()
  // Three changes within the pause make one save. It has to leave out tray, or the page's older
  // copy would undo what the other writer stored.
  expect(saves()).toHaveLength(1)
  expect(backend.invoke('settings:get')).toMatchObject({
    navControlsVisible: false,
    recent: { visible: true, limit: 7 },
    tray: { enabled: false },
  })
  expect(status()).toBe('saved')
})

it('keeps a change over an answer that comes after it', async () => {
  // Not awaited yet, so the change falls between the request and its answer.
  const reading = readSettings()
  changeSettings({ navControlsVisible: false })
  await reading
  expect(shown().navControlsVisible).toBe(false)
  await pause()
  expect(backend.invoke('settings:get').navControlsVisible).toBe(false)
})

it('stores what was changed while a save was on its way', async () => {
  changeSettings({ navControlsVisible: false, kanbanDoneHideDays: 30 })
  // This save carries the false. Its answer must not clear the true that is set while it is under
  // way, so a second save has to follow.
  const saving = saveNow()
  changeSettings({ navControlsVisible: true })
  await saving
  expect(shown().navControlsVisible).toBe(true)
  await pause()
  expect(backend.invoke('settings:get')).toMatchObject({
    navControlsVisible: true,
    kanbanDoneHideDays: 30,
  })
})

it('tells of a failed save and tries again at the exit', async () => {
  changeSettings({ navControlsVisible: false })
  page.failing.add('settings:save')
  await pause()
  expect(status()).toBe('error')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await flushPendingSettingsWrites()).toBe(false)
  page.failing.clear()
  // No new change was made: the failed one stayed pending and goes out at this second try.
  expect(await flushPendingSettingsWrites()).toBe(true)
  expect(backend.invoke('settings:get').navControlsVisible).toBe(false)
})

it('holds back what is incomplete, without holding up the exit', async () => {
  const { calendar, priorities } = shown()
  changeSettings({ calendar: { ...calendar, workDayStart: '18:00', workDayEnd: '09:00' } })
  await pause()
  expect(status()).toBe('invalid')
  // True although a change is pending: waiting wouldn't complete it, so it doesn't keep the user
  // from leaving.
  expect(await flushPendingSettingsWrites()).toBe(true)
  expect(saves()).toEqual([])

  changeSettings({ calendar: { ...calendar, workDayStart: '06:00' } })
  const [first, ...others] = priorities?.levels ?? []
  if (!first) throw new Error('There are no priorities')
  changeSettings({ priorities: { levels: [{ ...first, label: ' ' }, ...others] } })
  await pause()
  expect(status()).toBe('invalid')
  // What is complete doesn't wait for it.
  expect(backend.invoke('settings:get').calendar.workDayStart).toBe('06:00')
  changeSettings({ calendar: { ...calendar, workDayStart: '' } })
  await pause()
  // The rest of the program goes on with the last complete value while the field is empty in the
  // draft.
  expect(useAppStore.getState().calendarSettings.workDayStart).toBe('06:00')
  changeSettings({ calendar: { ...calendar, workDayStart: '06:00' } })
  expect(useAppStore.getState().priorities.levels[0]?.label).toBe('Низкий')
  // The blank first level gets a name from its position, 1, and can then be stored.
  nameEmptyPriorities()
  await saveNow()
  expect(backend.invoke('settings:get')).toMatchObject({
    calendar: { workDayStart: '06:00' },
    priorities: { levels: [{ label: 'Приоритет 1' }, {}, {}] },
  })
})

it('stores what comes with a refused setting, and lets the user leave', async () => {
  changeSettings(({ recent }) => ({
    recent: { ...recent, limit: 1000 },
    navControlsVisible: false,
  }))
  await pause()
  expect(status()).toBe('invalid')
  // Of the two settings changed together, the limit of 1000 is refused and stays at 5, while the
  // other gets through.
  expect(backend.invoke('settings:get')).toMatchObject({
    recent: { limit: 5 },
    navControlsVisible: false,
  })
  expect(await flushPendingSettingsWrites()).toBe(true)
})

it('leaves alone what other channels write', async () => {
  const { llm, backup } = shown()
  // Both endpoints, the backup folder, its mount and the target project are changed in the draft
  // but must not reach the payload.
  changeSettings({
    llm: { ...llm, model: 'small', endpoint: 'http://old', proxyEndpoint: 'http://old' },
    backup: { ...backup, keepCount: 3, dir: '/media/old/backups', mount: '/media/old' },
    capture: { hotkey: 'F9', targetProjectId: 'old' },
  })
  await pause()
  // toEqual skips properties that are undefined, so this takes began out of the comparison.
  expect({ ...(saves()[0]?.payload as object), began: undefined }).toEqual({
    llm: { ...llm, model: 'small' },
    backup: { enabled: true, intervalHours: 24, keepCount: 3 },
    capture: { hotkey: 'F9' },
  })
})

it('never takes the key of one server along to another', async () => {
  const key = () => backend.invoke('settings:get').llm.apiKey
  changeSettings(({ llm }) => ({ llm: { ...llm, apiKey: 'of-openai' } }))
  await pause()
  changeSettings(({ llm }) => ({ llm: { ...llm, provider: 'deepseek' } }))
  await pause()
  // A key is kept per provider: deepseek has none yet, and the one of openai comes back below
  // together with its provider.
  expect(key()).toBeUndefined()
  await readSettings()
  expect(shown().llm).not.toHaveProperty('apiKey')
  changeSettings(({ llm }) => ({ llm: { ...llm, provider: 'openai' } }))
  await pause()
  expect(key()).toBe('of-openai')
})
