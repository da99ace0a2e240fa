import { randomBytes } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Context } from '../context'
import type { Protection } from '../protection'
import { startTestBackend, type TestBackend } from '../testing'
import { BlobFiles } from './blob-files'
import { AttachmentEncryption } from './encryption'

// A password that the store gets and loses at will.
class MadeUpProtection implements Protection {
  constructor(public present: Buffer | null = null) {}
  isProtected = () => this.present !== null
  checkPassword = async () => false
  key = () => this.present
}

let app: TestBackend
let protection: MadeUpProtection
let picked = ''
beforeEach(() => {
  protection = new MadeUpProtection()
  app = startTestBackend({
    onDisk: true,
    protection,
    dialogs: { openFile: async () => picked, saveFile: async () => picked },
  })
  app.backend.onEvent((name, payload) => {
    // The page has nothing to save.
    if (name === 'app:flush-saves') {
      app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
    }
  })
})
afterEach(() => app.close())

// As a new start of the program has it.
function encryption(told: [string, unknown][] = []) {
  const emit: Context['emit'] = (name, payload) => void told.push([name, payload])
  const blobs = new BlobFiles(app.home.attachments, protection)
  const log = { error: () => {} }
  const now = () => app.clock.now
  return new AttachmentEncryption({ blobs, emit, log, now, protection, store: app.store })
}

async function encryptAll(): Promise<[string, unknown][]> {
  const told: [string, unknown][] = []
  const run = encryption(told)
  run.wake()
  expect(run.outcome).toEqual({ status: 'busy', failed: 0 })
  await vi.waitFor(() => expect(run.outcome?.status).not.toBe('busy'), 10_000)
  return told
}

const MARK = randomBytes(40)

function createPage(): string {
  const place = { type: 'note', title: 'Страница', project_id: app.projectId } as const
  return app.invoke('items:create', place).id
}

async function savePictures(count: number): Promise<string[]> {
  const itemId = createPage()
  const hashes: string[] = []
  for (let index = 0; index < count; index++) {
    const bytes = Buffer.concat([randomBytes(100_000), MARK])
    hashes.push((await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })).id)
  }
  return hashes
}

async function served(hash: string): Promise<Buffer | null> {
  const attachment = await app.backend.openAttachment(`${hash}.png`)
  return attachment && buffer(attachment.content)
}

// The files below the home folder in which a picture can be found.
function openPlaces(folder = app.home.root): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap(entry => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return openPlaces(path)
    return readFileSync(path).includes(MARK) ? [path] : []
  })
}

const namesOf = (hash = '') =>
  readdirSync(app.home.attachments).filter(name => name.startsWith(hash))

it('leaves no attachment in the clear, and each can be read all the time', async () => {
  const hashes = await savePictures(5)
  const before = await Promise.all(hashes.map(served))
  protection.present = randomBytes(32)
  const [fresh = ''] = await savePictures(1)
  expect(openPlaces()).toHaveLength(5)
  const reading = setInterval(async () => {
    for (const [index, hash] of hashes.entries()) {
      if (!(await served(hash))?.equals(before[index] ?? MARK)) missed += 1
    }
  }, 1)
  let missed = 0
  const told = await encryptAll()
  clearInterval(reading)
  expect(told[0]).toEqual(['storage:attachments-progress', { done: 0, total: 5, failed: 0 }])
  expect(told.at(-1)).toEqual(['storage:attachments-outcome', { status: 'done', failed: 0 }])
  expect(missed).toBe(0)
  expect(openPlaces()).toEqual([])
  expect(await Promise.all(hashes.map(served))).toEqual(before)
  expect((await served(fresh))?.includes(MARK)).toBe(true)
})

it('goes on after a run that was cut off, and counts what it could not do', async () => {
  const hashes = await savePictures(3)
  const before = await Promise.all(hashes.map(served))
  protection.present = randomBytes(32)
  const run = encryption()
  run.wake()
  await run.stop()
  expect(run.outcome).toBeUndefined()
  expect(openPlaces()).not.toEqual([])
  // A kill leaves half a file, or both forms of one.
  const [first = ''] = hashes
  writeFileSync(join(app.home.attachments, 'incoming', 'half'), MARK)
  const open = before[0] ?? MARK
  await app.invoke('attachments:save', { itemId: createPage(), mime: 'image/png', bytes: open })
  writeFileSync(join(app.home.attachments, first), open)
  // No file at all: it can't be read.
  const broken = join(app.home.attachments, '0'.repeat(64))
  mkdirSync(broken)

  expect((await encryptAll()).at(-1)?.[1]).toEqual({ status: 'done', failed: 1 })
  expect(openPlaces()).toEqual([])
  expect(await Promise.all(hashes.map(served))).toEqual(before)
  // No image is written until it is done.
  await expect(app.invoke('backup:run-now')).rejects.toMatchObject({
    cause: { cause: { reason: 'attachments-not-encrypted', count: 1 } },
  })
  rmdirSync(broken)
  expect((await encryptAll()).at(-1)?.[1]).toEqual({ status: 'done', failed: 0 })
})

it('gives everything back when the password is taken off, damaged ones as far as they go', async () => {
  protection.present = randomBytes(32)
  const hashes = await savePictures(3)
  const before = await Promise.all(hashes.map(served))
  const path = join(app.home.attachments, namesOf(hashes[0])[0] ?? '')
  const bytes = readFileSync(path)
  bytes.writeUInt8(bytes.readUInt8(200) ^ 1, 200)
  writeFileSync(path, bytes)
  await expect(served(hashes[0] ?? '')).rejects.toThrow('damaged')

  await encryption().decryptAll()
  protection.present = null
  const [damaged, ...others] = await Promise.all(hashes.map(served))
  expect(others).toEqual(before.slice(1))
  expect(damaged?.subarray(64 * 1024)).toEqual(before[0]?.subarray(64 * 1024))
})

async function restore(zipPath: string): Promise<void> {
  picked = zipPath
  await app.invoke('backup:pick-restore')
  const { kind } = await app.invoke('backup:inspect', { zipPath })
  if (kind === 'image') await app.invoke('backup:restore-image', { zipPath })
  else await app.invoke('backup:restore', { zipPath, mode: 'merge' })
  // The replaced store becomes a backup.
  const former = () => readdirSync(app.home.backups).filter(name => name.endsWith('.db'))
  await vi.waitFor(() => expect(former()).toEqual([]), 10_000)
}

it('comes back with an image of a store that had another key', async () => {
  const hashes = await savePictures(2)
  const before = await Promise.all(hashes.map(served))
  const former = randomBytes(32)
  protection.present = former
  await encryptAll()
  const { filePath } = await app.invoke('backup:run-now')
  expect(readFileSync(filePath).includes(MARK)).toBe(false)

  await encryption().decryptAll()
  protection.present = randomBytes(32)
  await encryptAll()
  await restore(filePath)
  // Until the database is replaced, the present store needs its own.
  expect(await Promise.all(hashes.map(served))).toEqual(before)
  protection.present = former
  expect(await Promise.all(hashes.map(served))).toEqual(before)
  await encryptAll()
  expect(namesOf()).toHaveLength(4)
  app.clock.pass(31 * 24 * 60 * 60 * 1000)
  await encryptAll()
  expect(namesOf()).toHaveLength(2)
  expect(await Promise.all(hashes.map(served))).toEqual(before)
})

it('goes into an archive for any store in the clear', async () => {
  protection.present = randomBytes(32)
  const itemId = createPage()
  const bytes = Buffer.concat([randomBytes(200_000), MARK])
  const { id, url } = await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
  app.invoke('items:update', { id: itemId, title: 'Страница', body: `<img src="${url}">` })
  const { filePath } = await app.invoke('export:all', {})
  protection.present = null
  expect(await served(id)).toBeNull()
  await restore(filePath)
  expect(await served(id)).toEqual(bytes)
})
