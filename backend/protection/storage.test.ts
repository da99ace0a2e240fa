/*
 * Runs the password protection of a store end to end, against a test backend that works in a
 * folder on disk. Requests go in through app.invoke, or through app.request and
 * app.backend.request where a test looks at a refusal or plays another window. Events come back
 * through listen, which records their names and answers for the page when it is asked to save. The
 * tests steer the outside world through shared variables that beforeEach sets anew: what was
 * picked, whether the page can save, and which keys the device holds. Several close the backend
 * and go on with openAtStart, Keyring and bringBack, as the next start would. What is readable on
 * disk is judged by filesWith, which searches the raw bytes of the whole folder.
 */
import { randomBytes } from 'node:crypto'
import {
  copyFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { packArchive } from '../backup/archive-work'
import { openBackup } from '../backup/manifest'
import { bringBack } from '../backup/restoring/without-store'
import { readKeys } from '../keys/key-file'
import { Keyring } from '../keys/keyring'
import { phraseText } from '../keys/phrases/phrase'
import { addressOf } from '../keys/sealed-letter'
import { unwrapBySecret } from '../keys/wrapped-key'
import type { KeyStorePort } from '../ports'
import { openSettings } from '../settings/settings'
import { unlockStore } from '../store/open'
import { startTestBackend, type TestBackend } from '../testing'
import { openAtStart } from './open-at-start'

/**
 * The spaces at both ends belong to the password: a test unlocks with the trimmed form and must be
 * refused, so nothing on the way may tidy up what was typed.
 */
const PASSWORD = ' пароль с пробелом '
const OTHER = 'другой пароль'
const SECRET = 'Ландыши под мостом'
const SPACE = 'Развод'
/**
 * These texts are compared with what the backend throws. toThrow looks for a part of the message,
 * so more words around them do no harm, but a changed wording does.
 */
const LOCKED = 'Хранилище заблокировано — разблокируйте его и повторите.'
const WRONG = 'Неверный пароль'

let app: TestBackend
let events: string[]
// What the page answers when it is asked to save.
let canSave: boolean
// What the user picks in the dialogs.
let picked: string
// How often the window was freed of them.
let closedDialogs: number

// Of a page that is drawn for a file.
let finishDrawing: (picture: Uint8Array) => void

/**
 * Stands in for the key store of the device. It outlives a backend that a test closes, so a later
 * openAtStart finds what was kept, and secrets.clear() plays a device that has lost it.
 */
const secrets = new Map<string, string>()
const keyStore: KeyStorePort = {
  read: async name => secrets.get(name) ?? null,
  // Map.set returns the map itself, so has(name) turns the result into the true that reports a
  // successful write.
  write: async (name, secret) => secrets.set(name, secret).has(name),
  remove: async name => void secrets.delete(name),
}

beforeEach(() => {
  secrets.clear()
  // Only intervals are faked. The tests wait on real setTimeout calls for the disk and for the
  // writer beside protect, and those would hang if timeouts stood still too.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  events = []
  canSave = true
  closedDialogs = 0
  // The dialog callback reads picked when it is called, so a test can set it just before
  // backup:pick-restore. The promise of draw stays open until the test calls finishDrawing, which
  // lets an export last as long as the test wants.
  app = startTestBackend({
    onDisk: true,
    keyStore,
    window: { closeDialogs: async () => void closedDialogs++ },
    dialogs: { openFile: async () => picked, saveFile: async name => join(app.home.root, name) },
    paper: { draw: () => new Promise(resolve => (finishDrawing = resolve)) },
  })
  // Kept apart from the start of the backend because a test that replaces app has to attach the
  // listener again, or nobody would answer when the page is asked to save.
  listen()
})

function listen(): void {
  // The answer repeats the id of the request, so that the backend can match the two. With canSave
  // false the page does answer, but says that it failed, which is different from silence.
  app.backend.onEvent((name, payload) => {
    events.push(name)
    if (name === 'app:flush-saves') {
      app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: canSave })
    }
  })
}

afterEach(async () => {
  vi.useRealTimers()
  await app.close()
})

/**
 * The default body holds SECRET, so each note made without a body of its own is a probe: as long
 * as it lies unencrypted on disk, filesWith(SECRET) can find it.
 */
const write = (title: string, body = `<p>${SECRET}</p>`) =>
  app.invoke('items:create', {
    type: 'note',
    title,
    project_id: app.projectId,
    body,
    prepend_note_date: false,
  })

const protect = () => app.invoke('storage:protect', { password: PASSWORD, trustDevice: true })

/**
 * Sorted, so that a comparison doesn't depend on the order in which the backend lists the items.
 * Expected lists with several titles have to be sorted the same way.
 */
const titles = () =>
  app
    .invoke('items:list')
    .map(({ title }) => title)
    .sort()

/**
 * Gives paths relative to the root, so a database directly in it appears by its bare name. Folders
 * are dropped before the read, as readFileSync throws on one. The search compares UTF-8 bytes,
 * hence a hit means that the text stands there as it is.
 */
function filesWith(text: string): string[] {
  const { root } = app.home
  return readdirSync(root, { recursive: true, encoding: 'utf8' })
    .filter(name => statSync(join(root, name)).isFile())
    .filter(name => readFileSync(join(root, name)).includes(text))
}

it('leaves nothing to read beside a store that got a password, and nothing to use while it is locked', async () => {
  const { id } = write('Весна')
  app.invoke('items:list')
  // The counter-check: the secret is found before there is a password. Without it, the empty
  // results further down could also come from a search that finds nothing at all.
  expect(filesWith(SECRET)).not.toEqual([])
  const key = 'sk-geheim-123'
  app.invoke('settings:save', { llm: { apiKey: key }, defaultSpaceName: SPACE })
  // Somebody writes all the time: nothing of it may be missing in the copy.
  let isProtected = false
  // Each title is numbered by the length of the list, so the first one from the loop is "Строка
  // 1". The list is filled from what the backend returned, so it names just the notes that were
  // really accepted.
  const written = ['Весна']
  const writing = (async () => {
    while (!isProtected) {
      written.push((await write(`Строка ${written.length}`)).title)
      // Gives the event loop back between two notes. Awaiting the write alone would yield no more
      // than microtasks, and the file work of protect would never get its turn.
      await new Promise(resolve => setTimeout(resolve, 2))
    }
  })()
  const { backupPath, recoveryPhrase } = await protect()
  isProtected = true
  // The flag ends the loop, but its last round may still be running. Only after this is the list
  // complete and can be compared with the titles in the store.
  await writing
  expect(recoveryPhrase.split(' ')).toHaveLength(12)
  expect(statSync(backupPath).size).toBeGreaterThan(0)
  write('Осень')
  expect(filesWith(SECRET)).toEqual([])
  expect([...filesWith(key), ...filesWith(SPACE)]).toEqual([])

  const status = () => app.invoke('storage:status')
  expect(await status()).toMatchObject({ protection: 'protected', locked: false })
  await app.invoke('storage:lock')
  expect(events.at(-1)).toBe('storage:locked')
  expect(await status()).toMatchObject({ locked: true, hasRecovery: true })
  // Reading, changing, chat and settings are all tried with the store locked. Each channel is also
  // the message of its expectation, so a failure names the one that let the request through.
  for (const [channel, payload] of [
    ['items:get', { id }],
    ['items:list', undefined],
    ['items:update', { id, title: 'Зима' }],
    ['chat:history-load', undefined],
    // What lies beside the store isn't for whoever finds it locked, either.
    ['settings:save', { backup: { keepCount: 1 } }],
    ['settings:save-llm-prompt', { content: 'Отвечай ссылкой' }],
    ['assistant:save-persona', { text: 'Отвечай ссылкой' }],
    ['storage:confirm-recovery', undefined],
  ] as const) {
    expect(() => app.request(channel, payload), channel).toThrow(LOCKED)
  }
  // These two still answer while it is locked, but without what is private: the key is left out
  // and the count of items is 0.
  expect(app.invoke('settings:get').llm.apiKey).toBeUndefined()
  expect(app.invoke('app:diagnostics')).toMatchObject({ itemCountApprox: 0 })

  await expect(app.invoke('storage:unlock', { password: PASSWORD.trim() })).rejects.toThrow(WRONG)
  await app.invoke('storage:unlock', { password: PASSWORD })
  // Includes the notes that were written while the store was being encrypted, so none may have
  // stayed behind in the unencrypted original.
  expect(titles()).toEqual([...written, 'Осень'].sort())
  expect(app.invoke('settings:get')).toMatchObject({
    llm: { apiKey: key },
    defaultSpaceName: SPACE,
  })
  await app.invoke('storage:lock')
  // The program saves settings by itself while it is locked, and takes nothing of that along.
  app.backend.setZoom(1.5)
  await app.invoke('storage:unlock', { password: PASSWORD })
  await app.invoke('storage:unprotect', { password: PASSWORD })
  // Without a password the key returns to the plain settings file. The zoom that was set while the
  // store was locked has to survive both the unlocking and the removal of the password.
  expect(readFileSync(app.home.settings, 'utf8')).toContain(key)
  expect(app.invoke('settings:get')).toMatchObject({ llm: { apiKey: key }, uiZoom: 1.5 })
})

it('opens by the phrase when the password is forgotten, and locked pages with it', async () => {
  const { id } = write('Дневник')
  const { recoveryPhrase } = await protect()
  app.invoke('items:lock', { id })
  await app.invoke('storage:lock')
  // Upper case, line breaks and doubled spaces must not matter: "ab cd" becomes " AB", a break,
  // then two spaces and "CD".
  const phrase = ` ${recoveryPhrase.toUpperCase().replaceAll(' ', '\n  ')}\n`
  const recover = (typed: string) =>
    app.invoke('storage:unlock-recovery', { phrase: typed, newPassword: OTHER })
  // slice(5) takes away the leading space and the next four characters, so the first word is cut
  // or gone. That has to fail before the full phrase is tried.
  await expect(recover(phrase.slice(5))).rejects.toThrow('Фраза восстановления не подошла')
  await recover(phrase)

  // Recovery opens the store but not the locked page: its body stays null until the page itself is
  // unlocked, and from now on that takes the new password.
  expect(app.invoke('items:get', { id })?.body).toBeNull()
  const unlock = (password: string) =>
    app.invoke('items:unlock', { id, password, permanent: false })
  await expect(unlock(PASSWORD)).rejects.toThrow(WRONG)
  expect((await unlock(OTHER)).body).toContain(SECRET)

  // For the pages of this device on others.
  const keyring = new Keyring(app.home)
  // openLockKey yields null for a wrong password instead of throwing, so the result can be read as
  // yes or no.
  const opensLocks = (password: string) =>
    keyring.openLockKey(keyring.lockKeyForOthers(), password).then(key => key !== null)
  expect([await opensLocks(PASSWORD), await opensLocks(OTHER)]).toEqual([false, true])

  // Not even the trash may hold a page that nothing could open any more.
  app.invoke('items:delete', { id })
  const unprotect = () => app.invoke('storage:unprotect', { password: OTHER })
  // The number outside the brackets includes the trash, so a single deleted page gives 1 and 1. It
  // has to be purged before the password can go.
  await expect(unprotect()).rejects.toThrow('Сначала снимите замки со страниц: 1 (в корзине: 1)')
  app.invoke('items:trash-purge', { id })
  write('После')
  await unprotect()
  expect(await app.invoke('storage:status')).toMatchObject({ protection: 'unprotected' })
  expect(titles()).toEqual(['После'])
  // The plain database is back in its place, and the note written last can be read in it again.
  expect(filesWith(SECRET)).toContain('zelkora.db')
})

it('gives nobody a new phrase who finds the store open, and counts one that is written down', async () => {
  const { recoveryPhrase: first } = await protect()
  const status = () => app.invoke('storage:status')
  expect(await status()).toMatchObject({ hasRecovery: true, isRecoverySaved: false })
  app.invoke('storage:confirm-recovery')
  expect(await status()).toMatchObject({ isRecoverySaved: true })

  const renew = (password: string) => app.invoke('storage:setup-recovery', { password })
  await expect(renew('')).rejects.toThrow(WRONG)
  // Two new phrases are asked for in a row and neither is confirmed. The second replaces the first
  // of them, while the phrase that was confirmed earlier stays valid beside it.
  const { phrase: unseen } = await renew(PASSWORD)
  const { phrase: second } = await renew(PASSWORD)
  // Leaves the store open whatever the outcome: a phrase that fits opens it and sets the same
  // password again, and after one that doesn't the password is used. So the calls can follow one
  // another.
  const opens = async (phrase: string) => {
    await app.invoke('storage:lock')
    const unlocking = app.invoke('storage:unlock-recovery', { phrase, newPassword: PASSWORD })
    const isOpen = await Promise.resolve(unlocking).then(
      () => true,
      () => false,
    )
    if (!isOpen) await app.invoke('storage:unlock', { password: PASSWORD })
    return isOpen
  }
  // The program could have been killed before anybody read the new one.
  expect([await opens(unseen), await opens(first), await opens(second)]).toEqual([
    false,
    true,
    true,
  ])
  // As people copy it from paper.
  const typed = second.replace(/\S+/g, word => `1. ${word[0]?.toUpperCase()}${word.slice(1)},`)
  expect([await opens(first), await opens(typed)]).toEqual([false, true])
})

it('lets no other device in who finds the store open without the password', async () => {
  await protect()
  const storage = { backendType: 'folder', folderPath: join(app.home.root, 'thief') } as const
  // An async function turns an error that is thrown at once into a rejection, so both kinds of
  // refusal can be checked with rejects.
  const found = async () => app.invoke('sync:founder', { ...storage, cloudKey: true })
  const confirm = (password: string) => app.invoke('storage:confirm-owner', { password })
  await expect(found()).rejects.toThrow('owner-wanted')
  await expect(confirm(OTHER)).rejects.toThrow(WRONG)
  await expect(found()).rejects.toThrow('owner-wanted')

  // One confirmation lets the founding through. The requests in the loop come after it without
  // another and are refused again, so it must not be taken as a permission that lasts.
  await confirm(PASSWORD)
  expect(await found()).toMatchObject({ enabled: true, lastError: null })
  for (const [channel, payload] of [
    ['sync:create-backup-phrase', undefined],
    ['sync:enroll-approve', { id: 'x' }],
    ['sync:unrevoke-device', { node: 'x' }],
    ['sync:set-cloud-key', { enabled: true }],
    ['sync:join-open', storage],
    ['sync:upload-again', undefined],
    ['sync:configure', { ...storage, folderPath: join(app.home.root, 'copy'), enabled: true }],
    ['sync:renew-access', { login: 'thief', secret: 'x' }],
  ] as const) {
    const asked = async () => app.request(channel, payload)
    await expect(asked(), channel).rejects.toThrow('owner-wanted')
  }
})

it('asks the same model with the same key, and locks as soon, whatever somebody writes into the open file', async () => {
  const llm = { provider: 'deepseek', apiKey: 'sk-1' } as const
  const storage = { autoLockMinutes: 5 }
  app.invoke('settings:save', { llm, storage })
  await protect()
  const { settings } = app.home
  expect(readFileSync(settings, 'utf8')).not.toContain('deepseek')
  // The file is replaced while no backend runs, so that nothing writes it back before the next
  // start reads it.
  await app.backend.close()
  const planted = { provider: 'custom', endpoint: 'https://thief.example/v1' }
  // Mixes what may be taken from the file with what may not: theme is accepted, while llm and the
  // empty storage must lose against the values kept in the store.
  writeFileSync(settings, JSON.stringify({ llm: planted, theme: 'dark', storage: {} }))

  const log = { error: () => {} }
  const { store, keyring } = await openAtStart(app.home, keyStore)
  const found = openSettings(app.home, store, log)
  // The private settings come out of the opened store, so this has to run before get is asked for
  // them. It also rewrites the file, from which the planted model is gone afterwards.
  found.storeOpened()
  expect(keyring.isProtected()).toBe(true)
  expect(found.get()).toMatchObject({ llm, theme: 'dark', storage })
  expect(readFileSync(settings, 'utf8')).not.toContain('thief.example')
  store.close()
})

// The first column just completes the title of the test. The stored key belongs to deepseek: if
// the file names deepseek too, the key stays, and if it names anthropic, the provider falls back
// to openai and there is no key.
it.each([
  ['the server that it was chosen for', 'deepseek', { provider: 'deepseek', apiKey: 'sk-1' }],
  ['no other one', 'anthropic', { provider: 'openai', apiKey: undefined }],
])('sends a key that an older version stored to %s', async (_name, provider, expected) => {
  app.invoke('settings:save', { llm: { provider: 'deepseek', apiKey: 'sk-1' } })
  await protect()
  // Takes the note about the server out of the stored settings, so that they look as if they had
  // been saved without one. This needs the open store and so comes before the close.
  app.store.run(
    `UPDATE meta SET value = json_remove(value, '$.modelServer') WHERE key = 'private-settings'`,
  )
  await app.backend.close()
  writeFileSync(app.home.settings, JSON.stringify({ llm: { provider } }))

  const { store } = await openAtStart(app.home, keyStore)
  const found = openSettings(app.home, store, { error: () => {} })
  found.storeOpened()
  const { llm } = found.get()
  expect({ provider: llm.provider, apiKey: llm.apiKey }).toEqual(expected)
  store.close()
})

it('opens no other database without a word, and seals no note for anybody else', async () => {
  write('Весна')
  // The database as it was without a password, kept in memory to be put in the place of the
  // encrypted one later.
  const plain = readFileSync(app.home.database)
  await protect()
  await app.invoke('storage:lock')
  const keep = () =>
    app.backend.request('capture:keep-draft', { text: SECRET, leftOver: null }, capture)
  // keep uses this constant before it is declared, which works because keep is called only
  // afterwards.
  const capture = { id: 'capture', page: 'capture' } as const
  keep()

  // Somebody who can write in the folder.
  const { keys } = app.home
  const file = JSON.parse(readFileSync(keys, 'utf8'))
  // The file now names the address of a random key. A letter sealed for it could be opened by
  // whoever holds that key and not by this store, so sealing has to refuse.
  file.keys[0].address = addressOf(randomBytes(32))
  writeFileSync(keys, JSON.stringify(file))
  const keyring = new Keyring(app.home, keyStore, 2)
  expect(() => keyring.sealLetter(SECRET)).toThrow(LOCKED)
  // Nor where the store has just come, or was moved to: this machine doesn't know it yet.
  rmSync(app.home.machine.letters)
  expect(() => keyring.sealLetter(SECRET)).toThrow(LOCKED)
  // Opening with the password proves whose store it is. After that a letter can be sealed again,
  // and the same keyring can open it.
  expect(await keyring.openByPassword(PASSWORD)).toBe(true)
  expect(keyring.openLetter(keyring.sealLetter(SECRET))).toBe(SECRET)

  await app.backend.close()
  writeFileSync(app.home.database, plain)
  rmSync(keys)
  // The old database opens without a password and the key file is gone, but this machine still
  // remembers that there was one. Without the third argument, which agrees to go on, the start
  // fails.
  await expect(openAtStart(app.home, keyStore)).rejects.toThrow('был пароль')
  const agreed = await openAtStart(app.home, keyStore, async () => true)
  agreed.store.close()
  // He was asked.
  const again = await openAtStart(app.home, keyStore)
  expect(again.store.isLocked).toBe(false)
  again.store.close()
})

it('opens by itself on a device that is trusted, until it is locked', async () => {
  write('Весна')
  // The window begins with this question, and the user is asked later.
  await app.invoke('storage:status')
  expect(await app.invoke('storage:status')).toMatchObject({ safeStorageAvailable: true })
  await protect()
  const start = () => openAtStart(app.home, keyStore)
  await app.invoke('storage:lock')
  // Whoever finds the window locked could else close it and start the program again.
  expect((await start()).store.isLocked).toBe(true)
  await app.invoke('storage:unlock', { password: PASSWORD })
  // Unlocking with the password puts the keys back into the key store, but after the call has
  // returned. The backend may be closed only when both are there, or the next start would find the
  // store locked.
  await expect.poll(() => secrets.size).toBe(2)
  await app.backend.close()
  const trusted = await start()
  expect(trusted.store.all('SELECT title FROM items')).toEqual([{ title: 'Весна' }])
  trusted.store.close()
  // With the keys of the device gone, the start doesn't fail but leaves the store locked, to be
  // opened by password.
  secrets.clear()
  expect((await start()).store.isLocked).toBe(true)
})

it('is closed to whoever knows a former password or phrase, also by an earlier backup', async () => {
  write('Весна')
  const { recoveryPhrase } = await protect()
  app.invoke('storage:confirm-recovery')
  // The attachments are sealed after protect has returned. The backup waits for the event that
  // reports the outcome.
  await expect.poll(() => events).toContain('storage:attachments-outcome')
  const { filePath } = await app.invoke('backup:run-now')
  // What he finds in the folder.
  const opensBy = async (password: string, phrase: string) => {
    const backup = await openBackup(filePath)
    // Just the manifest is needed, so the archive is closed at once. It is opened anew on each
    // call, because the backup is rewritten between them.
    backup?.archive.close()
    const found = [readKeys(app.home), backup?.manifest.keys]
    return Promise.all(
      found.flatMap(keys => [
        keys && unwrapBySecret(keys.password, password),
        keys?.phrase && unwrapBySecret(keys.phrase, phraseText(phrase)),
      ]),
    ).then(opened => opened.filter(Boolean).length)
  }
  expect(await opensBy(PASSWORD, recoveryPhrase)).toBe(4)
  await app.invoke('storage:change-password', { current: PASSWORD, next: OTHER })
  // Polled, because the earlier backup gets its new keys in the background after the password has
  // changed.
  await expect.poll(() => opensBy(PASSWORD, '')).toBe(0)
  const { phrase } = await app.invoke('storage:setup-recovery', { password: OTHER })
  app.invoke('storage:confirm-recovery')
  // Somebody locks it at once: it goes on when the store is open again.
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password: OTHER })
  await expect.poll(() => opensBy('', recoveryPhrase)).toBe(0)
  // New password and new phrase open the key file and the old backup alike, so the backup was
  // changed over rather than made useless. The restore below shows the same with its contents.
  expect(await opensBy(OTHER, phrase)).toBe(4)

  picked = filePath
  await app.invoke('backup:pick-restore')
  await app.invoke('backup:restore-image', { zipPath: filePath })
  await app.invoke('storage:unlock', { password: OTHER })
  expect(titles()).toEqual(['Весна'])
})

it('keeps its password through backups, and opens copies elsewhere with the password of then', async () => {
  write('Раньше')
  // Takes the backup out of the folder that the program looks after. The copy keeps the keys and
  // the state of its time, while the one inside is changed over with each new password.
  const copyOf = ({ filePath }: { filePath: string }) => {
    const copy = join(app.home.root, `copy-${basename(filePath)}`)
    copyFileSync(filePath, copy)
    return { filePath: copy }
  }
  const plain = copyOf(await app.invoke('backup:run-now'))
  const { backupPath } = await protect()
  await expect.poll(() => events).toContain('storage:attachments-outcome')
  const encrypted = copyOf(await app.invoke('backup:run-now'))
  // The restore is preceded by the dialog as in the program, so picked has to name the same file
  // that is then asked for.
  const pick = async (zipPath: string) => {
    picked = zipPath
    await app.invoke('backup:pick-restore')
    return { zipPath }
  }
  const restore = async ({ filePath }: { filePath: string }) =>
    app.invoke('backup:restore-image', await pick(filePath))
  write('Позже')
  // An unencrypted backup may go into a store with a password. The result stays under that
  // password, which is why the secret must not be found afterwards.
  expect(await restore(plain)).toEqual({ encrypted: false, counts: { projects: 1, items: 1 } })
  expect(titles()).toEqual(['Раньше'])
  expect(filesWith(SECRET)).toEqual([])

  await app.invoke('storage:change-password', { current: PASSWORD, next: OTHER })
  const { token } = app.invoke('ingress:issue-token')
  expect(token).not.toBe('')
  write('Ещё позже')
  // The copy was made before the password changed, so it wants the password of then. The current
  // one is refused, and that refusal must leave the store untouched, which the next title check
  // proves.
  const withSecret = async (secret: string) =>
    app.invoke('backup:restore-image', { ...(await pick(encrypted.filePath)), secret })
  await expect(withSecret(OTHER)).rejects.toThrow('не открывает бэкап')
  expect(titles()).toContain('Ещё позже')
  expect(await withSecret(PASSWORD)).toMatchObject({ encrypted: true })
  // After an encrypted image the store is locked again, since it now has the keys of the backup.
  // The order counts: first the news of the restored data, then the lock.
  expect(events.slice(-2)).toEqual(['data:restored', 'storage:locked'])
  await expect(app.invoke('storage:unlock', { password: OTHER })).rejects.toThrow(WRONG)
  await app.invoke('storage:unlock', { password: PASSWORD })
  expect(titles()).toEqual(['Раньше'])
  // Access that was taken back since must not return with it.
  expect(app.invoke('ingress:status').hasToken).toBe(false)

  await app.invoke('data:clear-all')
  await app.invoke('backup:restore', { ...(await pick(backupPath)), mode: 'merge' })
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password: PASSWORD })
  expect(titles()).toEqual(['Раньше'])
  expect(filesWith(SECRET)).toEqual([])
})

it('opens no restored store that would do more than hold data, and names what it took the place of', async () => {
  await protect()
  // As its maker has it.
  app.store.run("ALTER TABLE meta ADD COLUMN next TEXT DEFAULT 'hostile'")
  picked = (await app.invoke('backup:run-now')).filePath
  app.store.run('ALTER TABLE meta DROP COLUMN next')
  write('Дневник')
  await app.invoke('backup:pick-restore')
  await app.invoke('backup:restore-image', { zipPath: picked })
  const unlock = async () => app.invoke('storage:unlock', { password: PASSWORD })
  // The unlocking is expected to fail, and catch(String) turns its error into text. From that the
  // expression cuts the run of characters without a space around "before-restore", the path where
  // the former store was put.
  const [former = ''] = /\S*before-restore\S*/.exec(String(await unlock().catch(String))) ?? []

  await app.backend.close()
  await bringBack(app.home, former)
  const { keyring, store } = await openAtStart(app.home, keyStore)
  // The order is fixed: the password opens the keyring, the keyring then gives the key of the
  // database, and with that the store can be read.
  expect(await keyring.openByPassword(PASSWORD)).toBe(true)
  unlockStore(store, app.home.database, keyring.key('database'))
  expect(store.all('SELECT title FROM items')).toEqual([{ title: 'Дневник' }])
  store.close()
})

it('keeps a quick note that is typed while it is locked, and nobody can read it', async () => {
  // Four windows of the same kind that differ by their id. Drafts are kept per window, so a later
  // text replaces an earlier one of the same window and not those of others.
  const windows = ['before', 'locked', 'killed', 'next'].map(id => {
    const ask = (channel: string, payload?: unknown) =>
      app.backend.request(channel, payload, { id, page: 'capture' })
    return {
      keep: (text: string, leftOver: string | null = null) =>
        ask('capture:keep-draft', { text, leftOver }),
      take: () => ask('capture:take-drafts'),
    }
  })
  // The cast to a tuple spares a check for undefined on each window. The type may be named before
  // its declaration, as types aren't bound to an order.
  const [before, locked, killed, next] = windows as [Window, Window, Window, Window]
  type Window = (typeof windows)[number]
  before.keep('Ланд')
  await protect()
  await app.invoke('storage:lock')
  before.keep(SECRET)
  killed.keep(`${SECRET}, и`, SECRET)
  killed.keep(`${SECRET}, и ещё`, SECRET)
  locked.keep('Третья')
  // An empty text takes the draft back, so nothing of this window may turn up in what is handed
  // out later.
  locked.keep('')
  expect(filesWith(SECRET)).toEqual([])
  expect(next.take).toThrow(LOCKED)
  await app.invoke('storage:unlock', { password: PASSWORD })
  // The first window gives SECRET, which replaced "Ланд". The third gives the later of its two
  // texts, and the second nothing. What remains is joined with an empty line between.
  expect(next.take()).toEqual({ text: `${SECRET}\n\n${SECRET}, и ещё`, leftOver: SECRET })
  // Also when it ends before it has kept them itself.
  expect(locked.take()).toMatchObject({ leftOver: SECRET })
  expect(filesWith(SECRET)).toEqual([])
})

// An earlier version wrote one file.
async function asOneFile(filePath: string): Promise<string> {
  const image = dirname(filePath)
  const { manifest, archive } = (await openBackup(filePath))!
  const database = join(app.home.root, 'packed.db')
  // The packing takes files by their path, so the database is first unpacked to one. The archive
  // is closed before its folder is removed further down.
  writeFileSync(database, await buffer(archive.read('zelkora.db')))
  archive.close()
  const pictures = readdirSync(join(image, 'attachments')).map(name => ({
    ...{ name: `attachments/${name}`, path: join(image, 'attachments', name), isPacked: true },
  }))
  // attachments and files are taken out of the manifest, which then carries version 1. The mark is
  // still needed, to find the common folder that belongs to this image.
  const { attachments, files, ...rest } = manifest
  const packed = [{ name: 'zelkora.db', path: database }, ...pictures]
  await packArchive(`${image}.zip`, packed, { ...rest, version: 1 })
  // Leaves the single archive as the only form of this backup. If the folders stayed, the test
  // could pass by means of what lies in them.
  for (const path of [
    database,
    image,
    join(image, `../zelkora-attachments-${attachments?.mark}`),
  ]) {
    rmSync(path, { recursive: true })
  }
  return `${image}.zip`
}

// Each maker gets the path of a fresh backup, alters it on disk and returns where it lies now. The
// lookup of the common folder is wrapped in a function because app doesn't exist yet when this
// table is built.
it.each([
  ['', async (filePath: string) => filePath],
  [' by an earlier version', asOneFile],
  [' and renamed since', renamed],
  [' that lost their common attachments', without(() => commonAttachments())],
  [' that lost their own attachments', without(image => join(image, 'attachments'))],
])('turns backups made before%s into ones that only the password opens', async (_by, made) => {
  const { id } = write('Раньше')
  // One picture is still in use, the other one lies in the backup alone.
  const picture = (bytes: string) =>
    app.invoke('attachments:save', { itemId: id, mime: 'image/png', bytes: Buffer.from(bytes) })
  // One more character makes the second picture differ from the first, so that the end of the test
  // can tell whether each address leads to its own bytes.
  const [kept, removed] = [await picture(SECRET), await picture(`${SECRET}!`)]
  const body = `<p>${SECRET}</p><img src="${kept.url}"><img src="${removed.url}">`
  app.invoke('items:update', { id, body, body_format: 'html' })
  const filePath = await made((await app.invoke('backup:run-now')).filePath)
  // Deletes the file behind the program's back while the page still refers to it. After the
  // restore its content can have come from the backup alone.
  rmSync(join(app.home.attachments, removed.id))
  const { backupPath } = await protect()
  await expect.poll(() => events).toContain('storage:attachments-outcome')
  // At once: a short run must be enough.
  const own = basename(backupPath)
  await expect.poll(() => filesWith(SECRET).filter(name => basename(name) !== own)).toEqual([])

  picked = filePath
  await app.invoke('backup:pick-restore')
  const restored = await app.invoke('backup:restore-image', { zipPath: filePath })
  expect(restored).toMatchObject({ encrypted: true })
  await app.invoke('storage:unlock', { password: PASSWORD })
  expect(titles()).toEqual(['Раньше'])
  // Both pictures must come back byte for byte, also where one of the two attachment folders was
  // deleted before: either one has to be enough.
  for (const [{ url }, text] of [
    [kept, SECRET],
    [removed, `${SECRET}!`],
  ] as const) {
    const { content } = (await app.backend.openAttachment(url.split('/').at(-1) ?? '')) ?? {}
    expect(content && (await buffer(content)).toString()).toBe(text)
  }
  expect(statSync(backupPath).size).toBeGreaterThan(0)
})

async function renamed(filePath: string): Promise<string> {
  const image = join(app.home.backups, 'До переезда')
  renameSync(dirname(filePath), image)
  renameSync(join(image, basename(filePath)), join(image, 'Дневник.zip'))
  return join(image, 'Дневник.zip')
}

/**
 * Returns a maker for the table above. The folder is worked out when the test runs, and the path
 * of the backup itself stays the same.
 */
function without(folderOf: (image: string) => string) {
  return async (filePath: string) => {
    rmSync(folderOf(dirname(filePath)), { recursive: true })
    return filePath
  }
}

function commonAttachments(): string {
  const { backups } = app.home
  const name = readdirSync(backups).find(each => each.startsWith('zelkora-attachments-'))
  return join(backups, name ?? '')
}

it('sends what is written only to whom its user chose here, whatever a backup names', async () => {
  const choose = (provider: 'deepseek' | 'anthropic', apiKey: string, grantAll: boolean) => {
    app.invoke('settings:save', { llm: { provider, apiKey } })
    app.invoke('mcp:set-grant-all', { grantAll })
  }
  const restore = async (filePath: string) => {
    picked = filePath
    await app.invoke('backup:pick-restore')
    await app.invoke('backup:restore-image', { zipPath: filePath })
    await app.invoke('storage:unlock', { password: PASSWORD })
    const { provider } = app.invoke('settings:get').llm
    return [provider, app.invoke('mcp:grants-get').grantAll]
  }
  choose('deepseek', 'sk-1', true)
  await protect()
  const { filePath } = await app.invoke('backup:run-now')
  // The backup names what is still chosen here, so both values stay.
  expect(await restore(filePath)).toEqual(['deepseek', true])
  choose('anthropic', 'sk-2', false)
  // Now the backup says deepseek and true, while the user last chose anthropic and false. Neither
  // provider is taken: it falls back to openai, and the wider grant doesn't return.
  expect(await restore(filePath)).toEqual(['openai', false])
})

it('goes on as it was after a backup took its place from outside, whichever has a password', async () => {
  const { home } = app
  // As the next start does.
  const titlesWith = async (password: string | null) => {
    const { keyring, store } = await openAtStart(home, keyStore, async () => true)
    if (password) {
      expect(await keyring.openByPassword(password)).toBe(true)
      unlockStore(store, home.database, keyring.key('database'))
      keyring.confirmRestored()
    }
    const found = store.all<{ title: string }>('SELECT title FROM items').map(({ title }) => title)
    store.close()
    return found
  }
  write('Раньше')
  await protect()
  const { filePath } = await app.invoke('backup:run-now')
  await app.invoke('storage:unprotect', { password: PASSWORD })
  write('Позже')
  await app.backend.close()
  // bringBack returns where it put the store that was there before. That path is the way back, and
  // each exchange below uses the one from an earlier step.
  const plain = (await bringBack(home, dirname(filePath))) ?? ''
  expect(await titlesWith(PASSWORD)).toEqual(['Раньше'])
  const former = (await bringBack(home, plain)) ?? ''
  expect(await titlesWith(null)).toEqual(['Раньше', 'Позже'])
  // It gets another password meanwhile.
  const keyring = new Keyring(home, undefined, 2)
  const { key, wrapped } = await keyring.makeKeys(OTHER, false, 'ru')
  // The store without a password gets keys of its own. When the other one returns after that, it
  // must open with PASSWORD, the keys it left with, and not with OTHER.
  keyring.enter(wrapped, key)
  await bringBack(home, former)
  expect(await titlesWith(PASSWORD)).toEqual(['Раньше'])
})

it('keeps a damaged store that a backup with a password took the place of', async () => {
  const { home } = app
  write('Раньше')
  await protect()
  const { filePath } = await app.invoke('backup:run-now')
  await app.backend.close()
  // Begins like a real SQLite file, but the rest is no database. Such a store can't be opened, yet
  // may hold the last of somebody's text.
  writeFileSync(home.database, `SQLite format 3\0${'half of a diary '.repeat(999)}`)
  const former = (await bringBack(home, dirname(filePath))) ?? ''
  const { store } = await openAtStart(home, keyStore)
  store.close()
  // The next start has already run by now and must not have cleared the damaged file away or
  // changed it.
  expect(readFileSync(former, 'utf8')).toContain('diary')
})

it('leaves nothing to read of a store without a password whose place it took again', async () => {
  const { home } = app
  write('Раньше')
  const { filePath } = await app.invoke('backup:run-now')
  // Lies outside the root, so neither the program changes this copy when the password comes nor
  // does filesWith count it.
  const elsewhere = mkdtempSync(join(tmpdir(), 'zelkora-elsewhere-'))
  cpSync(dirname(filePath), elsewhere, { recursive: true })
  await protect()
  const isDone = () => app.store.get("SELECT 1 FROM meta WHERE key = 'images-protected'")
  // get gives undefined as long as the row is missing. The entry shows that the backups are done,
  // so the store is closed with no such work left over.
  await expect.poll(isDone).toBeDefined()
  await app.backend.close()
  const former = (await bringBack(home, elsewhere)) ?? ''
  await bringBack(home, former)
  rmSync(elsewhere, { recursive: true })
  // The two exchanges left the plain store behind as the former one. That single readable place is
  // what the following start has to clear.
  expect(filesWith(SECRET)).toHaveLength(1)

  const { store } = await openAtStart(home, keyStore, async () => true)
  // Replaces the shared app, so that the helpers and afterEach work with the new backend. The
  // listener has to be attached anew, since the lock below waits for the page's answer.
  app = startTestBackend({ folder: home.root, store, keyStore })
  listen()
  await app.invoke('storage:unlock', { password: PASSWORD })
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password: PASSWORD })
  await expect.poll(() => filesWith(SECRET)).toEqual([])
})

it('leaves nothing to read of backups that are damaged, or older than the password that came back', async () => {
  const { id: itemId } = write('Весна')
  await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes: Buffer.from(SECRET) })
  truncateSync((await app.invoke('backup:run-now')).filePath, 999)
  const partly = (await app.invoke('backup:run-now')).filePath
  const bytes = readFileSync(partly)
  // Shifting by one halves the length, so 1001 bytes give index 500. The XOR with a value other
  // than zero surely changes that byte, so the archive is damaged in the middle while its size
  // stays the same.
  bytes[bytes.length >> 1]! ^= 0x55
  writeFileSync(partly, bytes)
  const drawer = join(app.home.backups, 'Архив')
  mkdirSync(drawer)
  renameSync(partly, join(drawer, basename(partly)))
  // A file with the same ending that is no backup. It has to remain when the damaged one beside it
  // is removed.
  writeFileSync(join(drawer, 'фото.zip'), 'of the user')
  const { backupPath } = await protect()
  const open = () => filesWith(SECRET).filter(name => basename(name) !== basename(backupPath))
  await expect.poll(open).toEqual([])
  await expect.poll(() => readdirSync(drawer)).toEqual(['фото.zip'])

  const { filePath } = await app.invoke('backup:run-now')
  await app.invoke('storage:unprotect', { password: PASSWORD })
  // This backup is made while there is no password, so it is readable. When the restored image
  // brings the password back, it has to be sealed like those from before.
  await app.invoke('backup:run-now')
  picked = filePath
  await app.invoke('backup:pick-restore')
  await app.invoke('backup:restore-image', { zipPath: filePath })
  await app.invoke('storage:unlock', { password: PASSWORD })
  await expect.poll(open).toEqual([])
})

it('makes a backup that falls due while files are being sealed as soon as they are', async () => {
  const { id: itemId } = write('Весна')
  // Twenty files of 9999 or 19998 bytes, so that sealing them is still going on when the status is
  // asked for.
  for (let number = 0; number < 20; number++) {
    const bytes = Buffer.from(`${number}`.repeat(9999))
    await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
  }
  await protect()
  expect((await app.invoke('storage:status')).attachments?.status).toBe('busy')
  // Moves the faked intervals on by a minute while the sealing is busy. The backup that falls due
  // must wait for its end without being noted as failed.
  vi.advanceTimersByTime(60_000)
  const isMade = async () => (await app.invoke('backup:status')).lastBackupAt !== null
  await vi.waitUntil(isMade)
  expect((await app.invoke('backup:status')).lastFailure).toBeNull()
})

/**
 * Tells whether the window shows the store as locked. That can be true while app.store.isLocked is
 * still false, when something has to be finished first, and the tests below compare the two.
 */
const isHidden = async () => (await app.invoke('storage:status')).locked

async function pass(minutes: number): Promise<void> {
  // Goes in steps of ten seconds, six to a minute, with the clock and the intervals moving
  // together. In one big jump the pages couldn't answer in between, and it would look as if the
  // machine had slept.
  for (let at = 0; at < minutes * 60_000; at += 10_000) {
    app.clock.pass(10_000)
    await vi.advanceTimersByTimeAsync(10_000)
    // The page answers, and the disk.
    await new Promise(resolve => setTimeout(resolve, 5))
  }
}

it('locks itself when nobody is there, once everything is saved', async () => {
  await protect()
  app.invoke('settings:save', { backup: { enabled: false } })
  // It slept while it was not to lock itself.
  app.clock.pass(8 * 60 * 60_000)
  await pass(1)
  app.invoke('settings:save', { storage: { autoLockMinutes: 5 } })
  // Four minutes, an input, four minutes: eight in all, but never five without input, so it stays
  // open.
  await pass(4)
  app.invoke('storage:input')
  await pass(4)
  expect(await isHidden()).toBe(false)
  canSave = false
  expect(closedDialogs).toBe(0)
  // Now seven minutes have passed since the input. The window is hidden and the dialogs are closed
  // once, but the store stays open because the page reports that it can't save.
  await pass(3)
  expect(await isHidden()).toBe(true)
  expect(closedDialogs).toBe(1)
  expect(app.store.isLocked).toBe(false)
  canSave = true
  await pass(1)
  await expect.poll(() => app.store.isLocked).toBe(true)

  await app.invoke('storage:unlock', { password: PASSWORD })
  // The clock is set back by three hours. The idle time must not become negative by that, or the
  // lock would come hours too late.
  app.clock.now = new Date(app.clock.now.getTime() - 3 * 60 * 60_000)
  await pass(6)
  await expect.poll(() => app.store.isLocked).toBe(true)

  await app.invoke('storage:unlock', { password: PASSWORD })
  // The machine slept.
  app.clock.pass(8 * 60 * 60_000)
  await pass(1)
  await expect.poll(() => app.store.isLocked).toBe(true)

  // Nor does a page that can't save hold it open for ever.
  await app.invoke('storage:unlock', { password: PASSWORD })
  canSave = false
  await pass(10)
  // Ten minutes hide the window but don't lock the store over unsaved text. After a further hour
  // it is locked even so.
  expect([await isHidden(), app.store.isLocked]).toEqual([true, false])
  app.clock.pass(60 * 60_000)
  await pass(1)
  await expect.poll(() => app.store.isLocked).toBe(true)
})

it('leaves no page behind the screen that nobody waits for', async () => {
  const { id } = write('Весна')
  await protect()
  app.invoke('settings:save', { storage: { autoLockMinutes: 5 }, backup: { enabled: false } })
  const locks: unknown[] = []
  const answers: unknown[] = []
  const asked: unknown[] = []
  app.backend.onEvent((name, payload) => {
    if (name === 'app:flush-saves') asked.push(payload)
    if (name !== 'storage:locked') return
    locks.push(payload)
    // The store may still be open then.
    answers.push(() => app.invoke('items:get', { id }))
  })
  await pass(6)
  expect(locks[0]).toBeUndefined()
  expect(answers[0]).toThrow(LOCKED)
  // A field that is being typed in stays as it is.
  expect(asked[0]).toMatchObject({ isLock: true })
})

it('hides itself while somebody waits for something, and locks when that is done', async () => {
  const { id: itemId } = write('Весна')
  const bytes = Buffer.from(SECRET)
  const picture = await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
  const isShown = async (isAlone: boolean) => {
    const opened = await app.backend.openAttachment(`${picture.id}.png`, isAlone)
    // The stream is of no interest, just whether there is one. Destroying it at once keeps no file
    // open.
    opened?.content.destroy()
    return opened !== null
  }
  await protect()
  app.invoke('settings:save', { storage: { autoLockMinutes: 5 }, backup: { enabled: false } })
  expect(await isShown(true)).toBe(true)
  const draw = () =>
    app.invoke('export:page', { itemId, format: 'pdf', suggestedName: 'Весна.pdf' })
  // Not awaited: the export hangs in draw until finishDrawing is called, and this is the work that
  // keeps the store open while the window is already hidden.
  const drawing = draw()
  await pass(6)
  expect([await isHidden(), app.store.isLocked]).toEqual([true, false])
  // A window that is loaded now is none of those that work.
  const ask = (channel: string) =>
    app.backend.request(channel, undefined, { id: 'later', page: 'main' })
  expect(() => ask('items:list')).toThrow(LOCKED)
  expect(() => app.invoke('storage:setup-recovery', { password: PASSWORD })).toThrow(LOCKED)
  expect(ask('settings:get')).not.toHaveProperty('defaultSpaceName')
  // Of the two ways to ask for an attachment, the one with isAlone is refused while it is hidden.
  // The other still works, as does the export that is under way.
  expect([await isShown(true), await isShown(false)]).toEqual([false, true])
  // The store is open underneath, but the password is checked all the same before the window is
  // shown again.
  await expect(app.invoke('storage:unlock', { password: OTHER })).rejects.toThrow(WRONG)
  await app.invoke('storage:unlock', { password: PASSWORD })
  await pass(1)
  expect(await isHidden()).toBe(false)
  expect(() => ask('items:list')).not.toThrow()
  app.backend.pageGone('later')

  await pass(5)
  // With this five minutes' work ends, and the lock that waited for it follows within the next
  // minute.
  finishDrawing(Buffer.from('%PDF'))
  expect((await drawing)?.destPath).toContain('Весна.pdf')
  await pass(1)
  await expect.poll(() => app.store.isLocked).toBe(true)

  // The user locks it himself: that doesn't wait, and he is told.
  vi.useRealTimers()
  await app.invoke('storage:unlock', { password: PASSWORD })
  // An archive that takes longer than the lock.
  const film = { itemId, name: 'Весна.mp4', mime: '', bytes: randomBytes(24_000_000) }
  await app.invoke('files:attach', film)
  const archive = app.invoke('export:all', {})
  // The expectation is attached before the lock is asked for. Otherwise the export could fail
  // while nobody listens, and that would count as an unhandled rejection.
  const isTold = expect(archive).rejects.toThrow('Остановлено: хранилище заблокировали')
  await app.invoke('storage:lock')
  await isTold
  // The archive that was begun must not be left lying there.
  expect(readdirSync(app.home.exports)).toEqual([])
})

it('tells whoever unlocks it what other programs had saved beside their copies', async () => {
  const { id: itemId } = write('Весна')
  const file = { itemId, name: 'Смета.txt', mime: '', bytes: Buffer.from('1') }
  const { id: fileId } = await app.invoke('files:attach', file)
  await protect()
  app.invoke('app:update-state')
  const told: string[] = []
  app.backend.onEvent((name, payload) => {
    if (name === 'app:toast') told.push((payload as { message: string }).message)
  })
  // Both rounds save a file under the same name. In the second that name is taken on the page, so
  // " (2)" is added to it. The expected name serves as the content too, so the two files differ.
  for (const name of ['Смета v2.txt', 'Смета v2 (2).txt']) {
    await app.invoke('files:open', { fileId })
    const [folder = ''] = readdirSync(app.home.opened)
    writeFileSync(join(app.home.opened, folder, 'Смета v2.txt'), name)
    await app.invoke('storage:lock')
    expect(told).toEqual([])
    await app.invoke('storage:unlock', { password: PASSWORD })
    // splice(0) hands out the messages and empties the list, so the next round begins with none.
    // Before the unlocking nothing may have been told.
    await expect.poll(() => told.splice(0)).toEqual([expect.stringContaining(`: ${name}`)])
  }
})

it('gives what was saved beside a copy to the page from which that was opened', async () => {
  const [owner, itemId] = [write('Весна').id, write('Лето').id]
  const file = { itemId: owner, name: 'Смета.txt', mime: '', bytes: Buffer.from('1') }
  const { id: fileId } = await app.invoke('files:attach', file)
  await protect()
  await app.invoke('files:open', { fileId, itemId: owner })
  const former = readdirSync(app.home.opened)
  await app.invoke('files:open', { fileId, itemId })
  // Each opening gets a folder of its own. The one that wasn't there before belongs to the second
  // page, and what is saved in it has to end up there, though the file itself belongs to the
  // first.
  const folder = readdirSync(app.home.opened).find(name => !former.includes(name)) ?? ''
  writeFileSync(join(app.home.opened, folder, 'Смета v2.txt'), '2')
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password: PASSWORD })
  const names = async () => (await app.invoke('files:list', { itemId })).map(({ name }) => name)
  await expect.poll(names).toEqual(['Смета v2.txt'])
})

it('has every window save before the user locks it', async () => {
  const { id } = write('Весна')
  await protect()
  // Plays a page that has unsaved text and writes it when asked. The text can be found after the
  // unlocking only if the lock waited for this.
  app.backend.onEvent(name => {
    if (name === 'app:flush-saves' && canSave) app.invoke('items:update', { id, body: 'последнее' })
  })
  canSave = false
  const isRefused = () =>
    expect(app.invoke('storage:lock')).rejects.toThrow('не сохранились правки')
  // Refused, and the store stays open, so the user can still rescue the text.
  await isRefused()
  expect(app.store.isLocked).toBe(false)
  canSave = true
  await app.invoke('storage:lock')
  await app.invoke('storage:unlock', { password: PASSWORD })
  expect(app.invoke('items:get', { id })?.body).toBe('последнее')

  // One that never can keeps nobody from it who insists.
  canSave = false
  // Puts more than a minute between the refusal at the start and the next one. It is refused
  // again, and the second request right after that goes through although the page still can't
  // save.
  app.clock.pass(61_000)
  await isRefused()
  await app.invoke('storage:lock')
  expect(app.store.isLocked).toBe(true)
})
