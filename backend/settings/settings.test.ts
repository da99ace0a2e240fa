/*
 * Checks the settings in three settings of growing size. The first group works on `settings.json`
 * in a temporary folder and opens it again and again, to see what a next start would find after
 * defaults, damage, sealed keys and failed writes. The second calls the handlers with a context
 * put together by hand. The third runs a whole test backend, as it needs cards and events that
 * really go out.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { type SettingsPatch, settingsChannels } from '../../shared/channels/settings'
import { type Home, openHome } from '../home'
import type { KeyStorePort } from '../ports'
import type { Services } from '../services'
import { SessionTabs } from '../session/tabs'
import { WindowSettings } from '../session/window-settings'
import { openStore } from '../store/open'
import type { Store } from '../store/store'
import { startTestBackend, type TestBackend } from '../testing'
import { settingsHandlers } from './handlers'
import { openSettings, type Settings } from './settings'

let home: Home
let store: Store
let logged: unknown[]

beforeEach(() => {
  home = openHome(mkdtempSync(join(tmpdir(), 'zelkora-settings-')))
  store = openStore(':memory:')
  logged = []
})
afterEach(() => {
  store.close()
  rmSync(home.root, { recursive: true })
})

/**
 * Builds the settings anew from the same folder and store, so a second call in a test stands for
 * the next start. Errors are gathered in `logged`, where a test can look at them.
 */
function open(keyStore?: KeyStorePort): Settings {
  return openSettings(home, store, { error: (_, error) => logged.push(error) }, keyStore)
}

/**
 * A string is written as it is, which allows text that isn't JSON. The text comes back, to be
 * compared with the copy that is kept of it.
 */
function writeFile(settings: unknown) {
  const text = typeof settings === 'string' ? settings : JSON.stringify(settings)
  writeFileSync(home.settings, text)
  return text
}

describe('settings.json', () => {
  it('starts with every default and keeps what is saved, for its owner only', () => {
    const settings = open()
    expect(settings.get()).toMatchObject({
      llm: { provider: 'openai', model: 'gpt-5-mini', agentStepLimit: 8 },
      editor: { spellcheckLanguages: ['ru', 'en-US'], layoutWidth: 'column' },
      recent: { visible: false, limit: 5, types: ['task', 'note', 'diagram'] },
      mcp: { port: 11_970, clients: [] },
    })
    // A setting without a default is missing altogether, not there as `undefined`.
    expect(settings.get()).not.toHaveProperty('kanbanDoneDisplay')

    settings.save({ theme: 'light', uiZoom: 1.25 })
    // The second save names only the theme; the zoom of the first must survive it.
    settings.save({ theme: 'dark' })
    expect(open().get()).toMatchObject({ theme: 'dark', uiZoom: 1.25 })
    // The mode also holds the type of the file, which the mask takes away. 0o600 lets the owner
    // read and write, and nobody else. Windows has no such bits.
    if (process.platform !== 'win32') expect(statSync(home.settings).mode & 0o777).toBe(0o600)
  })

  it('loses only what is wrong in it, and keeps the old file before writing over it', () => {
    // Faults of several kinds beside good values: a number out of range, unknown words, hours in
    // the wrong order, bad entries in lists and a field that no longer exists. Each may cost only
    // itself: the limit of 99 falls back to 8 while the provider next to it stays, and `meeting`
    // goes from the list while `note` and `task` keep their order.
    const old = writeFile({
      llm: { provider: 'deepseek', apiKey: 'secret', agentStepLimit: 99 },
      theme: 'neon',
      uiLocale: 'en',
      calendar: { workDayStart: '20:00', workDayEnd: '08:00' },
      recent: { limit: 7, types: ['meeting', 'note', 'task'] },
      sync: { backendType: 'sftp', folderPath: '/sync' },
      api: { port: 12_000, allowedExtensionIds: ['a'.repeat(31)] },
      mcp: { clients: [{ clientId: 'one', createdAt: 'then' }, { clientId: 2 }] },
      retired: true,
    })
    const settings = open()
    expect(settings.get()).toMatchObject({
      llm: { provider: 'deepseek', apiKey: 'secret', agentStepLimit: 8 },
      theme: 'system',
      uiLocale: 'en',
      calendar: { workDayStart: '08:00', workDayEnd: '20:00' },
      recent: { limit: 7, types: ['note', 'task'] },
      sync: { backendType: 'folder', folderPath: '/sync' },
      api: { port: 12_000, allowedExtensionIds: [] },
      mcp: { clients: [{ clientId: 'one' }] },
    })
    // What is logged about the wrong fields must not carry the key along.
    expect(String(logged)).not.toContain('secret')

    settings.save({ theme: 'dark' })
    // A second save, to show that only the first one makes a copy: by then the file is whole.
    settings.save({ theme: 'light' })
    expect(readFileSync(`${home.settings}.bad-1`, 'utf8')).toBe(old)
    // The full list also shows that no `.part` is left behind.
    expect(readdirSync(home.root).sort()).toEqual(['settings.json', 'settings.json.bad-1'])
    expect(open().get()).toMatchObject({ theme: 'light', llm: { apiKey: 'secret' } })
  })

  it('seals the keys to language models where the system keeps secrets', async () => {
    const secrets = new Map<string, string>()
    // While this is false the store behaves like a locked keychain: reads give null and writes
    // give false.
    let isOpen = true
    const keyStore: KeyStorePort = {
      read: async name => (isOpen && secrets.get(name)) || null,
      // `Map.set` returns the map, so `has` makes this true once the secret is in.
      write: async (name, secret) => isOpen && secrets.set(name, secret).has(name),
      remove: async name => void secrets.delete(name),
    }
    const keyOf = (settings: Settings) => settings.get().llm.apiKey
    writeFile({ llm: { apiKey: 'sk-geheim' } })
    const before = open(keyStore)
    // The file has a plain key and the key store is empty, so a new secret is made and stored
    // here.
    expect(await before.sealKeys()).toBe(true)
    expect(keyOf(before)).toBe('sk-geheim')
    before.save({ theme: 'dark' })
    expect(readFileSync(home.settings, 'utf8')).not.toContain('sk-geheim')

    // The desktop's keychain is locked for once: nothing is lost.
    isOpen = false
    const without = open(keyStore)
    // There is a sealed key already, so no new secret may be made: it would take the place of the
    // one that opens the key.
    expect(await without.sealKeys()).toBe(false)
    expect(keyOf(without)).toBeUndefined()
    // The dangerous moment: a save by settings that don't have the key. The sealed text must go
    // into the new file unopened, or the key would be gone for good.
    without.save({ theme: 'light' })
    isOpen = true
    const after = open(keyStore)
    await after.sealKeys()
    expect(keyOf(after)).toBe('sk-geheim')
    expect(after.get().theme).toBe('light')
  })

  it('gives a sealed key to no other server, whatever somebody writes into the file', async () => {
    const secrets = new Map<string, string>()
    const keyStore: KeyStorePort = {
      read: async name => secrets.get(name) ?? null,
      write: async (name, secret) => secrets.set(name, secret).has(name),
      remove: async name => void secrets.delete(name),
    }
    writeFile({ llm: { apiKey: 'sk-geheim' } })
    await open(keyStore).sealKeys()
    // Changes the address in the file by hand, starts anew and tells which key the model would
    // get. Without an argument `JSON.stringify` leaves the field out, which leads back to the
    // server that the key belongs to.
    const keyAt = async (endpoint?: string) => {
      const file = JSON.parse(readFileSync(home.settings, 'utf8'))
      writeFile({ ...file, llm: { ...file.llm, endpoint } })
      const settings = open(keyStore)
      await settings.sealKeys()
      return settings.get().llm.apiKey
    }
    expect(await keyAt('https://elsewhere.example/v1')).toBeUndefined()
    // The key was only held back, not lost: with the old address it is there again.
    expect(await keyAt()).toBe('sk-geheim')
  })

  it('takes changes also where the machine can keep nothing of its own', () => {
    const place = dirname(home.machine.backupSettings)
    mkdirSync(dirname(place), { recursive: true })
    // An empty file stands where the folder should be, so neither the folder nor the file in it
    // can be made. `keepBackupSettings` lets that pass as long as nothing could be read there
    // either.
    writeFileSync(place, '')
    const settings = open()
    settings.save({ theme: 'dark', backup: { ...settings.get().backup, keepCount: 3 } })
    // The count can only come from the copy in `settings.json`, as the machine has none.
    expect(open().get()).toMatchObject({ theme: 'dark', backup: { keepCount: 3 } })
    expect(logged).toEqual([])
  })

  it('keeps a file that is no JSON at all', () => {
    const old = writeFile('{"theme": "dark"')
    // The save names only the language. Without the copy, the user's other settings would be gone
    // with the broken text.
    open().save({ uiLocale: 'en' })
    expect(readFileSync(`${home.settings}.bad-1`, 'utf8')).toBe(old)
  })

  it('survives a crash between writing and renaming', () => {
    open().save({ theme: 'dark' })
    // Half a file, as a crash leaves it. The next start must read the last whole one, and the next
    // save must get past the leftover.
    writeFileSync(`${home.settings}.part`, '{"theme": "li')
    const settings = open()
    expect(settings.get().theme).toBe('dark')
    settings.save({ theme: 'light' })
    expect(open().get().theme).toBe('light')
  })

  it('changes nothing, in the store neither, when the file cannot be written', () => {
    const settings = open()
    settings.save({ theme: 'dark' })
    // A folder with something in it can't be opened for writing, nor removed like a file, so the
    // save is sure to fail.
    mkdirSync(`${home.settings}.part`)
    writeFileSync(join(`${home.settings}.part`, 'in the way'), '')
    const priorities = { levels: [{ id: 'one', label: 'One', color: '#ff0000' }] }
    expect(() => settings.save({ theme: 'light', priorities })).toThrow()
    // The running settings and those of a next start: neither the memory nor the store may be
    // ahead of the file that wasn't written.
    for (const each of [settings, open()]) {
      expect(each.get().theme).toBe('dark')
      expect(each.get()).not.toHaveProperty('priorities')
    }
  })
})

describe('settings:save', () => {
  let settings: Settings
  let events: string[]

  beforeEach(() => {
    settings = open()
    events = []
  })

  function save(payload: unknown) {
    // Only what these saves touch. The cast hides the rest from the type check, so a handler that
    // comes to use another service fails here at run time.
    const context = {
      settings,
      store,
      home,
      emit: (name: string) => events.push(name),
      host: { window: { setZoom: async () => {} } },
      sessionTabs: new SessionTabs(home, { error: () => {} }),
      windowSettings: new WindowSettings(settings),
    } as unknown as Services
    // The payload passes the channel's schema first, so the tests below cover schema and handler
    // together.
    const patch = settingsChannels['settings:save'].payload.parse(payload)
    // A sender without `tab`, so `WindowSettings` keeps nothing for it and gives what is stored.
    return settingsHandlers['settings:save'](patch, context, { id: 'page', page: 'main' })
  }

  it('merges connection, backup and capture, and replaces the other blocks', () => {
    // Past the channel, which refuses an address and a backup folder from the page.
    settings.save({
      llm: { ...settings.get().llm, apiKey: 'key', endpoint: 'http://here' },
      backup: { ...settings.get().backup, dir: '/backups' },
      capture: { hotkey: 'F9', targetProjectId: 'inbox' },
    })
    // The project for captures and `trayHintShown` are not the page's to set. They are passed over
    // without an error, and the rest of the save counts.
    save({
      llm: { model: 'other' },
      backup: { keepCount: 3 },
      capture: { hotkey: 'F8', targetProjectId: 'stale' },
      tray: { enabled: false },
      trayHintShown: true,
    })
    expect(settings.get()).toMatchObject({
      llm: { model: 'other', apiKey: 'key', endpoint: 'http://here' },
      backup: { keepCount: 3, enabled: true, dir: '/backups' },
      capture: { hotkey: 'F8', targetProjectId: 'inbox' },
      tray: { enabled: false, closeToTray: true },
      trayHintShown: false,
    })
    // An empty key removes the stored one; leaving the field out, as in the save above, keeps it.
    save({ llm: { apiKey: '' } })
    expect(settings.get().llm).not.toHaveProperty('apiKey')
    save({ llm: { apiKey: '' }, theme: 'dark' })
    // Three saves, two events: the model changed, then the key went. The third sends an empty key
    // where there is none, so the block stays the same.
    expect(events).toEqual(['settings:llm-changed', 'settings:llm-changed'])
  })

  // The pattern must match the message, so that a refusal for another reason doesn't pass the
  // test.
  it.each([
    ['an address for the key', { llm: { endpoint: 'http://elsewhere' } }, /endpoint/],
    ['a backup folder', { backup: { dir: '/elsewhere' } }, /dir/],
    ['half an editor block', { editor: { spellcheckEnabled: true } }, /layoutWidth/],
    [
      'working hours that end before they start',
      { calendar: { workDayStart: '20:00', workDayEnd: '08:00' } },
      /workDayEnd must be after workDayStart/,
    ],
  ])('refuses %s, and with it the whole save', (_name, payload, message) => {
    expect(() => save({ theme: 'dark', ...payload })).toThrow(message)
    // The theme was valid and came first, yet must not have been saved.
    expect(settings.get().theme).toBe('system')
  })

  it('does not offer a prompt file for editing that it cannot read', () => {
    const read = () =>
      settingsHandlers['settings:get-llm-prompt'](undefined, { home } as Services, {
        id: 'page',
        page: 'main',
      })
    expect(read()).toEqual({ content: '', filePath: join(home.root, 'llm.md') })
    // Not UTF-8: 0xcf asks for a continuation byte, and 0xf0 isn't one. The decoder is strict and
    // throws instead of putting in replacement characters, which the page could save over the
    // file.
    writeFileSync(join(home.root, 'llm.md'), Buffer.from([0xcf, 0xf0, 0xe8]))
    expect(read).toThrow()
  })
})

describe('columns in settings:save', () => {
  let app: TestBackend
  beforeEach(() => {
    app = startTestBackend()
  })
  afterEach(() => app.close())

  const columns = (...ids: string[]) => ({
    columns: ids.map(id => ({ id, label: id, color: '#ff0000' })),
  })

  it('are added to those that the page did not know', () => {
    const save = (payload: SettingsPatch) => app.invoke('settings:save', payload)
    save({ kanbanBySpace: { __default__: columns('x', 'y', 'z') } })
    // Names another space only; the columns of the first must stay.
    save({ kanbanBySpace: { other: columns('a', 'b') } })
    save({ kanbanColumnsByProject: { first: ['y', 'x'] } })
    save({ kanbanColumnsByProject: { second: ['z'] } })
    save({ kanbanColumnsByProject: { first: ['x', 'y', 'z'] } })
    const { kanbanBySpace, kanbanColumnsByProject } = app.invoke('settings:get')
    expect(Object.keys(kanbanBySpace ?? {}).sort()).toEqual(['__default__', 'other'])
    // `first` had two of the three columns and now lists all of them, so its entry goes. `second`
    // was not named in that save and stays.
    expect(kanbanColumnsByProject).toEqual({ second: ['z'] })
  })

  it('take the cards of a removed column along, and say so', async () => {
    const task = (title: string, status: string) =>
      app.invoke('items:create', { type: 'task', title, project_id: app.projectId, status }).id
    const moved = task('Moved', 'in_progress')
    const stays = task('Stays', 'done')
    const events: string[] = []
    // The events of the two new cards go out first, or they would be counted below. `nextEvents`
    // stands further down, which works as the tests run only after the whole block was read.
    await nextEvents()
    app.backend.onEvent(name => events.push(name))

    app.invoke('settings:save', { kanbanBySpace: { __default__: columns('todo', 'new', 'done') } })
    expect(app.invoke('items:get', { id: moved })).toMatchObject({ status: 'todo' })
    expect(app.invoke('items:get', { id: stays })).toMatchObject({ status: 'done' })
    await nextEvents()
    expect(events).toEqual(['items:changed'])

    // The column that goes now has no cards, so nothing moves, and the event for columns comes
    // instead of the one for items.
    app.invoke('settings:save', { kanbanBySpace: { __default__: columns('todo', 'done') } })
    await nextEvents()
    expect(events).toEqual(['items:changed', 'settings:columns-changed'])
  })

  // Changes of items are gathered for a moment.
  const nextEvents = () => new Promise(resolve => setTimeout(resolve, 150))
})
