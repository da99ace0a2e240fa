// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest'
import { editItem, flushItemEdits } from '../../renderer/item-panel/item-edits'
import { connectPage } from '../../renderer/shell/testing'
import { useEditorStore } from '../../renderer/workspace/editor-store'
import { openNoteEditor } from '../../renderer/workspace/open/open-item'
import { syncOpenTabsFromRefetch } from '../../renderer/workspace/open-tabs-sync'
import { connectWorkspace } from '../../renderer/workspace/save/install'
import { bringBackPage, saveTab } from '../../renderer/workspace/save/tab-save'
import type { Device } from './device'
import { startFleet } from './fleet'

/**
 * This is the getter itself and not a snapshot, so each editor() call sees the tabs as they are at
 * that moment.
 */
const editor = useEditorStore.getState
/**
 * It also gives false when no tab shows the page, so the tests check for true before they expect
 * false again.
 */
const isDeleted = (id: string) => Boolean(editor().tabs.find(tab => tab.itemId === id)?.isDeleted)
// The store is shared by all tests of the module, and a tab left open would be refreshed in the
// next one.
afterEach(() => editor().closeAllTabs())

// Two devices that share a page, which is open in the window of the first.
async function startWindow() {
  const { world, devices } = await startFleet(2)
  const [here, elsewhere] = devices as [Device, Device]
  const project = here.idsOf('projects')[0]!
  const page = here.newItem(project, 'first')
  const exchange = async () => {
    // Both get two turns, and elsewhere goes first. Its changes reach this device in the first
    // pass, and what this device makes of them goes back in the second.
    for (const device of [elsewhere, here, elsewhere, here]) {
      world.time += 60_000
      await device.cycle()
    }
    // The cycles change what the devices have stored. The open tabs learn of it through this call,
    // as they would after a refetch in the window.
    await syncOpenTabsFromRefetch()
  }
  // The other device must know the page before a test edits or deletes it there.
  await exchange()
  // The window's requests are answered by the first device. This has to be in place before the
  // page is opened, since that loads it through a channel.
  connectPage((channel, payload) => here.request(channel, payload))
  connectWorkspace()
  await openNoteEditor(page)
  return { here, elsewhere, page, project, exchange }
}

it('T5: an open page shows the text from elsewhere, beside what somebody types in it', async () => {
  const { elsewhere, exchange, here, page } = await startWindow()
  const text = () => editor().tabs.find(tab => tab.itemId === page)?.body
  elsewhere.write(page, 'text', 'second')
  await exchange()
  expect(text()).toBe('<p>second</p>')

  editor().updateTabBody(page, '<p>second, and typed on</p>')
  elsewhere.write(page, 'text', 'the second')
  await exchange()
  // While there is unsaved typing the tab keeps it, and the text from elsewhere waits in the store
  // until the save.
  expect(text()).toBe('<p>second, and typed on</p>')
  expect(await saveTab(page)).toBe(true)
  // Both began from 'second': one put 'the' before it, the other added words after it, so the save
  // can take both and show the result in the tab.
  expect(text()).toBe('<p>the second, and typed on</p>')
  expect(here.invoke('sync:conflicts-list')).toEqual([])

  await exchange()
  // Now both replace the same words, and no text can hold both. The typed one stays in the page,
  // and 'third' is kept as the version that the conflict points to.
  editor().updateTabBody(page, '<p>the fourth</p>')
  elsewhere.write(page, 'text', 'third')
  await exchange()
  expect(text()).toBe('<p>the fourth</p>')
  expect(await saveTab(page)).toBe(true)
  expect(here.invoke('items:get', { id: page })?.body).toBe('<p>the fourth</p>')
  const [conflict, ...others] = here.invoke('sync:conflicts-list')
  expect(others).toEqual([])
  const { body } = here.invoke('versions:get', { id: conflict!.versionId })
  expect(body).toBe('<p>third</p>')
})

it('D6: whoever writes on in a page that was deleted elsewhere brings it back', async () => {
  const { elsewhere, exchange, here, page, project } = await startWindow()
  // Deleting the project takes its page along, so the save further down has to bring back both.
  elsewhere.invoke('projects:delete', { id: project })
  await exchange()
  expect(here.items()).not.toContain(page)
  expect(isDeleted(page)).toBe(true)

  editor().updateTabBody(page, '<p>first, and typed on</p>')
  expect(await saveTab(page)).toBe(true)
  await exchange()
  for (const device of [here, elsewhere]) {
    expect(device.invoke('items:get', { id: page })?.body).toBe('<p>first, and typed on</p>')
    expect(device.idsOf('projects')).toContain(project)
  }
})

it('D6: so does whoever writes in its checklist', async () => {
  const { elsewhere, exchange, here, page } = await startWindow()
  elsewhere.invoke('items:delete', { id: page })
  await exchange()
  expect(isDeleted(page)).toBe(true)

  editItem(page, { checklist: [{ id: 'c_1', text: 'кисть', done: false }] })
  // An edit of the checklist goes through a queue of its own and not through saveTab, so it has to
  // bring back the page by itself.
  expect(await flushItemEdits()).toBe(true)
  await exchange()
  expect(isDeleted(page)).toBe(false)
  for (const device of [here, elsewhere]) {
    expect(device.invoke('items:get', { id: page })?.checklist).toMatchObject([{ text: 'кисть' }])
  }
})

it('D6: also when the project that it was moved to has not come yet', async () => {
  const { elsewhere, exchange, here, page } = await startWindow()
  const { files } = here.shared
  // The paths are noted before the project exists, so that the files which tell of it can be found
  // by comparison.
  const before = new Set(files.keys())
  const { id: project } = elsewhere.invoke('projects:create', { name: 'Сад' })
  await elsewhere.cycle()
  // This is read after the project was sent but before the page is moved and deleted, so it holds
  // the project's creation alone. The entries keep the contents, which are needed to put the files
  // back.
  const late = [...files].filter(([path]) => path.startsWith('logs/') && !before.has(path))
  elsewhere.invoke('items:update', { id: page, project_id: project })
  elsewhere.invoke('items:delete', { id: page })
  await elsewhere.cycle()
  // This device now hears that the page was moved to a project it doesn't know, and deleted there.
  for (const [path] of late) files.delete(path)
  await exchange()
  expect(isDeleted(page)).toBe(true)

  editor().updateTabBody(page, '<p>first, and typed on</p>')
  expect(await saveTab(page)).toBe(true)
  // The creation arrives after the page was brought back. The project must still get its name on
  // both devices.
  for (const [path, file] of late) files.set(path, file)
  await exchange()
  for (const device of [here, elsewhere]) {
    expect(device.invoke('items:get', { id: page })?.body).toBe('<p>first, and typed on</p>')
    expect(device.invoke('projects:list').find(({ id }) => id === project)?.name).toBe('Сад')
  }
})

it.each(['text', 'title'])(
  'D6: a page that was deleted for good comes back with its files and the %s that is typed',
  async what => {
    const { elsewhere, exchange, here, page, project } = await startWindow()
    here.addFile(page, 'file')
    // None of these is typed again later, so they show whether the page comes back whole or just
    // with its title and text.
    const known = {
      labels: [{ name: 'важно', color: '#ff0000' }],
      checklist: [{ id: 'first', text: 'хлеб', done: true }],
      due_date: '2027-01-02',
      status: 'done',
      priority: 'high',
    }
    here.invoke('items:update', { id: page, ...known })
    await exchange()
    elsewhere.invoke('projects:delete', { id: project })
    elsewhere.invoke('items:trash-purge', { id: page })
    await exchange()
    expect(here.items(true)).not.toContain(page)
    expect(isDeleted(page)).toBe(true)

    // One of the two is typed and the other must return as it was: typing the text keeps
    // 'Страница', typing the title keeps 'first'.
    const [title, body] = what === 'text' ? ['Страница', '<p>typed</p>'] : ['Typed', '<p>first</p>']
    if (what === 'text') editor().updateTabBody(page, body)
    else editor().updateTabTitle(page, title)
    expect(await saveTab(page)).toBe(true)
    await exchange()
    for (const device of [here, elsewhere]) {
      expect(device.invoke('items:get', { id: page })).toMatchObject({
        ...known,
        title,
        body,
      })
      // The string runs on into a condition on the files table. Exactly one row means that the
      // file is back and wasn't added twice.
      expect(device.idsOf(`files WHERE item_id = '${page}'`)).toHaveLength(1)
    }
    expect(isDeleted(page)).toBe(false)
    // Whoever deletes it here means it.
    here.invoke('items:delete', { id: page })
    here.invoke('items:trash-purge', { id: page })
    editor().updateTabBody(page, '<p>typed too late</p>')
    // The deletion came from this window's own device and not from elsewhere, so the save is
    // refused and the page stays away.
    expect(await saveTab(page)).toBe(false)
  },
)

it('D6: also when another window of this device has deleted it for good', async () => {
  const { elsewhere, exchange, here, page } = await startWindow()
  for (const channel of ['items:delete', 'items:trash-purge']) {
    // These are the channels that end the test above in a refused save. Here they come from
    // another window, and the save in this one has to succeed.
    here.request(channel, { id: page }, 'other-window')
  }
  // This carries the deletion to the other device, so neither has the page when the typing starts.
  await exchange()
  expect(elsewhere.items(true)).not.toContain(page)
  editor().updateTabBody(page, '<p>first, and typed on</p>')
  expect(await saveTab(page)).toBe(true)
  await exchange()
  for (const device of [here, elsewhere]) {
    expect(device.invoke('items:get', { id: page })?.body).toBe('<p>first, and typed on</p>')
  }
})

it.each([false, true])(
  'D6: the window brings back what was deleted elsewhere, for good: %s',
  async isPurged => {
    const { here, elsewhere, page, exchange } = await startWindow()
    elsewhere.invoke('items:delete', { id: page })
    if (isPurged) elsewhere.invoke('items:trash-purge', { id: page })
    await exchange()
    // Nothing was typed, so there is no edit to save, and the page must return with the text it
    // had, even after it was purged.
    expect(await bringBackPage(page)).toBe(true)
    await exchange()
    for (const device of [here, elsewhere]) {
      expect(device.invoke('items:get', { id: page })?.body).toBe('<p>first</p>')
    }
  },
)
