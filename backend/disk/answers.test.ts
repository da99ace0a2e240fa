import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { detectClouds } from '../sync/storages/detect-clouds'
import { openFolder } from '../sync/storages/open-storage'
import { startTestBackend } from '../testing'
import { statSoon } from './answers'

// A disk that can hang: how many of Node's four threads wait for it, and what all of the program did.
const disk = vi.hoisted(() => ({
  path: '-',
  isHanging: false,
  // With which question it begins to hang.
  hangsAt: '',
  slowMs: 0,
  askedAt: 0,
  waiting: [] as { resolve(): void; reject(error: Error): void }[],
  most: 0,
  program: [] as string[],
  // As the system lists them.
  mounts: '',
}))

vi.mock('node:fs', async original => {
  const real = await original<typeof import('node:fs')>()
  const watched = ([name, work]: [string, unknown]) => {
    if (typeof work !== 'function' || !/Sync$|^watch$/.test(name)) return [name, work]
    const ask = (...asked: unknown[]) => {
      if (asked[0] === '/proc/self/mountinfo') return disk.mounts
      if (disk.isHanging && String(asked[0]).startsWith(disk.path)) disk.program.push(name)
      return work(...asked)
    }
    return [name, ask]
  }
  return { ...real, ...Object.fromEntries(Object.entries(real).map(watched)) }
})

vi.mock('node:fs/promises', async original => {
  const real = await original<typeof import('node:fs/promises')>()
  const hanging = ([name, work]: [string, unknown]) => {
    if (typeof work !== 'function') return [name, work]
    const ask = async (...asked: unknown[]) => {
      if (String(asked[0]).startsWith(disk.path)) disk.askedAt = performance.now()
      if (name === disk.hangsAt) disk.isHanging = true
      if (disk.isHanging && String(asked[0]).startsWith(disk.path)) {
        await new Promise<void>((resolve, reject) => {
          disk.most = Math.max(disk.most, disk.waiting.push({ resolve, reject }))
        })
      } else if (String(asked[0]).startsWith(disk.path)) await sleep(disk.slowMs)
      return work(...asked)
    }
    return [name, ask]
  }
  return { ...real, ...Object.fromEntries(Object.entries(real).map(hanging)) }
})

// A page on a new disk, and what links files there.
function startPage() {
  disk.path = mkdtempSync(join(tmpdir(), 'zelkora away-'))
  const dialogs = { saveFile: async (name: string) => join(disk.path, name) }
  const app = startTestBackend({ onDisk: true, log: { error() {} }, dialogs })
  const [project] = app.invoke('projects:list')
  const page = { type: 'note', title: 'Смета', project_id: project?.id ?? '', body: '' } as const
  const { id: itemId } = app.invoke('items:create', { ...page, prepend_note_date: false })
  const bridge = { id: 'bridge', page: 'main' } as const
  const link = async (name: string) => {
    const path = join(disk.path, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, name)
    const token = await app.backend.request('files:grant-read-path', { path }, bridge, true)
    return app.invoke('files:link', { itemId, name, mime: '', token: String(token) })
  }
  const statuses = async () => {
    const listed = await app.invoke('files:list', { itemId })
    return new Set(listed.map(file => file.link_status))
  }
  return { app, itemId, link, statuses }
}

// The first one: what ends backups in an app that was closed ends those of the next, which encrypting needs.
it('sync that begins anew while its folder hangs takes no other thread, and goes on with it', async () => {
  const { app, itemId } = startPage()
  const cloud = disk.path
  app.backend.onEvent((name, asked) => {
    if (name !== 'app:flush-saves') return
    app.invoke('app:flush-complete', { id: (asked as { id: string }).id, ok: true })
  })
  const folder = { backendType: 'folder', folderPath: cloud } as const
  await app.invoke('sync:founder', { ...folder, cloudKey: false })
  const password = 'ветер в августе'
  await app.invoke('storage:protect', { password, trustDevice: false })
  await app.invoke('sync:run')
  const exchange = async () => {
    Promise.resolve(app.invoke('sync:run')).catch(() => {})
    await sleep(100)
  }
  for (const part of ['heads', 'blobs']) {
    disk.path = join(cloud, part)
    disk.isHanging = true
    disk.most = 0
    const bytes = Buffer.from(part)
    const { url } = await app.invoke('attachments:save', { itemId, mime: 'image/png', bytes })
    app.invoke('items:update', { id: itemId, body: `<img src="${url}">` })
    for (let time = 0; time < 5; time++) {
      await exchange()
      await app.invoke('sync:configure', { ...folder, enabled: false })
      await app.invoke('sync:configure', { ...folder, enabled: true })
      await exchange()
      await app.invoke('storage:lock')
      await app.invoke('storage:unlock', { password })
    }
    expect(disk.most).toBe(1)

    disk.isHanging = false
    for (const { resolve } of disk.waiting.splice(0)) resolve()
    await app.invoke('sync:run')
    await expect.poll(() => app.invoke('sync:status').outboxCount).toBe(0)
  }
  await app.close()
  rmSync(cloud, { recursive: true })
})

it('a server that hangs, with linked files and the synced folder, locks nobody out, and all goes on with it', async () => {
  const { app, link, statuses } = startPage()
  const names = ['a/план.txt', 'b/план.txt', 'c/план.txt', 'd/план.txt', 'план.txt']
  const files = await Promise.all(names.map(link))
  const folder = { backendType: 'folder', folderPath: join(disk.path, 'cloud') } as const
  await app.invoke('sync:founder', { ...folder, cloudKey: false })
  await app.invoke('sync:run')
  expect(await statuses()).toEqual(new Set(['ok']))
  // An exchange under way would wait with all that it is asking for.
  await expect.poll(() => performance.now() - disk.askedAt).toBeGreaterThan(500)

  disk.isHanging = true
  const OneDriveConsumer = join(disk.path, 'cloud')
  const askForAll = async () => {
    const asked = files.flatMap(({ id: fileId, path }) => [
      app.invoke('files:open', { fileId }),
      app.invoke('extract:open', { fileId }),
      app.invoke('shell:open-path', { href: `file://${path}` }),
      app.invoke('export:md:pick-dest', { kind: 'file', suggestedName: 'план.md' }),
      detectClouds({ platform: 'win32', home: tmpdir(), env: { OneDriveConsumer } }),
    ])
    for (const answer of [...asked, app.invoke('sync:run')]) Promise.resolve(answer).catch(() => {})
    expect(await statuses()).toEqual(new Set(['missing']))
  }
  await askForAll()
  // Whoever asks for anything else there doesn't wait again.
  const other = statSoon(join(disk.path, 'e/план.txt'), 1500)
  expect(await Promise.race([other, sleep(500, 'waits')])).toBeUndefined()
  // As some systems say after minutes.
  const error = Object.assign(new Error('Timed out'), { code: 'ETIMEDOUT' })
  for (const { reject } of disk.waiting.splice(0)) reject(error)
  await sleep(50)
  await askForAll()
  // An exchange may have had its own question under way.
  expect(disk.most).toBeLessThan(3)
  expect(disk.program).toEqual([])

  const shownAnew = new Promise<void>(resolve =>
    app.backend.onEvent(name => name === 'files:changed' && resolve()),
  )
  disk.isHanging = false
  for (const { resolve } of disk.waiting.splice(0)) resolve()
  await shownAnew
  await expect.poll(statuses).toEqual(new Set(['ok']))
  expect((await app.invoke('sync:run')).lastError).toBeNull()
  await app.close()
  rmSync(disk.path, { recursive: true })
})

it('a server that is always slow is asked once more, and its files are there', async () => {
  const { app, link, statuses } = startPage()
  await link('план.txt')
  // For the folder and for the file.
  disk.slowMs = 800
  const lists: ReturnType<typeof statuses>[] = []
  // The text of a page and what stands below it.
  const listTwice = () => lists.push(statuses(), statuses())
  const close = app.backend.onEvent(
    name => name === 'files:changed' && lists.length < 10 && listTwice(),
  )
  listTwice()
  await expect.poll(() => lists.length).toBeGreaterThan(2)
  const [missing, , there] = await Promise.all(lists)
  expect([missing, there]).toEqual([new Set(['missing']), new Set(['ok'])])
  await sleep(2000)
  expect(lists).toHaveLength(4)

  // Told when nobody had it open any more, the page waits no longer the next time.
  close()
  await statuses()
  await sleep(2000)
  disk.isHanging = true
  expect(await Promise.race([statuses(), sleep(2500)])).toEqual(new Set(['missing']))
  disk.isHanging = false
  disk.slowMs = 0
  for (const { resolve } of disk.waiting.splice(0)) resolve()
  await app.close()
  rmSync(disk.path, { recursive: true })
})

it.each([
  ['', '', ''],
  [' by a link', ' by a link', ''],
  [' while files are exchanged there', '', 'readdir'],
])('a server that hung is there once mounted anew%s', async (_name, way, hangsAt) => {
  const { app, link, statuses } = startPage()
  const place = disk.path
  disk.path += way
  if (way) symlinkSync(place, disk.path)
  const mount = (id: number) => {
    const folder = place.replaceAll(' ', '\\040')
    disk.mounts = `1 0 0:1 / / rw - ext4 /dev/sda rw\n${id} 1 0:${id} / ${folder} rw - nfs4 nas:/ rw\n`
    // Some other disk goes meanwhile. Whether the link leads there nobody could tell.
    if (id === 2 && !way) disk.mounts += '9 1 0:9 / /media/stick rw - vfat /dev/sdb rw\n'
  }
  mount(2)
  await link('план.txt')
  const folder = { backendType: 'folder', folderPath: join(disk.path, 'cloud') } as const
  await app.invoke('sync:founder', { ...folder, cloudKey: false })
  await app.invoke('sync:run')
  await expect.poll(() => performance.now() - disk.askedAt).toBeGreaterThan(500)
  disk.most = 0

  disk.isHanging = !hangsAt
  disk.hangsAt = hangsAt
  const exchange = app.invoke('sync:run')
  await expect.poll(() => disk.isHanging).toBe(true)
  expect(await statuses()).toEqual(new Set(['missing']))
  // Nobody answers what the former mount was asked.
  disk.isHanging = false
  disk.hangsAt = ''
  mount(3)
  await expect.poll(statuses).toEqual(new Set(['ok']))
  expect((await exchange).lastError).toBeNull()

  disk.isHanging = true
  expect(await statSoon(disk.path, 1500)).toBeUndefined()
  for (const id of [4, 5]) {
    mount(id)
    await sleep(2200)
  }
  // One thread is left, however often it hangs.
  expect(disk.most).toBe(3)
  disk.isHanging = false
  for (const { resolve } of disk.waiting.splice(0)) resolve()
  await expect.poll(statuses).toEqual(new Set(['ok']))
  await app.close()
  for (const path of new Set([disk.path, place])) rmSync(path, { recursive: true })
})

it('attachments that a folder keeps waiting hold up no text, and go on once it is mounted anew', async () => {
  const { app } = startPage()
  const cloud = disk.path
  const mount = (id: number) => {
    const folder = cloud.replaceAll(' ', '\\040')
    disk.mounts = `${id} 1 0:${id} / ${folder} rw - nfs4 nas:/ rw\n`
  }
  mount(2)
  const folder = { backendType: 'folder', folderPath: cloud } as const
  await app.invoke('sync:founder', { ...folder, cloudKey: false })
  await app.invoke('sync:run')

  disk.path = join(cloud, 'blobs')
  disk.isHanging = true
  disk.most = 0
  const itemId = app.invoke('items:list')[0]?.id ?? ''
  const save = (text: string) =>
    app.invoke('attachments:save', { itemId, mime: 'image/png', bytes: Buffer.from(text) })
  const pictures = await Promise.all(['1', '2', '3', '4'].map(save))
  app.invoke('items:update', {
    id: itemId,
    body: pictures.map(({ url }) => `<img src="${url}">`).join(''),
  })
  await app.invoke('sync:run')
  await expect.poll(() => disk.most).toBeGreaterThan(0)
  app.invoke('items:update', { id: itemId, title: 'Смета на июнь' })
  // The four pictures are left.
  expect(await app.invoke('sync:run')).toMatchObject({ lastError: null, outboxCount: 4 })
  await sleep(1100)
  expect(disk.most).toBe(1)

  disk.isHanging = false
  mount(3)
  await expect.poll(() => readdirSync(disk.path)).toHaveLength(4)
  for (const { resolve } of disk.waiting.splice(0)) resolve()
  await app.close()
  rmSync(cloud, { recursive: true })
})

it('a folder that hangs is asked by one storage at a time, and not for those that were closed', async () => {
  const [folder, other] = ['a', 'b'].map(name => mkdtempSync(join(tmpdir(), `zelkora ${name}-`)))
  disk.path = join(folder ?? '', 'logs')
  disk.isHanging = true
  disk.most = 0
  const write = (name: string) => {
    // As somebody else may spell it.
    const storage = openFolder(name === '2' ? `${folder}/` : `${folder}`)
    const written = storage.write(`logs/${name}`, Buffer.from(name)).catch(String)
    return { storage, written }
  }
  const writes = ['1', '2', '3', '4'].map(write)
  for (const { storage } of writes.slice(0, 3)) storage.close?.()
  expect(await openFolder(`${other}`).list('')).toEqual([])
  await expect.poll(() => disk.most).toBeGreaterThan(0)
  await sleep(100)
  expect(disk.most).toBe(1)
  disk.isHanging = false
  for (const { resolve } of disk.waiting.splice(0)) resolve()
  await Promise.all(writes.map(({ written }) => written))
  expect(readdirSync(disk.path)).toEqual(['1', '4'])
  for (const path of [folder, other]) rmSync(`${path}`, { recursive: true })
})
