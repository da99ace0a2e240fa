// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { connectWorkspacePorts, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { lockStorageAfterFlush } from './lock-storage'

/**
 * Level and message are all that the tests compare.
 */
const toasts = () => useToastStore.getState().toasts.map(({ level, message }) => [level, message])

// The toast store is shared by all tests here, so toasts of an earlier one would be counted again.
beforeEach(() => {
  useToastStore.setState({ toasts: [] })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

// Each row holds a name, the answer to `storage:status`, whether saving succeeds, and the toast
// that is expected. An undefined toast stands for the one case in which the lock is sent.
it.each([
  [
    'an unreadable store',
    { protection: 'unknown' },
    true,
    ['error', 'Состояние защиты хранилища не прочитано\u00a0— хранилище не заперто'],
  ],
  [
    'a store without a password',
    { protection: 'unprotected' },
    true,
    ['warn', 'Хранилище не защищено паролем\u00a0— блокировать нечего'],
  ],
  [
    'unsaved text',
    { protection: 'protected' },
    false,
    ['error', 'Правки не сохранились\u00a0— хранилище не заперто'],
  ],
  ['nothing in the way', { protection: 'protected' }, true, undefined],
])('locks only what it can: %s', async (_name, status, isSaved, toast) => {
  const page = connectPage(channel => (channel === 'storage:status' ? status : undefined))
  connectWorkspacePorts({ flushAndSaveAll: async () => isSaved })
  await lockStorageAfterFlush()
  expect(toasts()).toEqual(toast ? [toast] : [])
  // A toast and a lock exclude each other: either the user is told why not, or the request goes
  // out.
  const hasLocked = page.sent.some(({ channel }) => channel === 'storage:lock')
  expect(hasLocked).toBe(toast === undefined)
})

it('tells why the store could not be locked', async () => {
  const page = connectPage(() => ({ protection: 'protected' }))
  // The status can still be read, so the failure comes from the lock itself and ends in the catch.
  page.failing.add('storage:lock')
  await lockStorageAfterFlush()
  expect(toasts()).toEqual([['error', 'Связь прервалась']])
})

it('tells of no broken connection once the store is locked', async () => {
  connectPage(channel => {
    // The status has to be answered first. The flag is set before the error is thrown, as when a
    // lock arrives ahead of its own answer.
    if (channel === 'storage:status') return { protection: 'protected' }
    useAppStore.setState({ storageLocked: true })
    throw new Error('Связь прервалась')
  })
  await lockStorageAfterFlush()
  // The app store outlives the test, so the flag is put back.
  useAppStore.setState({ storageLocked: false })
  expect(toasts()).toEqual([])
})
