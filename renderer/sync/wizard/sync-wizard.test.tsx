// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { SyncWizard } from './sync-wizard'

// React looks for this flag on the global object; without it, it complains that the environment is
// not set up for `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const synced = { enabled: true, lastError: null, outboxCount: 0, lastCycleAt: '2026-12-24' }
const path = '/home/anna/Yandex.Disk/Zelkora'

/**
 * Looked up at each call, so a test can still change an answer after the dialog is up.
 */
let answers: Record<string, unknown>
let page: ReturnType<typeof connectPage>
let root: Root

beforeEach(async () => {
  answers = {
    'sync:detect-clouds': [{ vendor: 'yandex', zelkoraPath: path, confidence: 'high' }],
    'sync:probe-folder': { writable: true, manifestExists: false },
    'sync:founder': synced,
    'sync:run': synced,
    'sync:status': synced,
  }
  page = connectPage(channel => answers[channel])
  useAppStore.setState({ syncWizardRole: 'founder' })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  // `SyncWizard` loads its dialog lazily. Importing the same module inside `act` lets that load
  // finish and the dialog appear before a test presses its first button.
  await act(async () => {
    root.render(<SyncWizard />)
    await import('./wizard-dialog')
  })
})
afterEach(async () => {
  // Unmounting comes first, so that React removes its own nodes and runs the cleanups, the closing
  // of the wizard among them, before the body is emptied.
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

const text = () => document.body.textContent ?? ''
const press = (name: string) =>
  act(async () => {
    // Of two dialogs the upper one, which comes last.
    const buttons = [...document.querySelectorAll('button')]
    // The start of the text is enough, as a button may hold more than its name. A missing one
    // throws below, so that a wrong step shows up here and not in a later expectation.
    const button = buttons.findLast(each => each.textContent?.startsWith(name))
    if (!button) throw new Error(`No button "${name}"`)
    button.click()
  })

it('leads the first device from its cloud to the end', async () => {
  await press('Подключить моё облако')
  await press('Яндекс Диск')
  expect(text()).toContain('Хранилище проверено')
  await press('Нет, приватность важнее')

  await press('Включить синхронизацию')
  // The answer about privacy pressed above has turned `cloudKey` off, which a new wizard starts
  // with as true. `toEqual` also makes sure that the label of the chosen cloud isn't sent along.
  expect(page.sent.find(({ channel }) => channel === 'sync:founder')?.payload).toEqual({
    backendType: 'folder',
    folderPath: path,
    cloudKey: false,
  })
  expect(text()).toContain('Облако видит только шифр')
  await press('Готово')
  expect(useAppStore.getState().syncWizardRole).toBeNull()
})

it('claims no backup before everything is there', async () => {
  // Both signs of an unfinished first exchange: no cycle has ended, and 1200 changes still wait.
  answers['sync:run'] = { ...synced, lastCycleAt: null, outboxCount: 1200 }
  answers['sync:status'] = { ...synced, lastCycleAt: null, outboxCount: 1200 }
  vi.useFakeTimers()
  await press('Подключить моё облако')
  await press('Яндекс Диск')
  await press('Включить синхронизацию')
  await act(() => vi.advanceTimersByTimeAsync(15_000))
  // Russian number format parts the thousands with a no-break space, so an ordinary space in the
  // expected text would not match.
  expect(text()).toContain('Осталось изменений: 1\u00a0200')
  expect(text()).not.toContain('Облако\u00a0— ваша резервная копия')
  // The pushed status has an ended cycle and an empty outbox, which together make
  // `isFirstSyncDone` true.
  await act(async () => page.listeners.get('sync:status')?.(synced as never))
  expect(text()).toContain('Облако\u00a0— ваша резервная копия')
  vi.useRealTimers()
})

it('says why a folder could not be checked', async () => {
  page.failing.add('sync:probe-folder')
  await press('Подключить моё облако')
  await press('Яндекс Диск')
  // Label and detail of the failed row run together, because `textContent` puts nothing between
  // elements.
  expect(text()).toContain('Не удалось проверить подключениеСвязь прервалась')
})
