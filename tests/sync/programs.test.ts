import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import type { StorageChoice } from '../../shared/channels/sync'
import { startS3Server, startWebdavServer } from './storage-servers'

// Whole programs that share a storage, used as their pages use them.

const ends: (() => unknown)[] = []
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-fleet-'))
  ends.push(() => rmSync(folder, { recursive: true, force: true }))
})

afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end()
})

const overFolder = (): StorageChoice => ({ backendType: 'folder', folderPath: folder })

const storages: [string, () => Promise<StorageChoice>][] = [
  ['a folder', async () => overFolder()],
  [
    'WebDAV',
    async () => {
      const server = await startWebdavServer()
      ends.push(() => server.close())
      const descriptor = server.descriptor(`http://127.0.0.1:${server.port}/`, 'zelkora')
      return { backendType: 'webdav', folderPath: '', descriptor }
    },
  ],
  [
    'S3',
    async () => {
      const server = await startS3Server(folder)
      ends.push(() => server.close())
      const descriptor = server.descriptor(`http://127.0.0.1:${server.port}`, 'zelkora')
      return { backendType: 's3', folderPath: '', descriptor }
    },
  ],
]

function start(): TestBackend {
  const program = startTestBackend({ onDisk: true })
  ends.push(() => program.backend.close())
  return program
}

async function found(program: TestBackend, storage: StorageChoice, cloudKey = false) {
  const status = await program.invoke('sync:founder', { ...storage, cloudKey })
  expect(status).toMatchObject({ enabled: true, configured: true, lastError: null })
  await exchange(program)
}

// Devices that share a folder.
async function startFleet(count: number): Promise<TestBackend[]> {
  const [home, ...others] = Array.from({ length: count }, start) as [TestBackend, ...TestBackend[]]
  await found(home, overFolder(), true)
  for (const other of others) {
    expect(await other.invoke('sync:join-open', overFolder())).toMatchObject({ enabled: true })
  }
  await exchange(...others, home)
  return [home, ...others]
}

async function exchange(...some: TestBackend[]): Promise<void> {
  for (let round = 0; round < 2; round++) {
    for (const program of some) {
      program.clock.pass(1000)
      expect((await program.invoke('sync:run')).lastError).toBeNull()
    }
  }
}

function newPage({ invoke, projectId }: TestBackend, body: string): string {
  const page = { type: 'note', title: 'Страница', project_id: projectId, body } as const
  return invoke('items:create', { ...page, prepend_note_date: false }).id
}

const textOf = ({ invoke }: TestBackend, id: string) => invoke('items:get', { id })?.body ?? null

describe.each(storages)('over %s', (_name, open) => {
  it('J1, J3, J4: a device is let in by a code, by words, and by the key there', async () => {
    const storage = await open()
    const [home, byCode, byWords, byKey] = [start(), start(), start(), start()] as const
    const page = newPage(home, '<p>дома</p>')
    await found(home, storage)

    await byCode.invoke('sync:configure', { ...storage, enabled: false })
    await byCode.invoke('sync:enroll-start')
    const code = await vi.waitFor(async () => {
      const code = await byCode.invoke('sync:enroll-sas')
      expect(code).toMatch(/^\d{6}$/)
      return code
    }, 15_000)
    const [request] = await vi.waitFor(() => {
      const requests = home.invoke('sync:enroll-list')
      expect(requests).toHaveLength(1)
      return requests
    }, 15_000)
    expect(request?.sas).toBe(code)
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: false })
    expect(await home.invoke('sync:enroll-approve', { id: request?.id ?? '' })).toMatchObject({
      lastError: null,
    })
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: true })
    expect(await byCode.invoke('sync:enroll-apply')).toEqual({ applied: true })
    await byCode.invoke('sync:configure', { ...storage, enabled: true })

    const { phrase } = await home.invoke('sync:create-backup-phrase')
    expect(
      await byWords.invoke('sync:join-phrase', { ...storage, phrase: 'не те слова' }),
    ).toMatchObject({ enabled: false, lastError: null })
    const typed = phrase.toUpperCase().replaceAll(' ', '\n ')
    expect(await byWords.invoke('sync:join-phrase', { ...storage, phrase: typed })).toMatchObject({
      enabled: true,
      lastError: null,
    })

    expect(await home.invoke('sync:set-cloud-key', { enabled: true })).toEqual({
      ...{ supported: true, cloudKey: true, wrapPhrase: true },
    })
    expect(await byKey.invoke('sync:join-open', storage)).toMatchObject({ enabled: true })

    const all = [home, byCode, byWords, byKey]
    const pages = [page, ...all.map((program, number) => newPage(program, `<p>${number}</p>`))]
    await exchange(...all)
    for (const program of all) {
      expect(pages.map(id => textOf(program, id))).toEqual([
        ...['<p>дома</p>', '<p>0</p>', '<p>1</p>', '<p>2</p>', '<p>3</p>'],
      ])
      expect(program.invoke('sync:roster-devices')).toHaveLength(4)
    }
  }, 60_000)
})
