// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { SyncBackupState, SyncRosterDevice, SyncStatus } from '../../../shared/channels/sync'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { TooltipProvider, useToastStore } from '../../ui'
import { SyncSettings } from './sync-tab'

// React's act expects this flag and logs warnings about an unconfigured test environment without
// it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no scrollIntoView, so a component that calls it would throw here.
Element.prototype.scrollIntoView = () => {}

/**
 * A working folder storage without trouble; the tests spread it and override the fields they are
 * about.
 */
const ON: SyncStatus = {
  enabled: true,
  configured: true,
  backendType: 'folder',
  folderPath: '/home/a/Диск/Zelkora',
  node: 'здесь',
  lastError: null,
  outboxCount: 0,
  lastPushAt: null,
  lastPullAt: null,
  lastCycleAt: null,
  watchDegraded: false,
  silentPeers: [],
  conditionalWrites: false,
}
const device = (node: string, revoked = false): SyncRosterDevice => ({ node, revoked })

let page: ReturnType<typeof connectPage>
let root: Root
/**
 * What the backend replies, by channel. It is looked up at the moment of each call, so a test can
 * change a reply halfway through.
 */
let answers: Record<string, unknown>

beforeEach(() => {
  const backup: SyncBackupState = { supported: true, cloudKey: false, wrapPhrase: false }
  answers = {
    'sync:status': ON,
    'sync:roster-devices': [device('здесь'), device('там')],
    'sync:backup-state': backup,
    'sync:conflicts-list': [],
    'sync:conflicts-history': [],
  }
  page = connectPage(channel => answers[channel])
  // The true replaces the whole state, so nothing of an earlier test is left. The toast store is
  // merged instead, which keeps its actions.
  useAppStore.setState(useAppStore.getInitialState(), true)
  useToastStore.setState({ toasts: [] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  // Unmounting first lets effects clear their timers and listeners before the page is emptied.
  await act(async () => root.unmount())
  document.body.replaceChildren()
})

/**
 * The async act also waits for the first replies to settle, so the tab is past its empty render
 * afterwards.
 */
const open = () =>
  act(async () =>
    root.render(
      <TooltipProvider>
        <SyncSettings />
      </TooltipProvider>,
    ),
  )
/**
 * Takes the first button whose text starts with the name: "Отозвать" finds the first device that
 * offers it, and does not match "Точно отозвать".
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(each => each.textContent?.startsWith(name))
/**
 * A missing button is passed over silently; the expectations after it have to notice.
 */
const click = (name: string) => act(async () => button(name)?.click())
const type = (field: HTMLInputElement | null, typed: string) =>
  act(async () => {
    // React listens to the value's own setter.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, typed)
    // React listens at the root, so the event has to bubble to reach it.
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })
const text = () => document.body.textContent ?? ''
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
const sent = (channel: string) => page.sent.filter(each => each.channel === channel)

describe('shows a device what it may do', () => {
  // In the order of the page. slice(1) leaves out the guide for a new device, slice(2) leaves the
  // device list alone.
  const ALL = ['Подключить новое устройство', 'Резервное восстановление', 'Устройства флота']
  it.each([
    ['one of the fleet', {}, [device('здесь'), device('там')], ALL],
    ['a revoked one', {}, [device('здесь', true), device('там')], ALL.slice(2)],
    ['one that is not listed', {}, [device('там')], ALL.slice(1)],
    ['while the list is missing', {}, [], []],
    ['switched off', { enabled: false }, [device('здесь')], []],
  ])('%s', async (_, status, devices, expected) => {
    answers['sync:status'] = { ...ON, ...status }
    answers['sync:roster-devices'] = devices
    await open()
    const parts = [...document.querySelectorAll('h4, button')].map(part => part.textContent ?? '')
    const isThere = (name: string) => parts.some(part => part.startsWith(name))
    expect(ALL.filter(isThere)).toEqual(expected)
    // Just the row that is switched off has an "enabled" field, so it alone expects the button
    // that enables sync.
    expect(button('Включить') !== undefined).toBe('enabled' in status)
  })
})

it('leads into the wizard, and back to what is set up when that was left', async () => {
  // Still configured, so the tab opens the status view with its two buttons and not the first
  // setup.
  answers['sync:status'] = { ...ON, enabled: false }
  await open()
  await click('Настроить заново')
  await click('Подключить к уже работающей')
  expect(useAppStore.getState().syncWizardRole).toBe('join')
  // Has to change before the wizard closes, because closing it is what makes the tab read the
  // status again.
  answers['sync:status'] = ON
  await act(async () => useAppStore.getState().setSyncWizardRole(null))
  expect(text()).toContain('Синхронизировать сейчас')
})

it('goes on and off with its storage, and says when it stayed on', async () => {
  answers['sync:status'] = { ...ON, enabled: false }
  answers['sync:configure'] = ON
  await open()
  await click('Включить')
  const { backendType, folderPath } = ON
  const storage = { backendType, folderPath }
  expect(sent('sync:configure')[0]?.payload).toEqual({ enabled: true, ...storage })

  // The reply still says enabled: true although false was asked for, so it counts as a refusal and
  // its lastError is toasted instead of a success.
  answers['sync:configure'] = { ...ON, lastError: 'Папка занята' }
  await click('Хранилище и подключение')
  await click('Выключить синхронизацию')
  expect(sent('sync:configure')[1]?.payload).toEqual({ enabled: false, ...storage })
  expect(toasts()).toEqual(['Синхронизация включена', 'Папка занята'])
})

it('keeps a new password that is being typed, whatever the next exchange finds', async () => {
  const refused: SyncStatus = { ...ON, backendType: 'webdav', lastError: 'Не тот пароль' }
  // The remedy is what brings up the form; the next reply is for the access details on that
  // channel.
  answers['sync:status'] = { ...refused, remedy: 'sign in' }
  answers['sync:access'] = { type: 'webdav', login: 'anna' }
  await open()
  // Looks the field up anew each time, so a form that was mounted again would show up as an empty
  // value.
  const field = () => document.querySelector<HTMLInputElement>('input[type=password]')
  await type(field(), 'новый')
  // Calls the listener that the tab registered, as a status pushed by the backend would.
  const tell = (status: SyncStatus) =>
    act(async () => page.listeners.get('sync:status')?.(status as never))
  // This status has no remedy any more, so the form stays just because typing has begun.
  await tell({ ...refused, lastError: 'Нет связи' })
  expect(text()).toContain('Нет связи')
  // Even a status without an error must not take the field away.
  await tell(ON)
  expect(field()?.value).toBe('новый')

  answers['sync:renew-access'] = ON
  await click('Подключиться')
  expect(field()).toBeNull()
})

it('shows a new phrase even when nothing can be read after it, and never again', async () => {
  answers['sync:create-backup-phrase'] = { phrase: 'раз два три' }
  await open()
  await click('Резервное восстановление')
  // Set after opening, so the first read succeeds and the one that follows the creation of the
  // phrase fails.
  page.failing.add('sync:backup-state')
  await click('Создать фразу')
  const words = () => [...document.querySelectorAll('ol li')].map(each => each.textContent)
  // The text of a list item is its number and word run together.
  expect(words()).toEqual(['1раз', '2два', '3три'])
  expect(toasts()).toEqual(['Связь прервалась'])

  // Rendering null unmounts the tab, and the phrase goes with the state of its hook.
  await act(async () => root.render(null))
  page.failing.clear()
  await open()
  await click('Резервное восстановление')
  expect(words()).toEqual([])
})

it('asks before it takes the key out of the cloud', async () => {
  answers['sync:backup-state'] = { supported: true, cloudKey: true, wrapPhrase: false }
  answers['sync:set-cloud-key'] = { supported: true, cloudKey: false, wrapPhrase: false }
  await open()
  await click('Резервное восстановление')
  const keySwitch = () => document.querySelector<HTMLInputElement>('[role=switch]')
  await act(async () => keySwitch()?.click())
  // The first press merely asks: the switch stays on, and after cancelling nothing has been sent.
  expect(keySwitch()?.checked).toBe(true)
  await click('Отмена')
  expect(sent('sync:set-cloud-key')).toEqual([])
  await act(async () => keySwitch()?.click())
  await click('Удалить ключ из облака')
  expect(keySwitch()?.checked).toBe(false)
})

it('revokes a device after a second press, and tells what went wrong', async () => {
  // One device to revoke and one to bring back, so that both kinds of question can be opened.
  answers['sync:roster-devices'] = [device('здесь'), device('там'), device('старый', true)]
  answers['sync:revoke-device'] = { ...ON, lastError: 'Нет связи с хранилищем' }
  await open()
  await click('Устройства флота')
  await click('Отозвать')
  // One question at a time.
  await click('Вернуть')
  expect(button('Точно отозвать')).toBeUndefined()
  await click('Отозвать')
  expect(button('Точно вернуть')).toBeUndefined()
  // The list is read again after the revocation, so the new one is put in place before the
  // confirming press.
  answers['sync:roster-devices'] = [device('здесь'), device('там', true)]
  await click('Точно отозвать')
  // Three presses on the way led to one request, because the first ones only opened a question.
  expect(sent('sync:revoke-device').map(({ payload }) => payload)).toEqual([{ node: 'там' }])
  expect(toasts()).toEqual(['Нет связи с хранилищем'])
  expect(text()).toContain('там · отозвано')
  expect(text()).toContain('Ошибка синхронизации')
})

it('J5: says that a revocation took the phrase along, and leads to a new one', async () => {
  const backup = { supported: true, cloudKey: false, wrapPhrase: true }
  answers['sync:backup-state'] = backup
  answers['sync:revoke-device'] = ON
  answers['sync:create-backup-phrase'] = { phrase: 'раз два три' }
  await open()
  await click('Устройства флота')
  const revoke = async () => {
    await click('Отозвать')
    await click('Точно отозвать')
  }
  // The phrase survives this first revocation, so no notice may appear; the second finds
  // wrapPhrase false, and that change from true is what raises it.
  await revoke()
  expect(text()).not.toContain('фраза больше не действует')
  answers['sync:backup-state'] = { ...backup, wrapPhrase: false }
  await revoke()
  expect(text()).toContain('фраза больше не действует')
  await click('Создать новую')
  expect(text()).not.toContain('фраза больше не действует')
  // The three words now stand where the notice was.
  expect(document.querySelectorAll('ol li')).toHaveLength(3)
  await click('Готово, я сохранил')
  // Confirming takes away both the words and the notice.
  expect(text()).not.toMatch(/фраза больше не действует|три/)
})

it('J5: says that a revocation took the key out of the cloud, and leads to a phrase', async () => {
  const backup = { supported: true, cloudKey: true, wrapPhrase: false }
  answers['sync:backup-state'] = backup
  answers['sync:revoke-device'] = ON
  await open()
  await click('Устройства флота')
  await click('Отозвать')
  // Changed between the question and its confirmation, so the tab knows the key was there before
  // and finds it gone after.
  answers['sync:backup-state'] = { ...backup, cloudKey: false }
  await click('Точно отозвать')
  expect(document.querySelector('[role=alert]')?.textContent).toMatch(
    /Ключ флота удалён.*Создать фразу/,
  )
})

it('says that the history of conflicts can not be read', async () => {
  page.failing.add('sync:conflicts-history')
  await open()
  await act(async () => useAppStore.getState().openSyncConflicts())
  expect(text()).toContain('Связь прервалась')
  // A failed read must not look like an empty history.
  expect(text()).not.toContain('ещё не было')
  // The wish comes again after the user went elsewhere.
  await click('Состояние')
  expect(text()).toContain('Синхронизировать сейчас')
  await act(async () => useAppStore.getState().openSyncConflicts())
  expect(text()).not.toContain('Синхронизировать сейчас')
})
