/*
 * Drives a whole backend on a real disk through setting, removing and changing a password, and
 * checks what then lies in the attachment files. A new backend is started before each test, and
 * its storage events are collected. Pictures carry a random mark at their end, so a search of the
 * program's folder for that mark tells whether one still lies there unsealed, while hashing what
 * is served tells whether it is intact. Sealing goes on after the password is set, so tests wait
 * for its outcome before they look, unless the unfinished state is what they are after.
 */
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { AttachmentsEncryptionOutcome } from '../../shared/channels/storage'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
/**
 * The dialog reads this when it is opened, not when the backend starts, so it has to be set before
 * a restore is picked.
 */
let picked = ''
let told: [name: string, payload: unknown][]
let logged: unknown[]
beforeEach(() => {
  told = []
  logged = []
  app = startTestBackend({
    onDisk: true,
    dialogs: { openFile: async () => picked },
    log: { error: (_area, error) => logged.push(error) },
  })
  app.backend.onEvent((name, payload) => {
    if (name.startsWith('storage:')) told.push([name, payload])
    // The page has nothing to save.
    if (name === 'app:flush-saves') {
      // The answer carries the id of the request, which is how the two are matched.
      app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
    }
  })
})
afterEach(() => app.close())

const protect = (password: string) =>
  app.invoke('storage:protect', { password, trustDevice: false })
const unlock = (password: string) => app.invoke('storage:unlock', { password })

// Resolves when the run that is under way has ended.
async function outcome(): Promise<AttachmentsEncryptionOutcome | undefined> {
  // Doesn't wait for a run to begin: any state but busy is answered at once, and undefined means
  // that there is nothing to report on attachments.
  for (;;) {
    const { attachments } = await app.invoke('storage:status')
    if (attachments?.status !== 'busy') return attachments
    await new Promise(resolve => setTimeout(resolve, 5))
  }
}

/**
 * Random, so that it can't turn up by chance in a sealed file or in one of the program's own.
 */
const MARK = randomBytes(40)

function createPage(): string {
  const place = { type: 'note', title: 'Страница', project_id: app.projectId } as const
  return app.invoke('items:create', place).id
}

async function savePictures(count: number): Promise<string[]> {
  const itemId = createPage()
  const hashes: string[] = []
  for (let index = 0; index < count; index++) {
    // The random bytes give each picture a hash of its own; equal contents would share one file
    // and spoil the counts.
    const bytes = Buffer.concat([randomBytes(100_000), MARK])
    hashes.push((await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })).id)
  }
  return hashes
}

async function served(hash: string): Promise<Buffer | null> {
  const attachment = await app.backend.openAttachment(`${hash}.png`)
  return attachment && buffer(attachment.content)
}

// Each as it was stored.
async function areWhole(hashes: readonly string[]): Promise<boolean> {
  // All are read at once. A content that is missing makes the answer false, but a damaged one
  // rejects.
  const contents = await Promise.all(hashes.map(served))
  return contents.every((content, index) => content !== null && sha256(content) === hashes[index])
}
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

// The files of the program in which a picture can be found, except what the user has to keep or
// remove himself.
function openPlaces(folder = app.home.root): string[] {
  // Looks through every folder below, the store's own files included, not just the attachments.
  return readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return openPlaces(path)
    return !path.endsWith('.zip') && readFileSync(path).includes(MARK) ? [path] : []
  })
}

/**
 * The pattern has no end, so it takes both forms: the bare hash of an open file and the hash with
 * a key id behind it. The folder for incoming parts is left out.
 */
const namesOf = (hash = '') =>
  readdirSync(app.home.attachments).filter(
    name => /^[0-9a-f]{64}/.test(name) && name.startsWith(hash),
  )

it('leaves no attachment in the clear, and each can be read all the time', async () => {
  const hashes = await savePictures(5)
  await protect('мой пароль')
  const reading = (async () => {
    // Runs beside the sealing. A sealed file gets its name before the open one is removed, and a
    // reader that finds its file gone looks for the other form, so no round may fail.
    for (let round = 0; round < 20; round++) expect(await areWhole(hashes)).toBe(true)
  })()
  // Saved when the password is already there, so it is sealed as it is written and isn't among the
  // 5 of the first progress event.
  const [fresh = ''] = await savePictures(1)
  expect(await outcome()).toEqual({ status: 'done', failed: 0 })
  await reading
  expect(told[0]).toEqual(['storage:attachments-progress', { done: 0, total: 5, failed: 0 }])
  expect(told.at(-1)).toEqual(['storage:attachments-outcome', { status: 'done', failed: 0 }])
  expect(openPlaces()).toEqual([])
  expect(await areWhole([...hashes, fresh])).toBe(true)
})

it('goes on after a run that was cut off, and counts what it could not do', async () => {
  const hashes = await savePictures(3)
  const content = await served(hashes[0] ?? '')
  // No file at all: it can't be read.
  const broken = join(app.home.attachments, '0'.repeat(64))
  // Its name is that of an open content, so the run counts it and fails on it, without stopping
  // the others.
  mkdirSync(broken)
  await protect('мой пароль')
  // Locks without waiting for the outcome, which cuts the run off while something still lies open.
  await app.invoke('storage:lock')
  expect(openPlaces()).not.toEqual([])
  await unlock('мой пароль')
  expect(await outcome()).toEqual({ status: 'done', failed: 1 })
  expect(openPlaces()).toEqual([])

  // No image is written until all is done.
  await expect(app.invoke('backup:run-now')).rejects.toThrow('вложений без шифрования — 1;')
  const failure = { reason: 'attachments-not-encrypted', count: 1 }
  expect((await app.invoke('backup:status')).lastFailure).toMatchObject(failure)
  rmdirSync(broken)
  // A kill before the last step leaves both forms of a file.
  writeFileSync(join(app.home.attachments, hashes[0] ?? ''), content ?? '')
  // Unlocking starts another run. It finds the sealed form in place and just removes the open one
  // beside it.
  await app.invoke('storage:lock')
  await unlock('мой пароль')
  expect(await outcome()).toEqual({ status: 'done', failed: 0 })
  expect(openPlaces()).toEqual([])
  expect(await areWhole(hashes)).toBe(true)
})

it('gives everything back with the password, damaged ones as far as they go', async () => {
  const hashes = await savePictures(3)
  const [first = '', ...others] = hashes
  const before = await served(first)
  await protect('мой пароль')
  await outcome()
  const path = join(app.home.attachments, namesOf(first)[0] ?? '')
  const bytes = readFileSync(path)
  // Flipping the lowest bit changes the byte whatever it was: 6 becomes 7, and 7 becomes 6.
  bytes.writeUInt8(bytes.readUInt8(200) ^ 1, 200)
  writeFileSync(path, bytes)
  await expect(served(first)).rejects.toThrow('damaged')

  await app.invoke('storage:unprotect', { password: 'мой пароль' })
  // No waiting here: the password is gone only when the contents have been given back.
  expect((await app.invoke('storage:status')).attachments).toBeUndefined()
  expect(await areWhole(others)).toBe(true)
  // The damage costs no more than the first 64 KiB. Of 100,040 bytes the last 34,504 must be as
  // before.
  expect((await served(first))?.subarray(64 * 1024)).toEqual(before?.subarray(64 * 1024))
  // Bare hashes, so no sealed form is left, and the damaged picture keeps its name though its
  // bytes no longer match it.
  expect(namesOf().sort()).toEqual(hashes.sort())
})

it('takes back the copies that other programs show when the store is locked', async () => {
  await protect('мой пароль')
  const bytes = Buffer.concat([randomBytes(1000), MARK])
  const file = { itemId: createPage(), name: 'снимок.png', mime: '', bytes }
  const { id: fileId } = await app.invoke('files:attach', file)
  await app.invoke('files:open', { fileId })
  // The attachment itself is sealed; the one place is the readable copy made for the other
  // program.
  expect(openPlaces()).toHaveLength(1)
  // What another program has saved there.
  const [folder = ''] = readdirSync(app.home.opened)
  writeFileSync(join(app.home.opened, folder, 'смета 2.txt'), MARK)
  await app.invoke('storage:lock')
  expect(openPlaces()).toEqual([])
  expect(existsSync(app.home.opened)).toBe(false)
  await app.invoke('storage:unlock', { password: 'мой пароль' })
  const files = await app.invoke('files:list', { itemId: file.itemId })
  // The file saved beside the copy has become an attachment of the same page, so removing the
  // folder lost nothing.
  expect(files.map(({ name }) => name)).toEqual(['снимок.png', 'смета 2.txt'])

  // In the trash nobody would look for it.
  await app.invoke('files:open', { fileId })
  const [place = ''] = readdirSync(app.home.opened)
  const saved = join(app.home.opened, place, 'смета 3.txt')
  writeFileSync(saved, MARK)
  // With its page in the trash, the saved file isn't taken in, and the lock has to leave it where
  // it is.
  await app.invoke('items:delete', { id: file.itemId })
  await app.invoke('storage:lock')
  expect(existsSync(saved)).toBe(true)
})

async function restore(zipPath: string): Promise<void> {
  picked = zipPath
  await app.invoke('backup:pick-restore')
  const { kind } = await app.invoke('backup:inspect', { zipPath })
  // An image replaces the store, so the password of its time counts afterwards; any other archive
  // is merged into the present store.
  if (kind === 'image') await app.invoke('backup:restore-image', { zipPath })
  else await app.invoke('backup:restore', { zipPath, mode: 'merge' })
}

it('comes back with the image of a store that had another key', async () => {
  const hashes = await savePictures(2)
  await protect('прежний пароль')
  await outcome()
  const { filePath } = await app.invoke('backup:run-now')
  expect(readFileSync(filePath).includes(MARK)).toBe(false)
  // Taking the password off and setting another gives the store a new key, so the image holds
  // contents under a key id that this store doesn't use.
  await app.invoke('storage:unprotect', { password: 'прежний пароль' })
  await protect('новый пароль')
  await outcome()

  await restore(filePath)
  await unlock('прежний пароль')
  expect(await areWhole(hashes)).toBe(true)
  // Those of the replaced store stay for a month.
  await outcome()
  // Two hashes, each under two key ids, make four files.
  expect(namesOf()).toHaveLength(4)
  // A clock that is suddenly so far ahead is believed after two more pauses of a week.
  for (const days of [31, 8, 8]) {
    await app.invoke('storage:lock')
    app.clock.pass(days * 24 * 60 * 60 * 1000)
    await unlock('прежний пароль')
    await outcome()
  }
  // Just the files under the restored store's key are left.
  expect(namesOf()).toHaveLength(2)
  expect(await areWhole(hashes)).toBe(true)
})

it('goes into an archive for any store in the clear', async () => {
  await protect('мой пароль')
  const itemId = createPage()
  const bytes = Buffer.concat([randomBytes(200_000), MARK])
  const { id, url } = await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
  app.invoke('items:update', { id: itemId, title: 'Страница', body: `<img src="${url}">` })
  const { filePath } = await app.invoke('export:all', {})
  expect(readFileSync(filePath).includes(MARK)).toBe(true)
  await app.invoke('data:clear-all')
  expect(await served(id)).toBeNull()
  await restore(filePath)
  // The archive held it open, so it was sealed on its way in: it reads the same, yet the mark is
  // nowhere to be found.
  expect(await served(id)).toEqual(bytes)
  expect(openPlaces()).toEqual([])
})
