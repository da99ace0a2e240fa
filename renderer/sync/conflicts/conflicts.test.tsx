// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { SyncConflict } from '../../../shared/channels/sync'
import { areaOf } from '../../shell'
import { connectPage } from '../../shell/testing'
import { TooltipProvider, useToastStore } from '../../ui'
import { useEditorStore } from '../../workspace'
import { connectWorkspace } from '../../workspace/save/install'
import '../area'
import { SyncConflictModal } from './conflict-dialog'
import { useSyncConflictStore } from './conflict-store'

// Tells React that updates here run inside act; without it React warns that the environment
// doesn't support act.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Texts are compared elsewhere.
vi.stubGlobal(
  'Worker',
  class {
    postMessage() {}
    terminate() {}
  },
)

let app: TestBackend
let page: ReturnType<typeof connectPage>
let root: Root
let conflict: SyncConflict
const store = useSyncConflictStore.getState

// Every test starts with a page whose stored text and saved version differ, and with a conflict
// built by hand around the two. The backend doesn't know this conflict; a test puts it into the
// store itself.
beforeEach(async () => {
  app = startTestBackend()
  const place = { type: 'note', project_id: app.projectId, prepend_note_date: false } as const
  const { id, title } = app.invoke('items:create', { ...place, title: 'План', body: '<p>Там</p>' })
  // The version has to be taken before the update below: it keeps the first text as the incoming
  // side, while the stored page goes on to the second.
  app.invoke('versions:create', { itemId: id })
  const versionId = app.invoke('versions:list', { itemId: id })[0]?.id ?? ''
  app.invoke('items:update', { id, body: '<p>Здесь</p>' })
  conflict = {
    versionId,
    itemId: id,
    itemTitle: title,
    node: 'ноутбук',
    createdAt: app.clock.now.toISOString(),
    locked: false,
  }
  // Requests go to the test backend, except the decision itself, which is answered here. Taking
  // the incoming text activates the saved version, so the stored page really changes; the other
  // actions do nothing.
  page = connectPage((channel, payload) => {
    if (channel !== 'sync:resolve-conflict') return app.request(channel, payload)
    const { action } = payload as { action: string }
    if (action === 'take-incoming') app.invoke('versions:activate', { id: versionId })
  })
  connectWorkspace()
  useToastStore.setState({ toasts: [] })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
  // The editor store is module-level and outlives a test; a tab left open would still be there in
  // the next one.
  useEditorStore.getState().closeAllTabs()
  await app.close()
})

/**
 * Fills the store as if the conflicts had been loaded, and opens the resolver. A second call
 * renders into the same root, so the dialog is updated, not mounted anew.
 */
const show = (...conflicts: SyncConflict[]) =>
  act(async () => {
    useSyncConflictStore.setState({ conflicts, open: true })
    root.render(
      <TooltipProvider>
        <SyncConflictModal />
      </TooltipProvider>,
    )
  })
/**
 * Compares the whole label and gives the first hit, so with several rows it is the button of the
 * first one.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(each => each.textContent === name)
/**
 * An absent button is passed over silently; the expectation that follows has to notice it.
 */
const click = (name: string) =>
  act(async () => {
    button(name)?.click()
    // Waits for modules that the click may have started to import.
    await vi.dynamicImportSettled()
  })
const until = (check: () => void) => act(() => vi.waitFor(check))
const text = () => document.body.textContent ?? ''
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
const isResolved = () => page.sent.some(({ channel }) => channel === 'sync:resolve-conflict')
const storedBody = () => app.invoke('items:get', { id: conflict.itemId })?.body

it('never passes a text that could not be read off as an empty one, and reads it again', async () => {
  // Only the saved version is unreadable. The page itself can be read, but useComparison waits for
  // both, so one failure fails the whole comparison.
  page.failing.add('versions:get')
  await show(conflict)
  await click('Сравнить версии')
  expect(text()).toContain('Связь прервалась')
  expect(text()).not.toContain('Пустая страница')

  page.failing.clear()
  // A failed comparison is not kept: opening it again finds the kind 'failed' and loads both sides
  // anew.
  await click('Скрыть сравнение')
  await click('Сравнить версии')
  expect([...document.querySelectorAll('figure')].map(pane => pane.textContent)).toEqual([
    'Текущая (это устройство)Здесь',
    'Входящая (устройство ноутбук)Там',
  ])
})

it('shows both texts of a locked page only while it stands open', async () => {
  // The conflict says locked while the stored page is not locked yet, so its texts can still be
  // read.
  await show({ ...conflict, locked: true })
  await click('Сравнить версии')
  expect(text()).toContain('Здесь')
  expect(text()).toContain('Там')
  app.store.run('UPDATE items SET locked = 1')
  // Showing another conflict for a moment discards the row with the texts it had loaded. Otherwise
  // they would still be on screen and nothing would be read again.
  await show({ ...conflict, versionId: 'other', locked: true })
  await show({ ...conflict, locked: true })
  await click('Сравнить версии')
  expect(text()).not.toContain('Там')
  expect(text()).toContain('Страница заблокирована')
})

it('keeps what could not be decided, and closes with the last conflict', async () => {
  await show(conflict, { ...conflict, versionId: 'other', locked: true })
  // Six choices are on screen, and the only one refused is keeping both in the locked row.
  expect([...document.querySelectorAll('button:disabled')].map(each => each.textContent)).toEqual([
    'Сохранить обе',
  ])
  // A failed request leaves both conflicts in the list and tells the error; only an answered one
  // removes its conflict.
  page.failing.add('sync:resolve-conflict')
  await click('Оставить текущую')
  expect(store().conflicts).toHaveLength(2)
  expect(toasts()).toEqual(['Связь прервалась'])

  page.failing.clear()
  await click('Оставить текущую')
  // From two conflicts to one the resolver stays open; from one to none, remove sets open to
  // false.
  expect(store()).toMatchObject({ open: true, conflicts: [{ versionId: 'other' }] })
  await click('Оставить текущую')
  expect(store()).toMatchObject({ open: false, conflicts: [] })
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

it('does not come back by itself with the next conflict', async () => {
  await show(conflict)
  // The backend has no conflict, so load empties the list and closes the resolver with it. The
  // conflict set next changes the list alone, and open stays false.
  await act(() => store().load())
  expect(store().conflicts).toEqual([])
  await act(async () => useSyncConflictStore.setState({ conflicts: [conflict] }))
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

it('stores what was typed before another text takes its place', async () => {
  const item = app.invoke('items:get', { id: conflict.itemId })
  if (!item) throw new Error('missing')
  const editor = useEditorStore.getState()
  editor.openTabFromItem(item)
  // Leaves an edit in the open tab that the stored page doesn't have yet.
  editor.updateTabBody(item.id, '<p>Здесь и дальше</p>')
  await show(conflict)

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  // The typed text can't be stored, so the decision must not go out either: the incoming text
  // would replace an edit that is kept nowhere.
  page.failing.add('items:update')
  await click('Принять входящую')
  await until(() => expect(toasts().join()).toContain('Правки не сохранились'))
  expect(isResolved()).toBe(false)
  expect(store().conflicts).toHaveLength(1)

  page.failing.clear()
  await click('Принять входящую')
  await until(() => expect(store().conflicts).toEqual([]))
  expect(storedBody()).toBe('<p>Там</p>')
  // The open tab has to take over the new text too and count as saved, or it would still hold the
  // text that was replaced.
  expect(useEditorStore.getState().tabs[0]).toMatchObject({ body: '<p>Там</p>', dirty: false })
  // The typed text gave way but is not lost: it is found among the versions of the page.
  const kept = app.invoke('versions:list', { itemId: item.id }).map(({ id }) => id)
  const bodies = kept.map(id => app.invoke('versions:get', { id }).body)
  expect(bodies).toContain('<p>Здесь и дальше</p>')
})

it('tells in one message of all texts that gave way, also after a restart, until it is closed', async () => {
  const { itemId } = conflict
  for (const id of ['one', 'other']) {
    app.store.run(
      `INSERT INTO sync_conflicts (version_id, item_id, node, created_at, resolved_at, unread)
       VALUES (?, ?, '', '', '', 'later')`,
      ...[id, itemId],
    )
  }
  // Plays a new start by running the whenOpen hook of the area. Toasts and recorded requests are
  // emptied first, so that the two requests waited for belong to this start alone.
  const start = async () => {
    useToastStore.setState({ toasts: [] })
    page.sent.length = 0
    areaOf('sync')?.whenOpen?.()
    await until(() => expect(page.sent).toHaveLength(2))
  }
  for (const _ of ['once', 'and once more']) {
    await start()
    expect(toasts()).toEqual(['Авто-разрешено конфликтов синхронизации: 2'])
  }
  // Closing the message is what ends it: the third start finds nothing left to tell.
  const { dismiss, toasts: shown } = useToastStore.getState()
  dismiss(shown[0]?.id ?? '')
  await start()
  expect(toasts()).toEqual([])
})

it('asks in the top bar, and in the page that it is about', async () => {
  const { pageBanner: Banner, topbarButton: Sign } = areaOf('sync') ?? {}
  if (!Banner || !Sign) throw new Error('missing')
  useSyncConflictStore.setState({ conflicts: [conflict], open: false })
  await act(async () =>
    root.render(
      <TooltipProvider>
        <Sign />
        {['another', conflict.itemId].map(id => (
          <Banner key={id} itemId={id} />
        ))}
      </TooltipProvider>,
    ),
  )
  // Two banners are drawn, but the one for the other page shows no button. That leaves the sign in
  // the top bar and the banner of the page in conflict.
  const buttons = [...document.querySelectorAll('button')]
  expect(buttons.map(each => each.textContent)).toEqual(['Конфликты: 1', 'Разрешить…'])
  for (const each of buttons) {
    // Closed before each click, so that the second button can't pass on what the first one did.
    store().setOpen(false)
    each.click()
    expect(store().open).toBe(true)
  }
})
