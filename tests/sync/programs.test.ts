import { mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { StorageChoice } from '../../shared/channels/sync'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { type StorageServer, startS3Server, startWebdavServer } from './storage-servers'

// Whole programs that share a storage, used as their pages use them.

const programs: TestBackend[] = []
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-fleet-'))
})

afterEach(async () => {
  for (const program of programs.splice(0)) await program.backend.close()
  rmSync(folder, { recursive: true, force: true })
})

function start(): TestBackend {
  const program = startTestBackend({ onDisk: true })
  programs.push(program)
  return program
}

async function found(program: TestBackend, storage: StorageChoice, cloudKey = true) {
  const status = await program.invoke('sync:founder', { ...storage, cloudKey })
  expect(status).toMatchObject({ enabled: true, configured: true, lastError: null })
  await exchange(program)
}

async function exchange(...some: TestBackend[]): Promise<void> {
  for (let round = 0; round < 2; round++) {
    for (const program of some) expect((await program.invoke('sync:run')).lastError).toBeNull()
  }
}

function newPage({ invoke, projectId }: TestBackend, text: string): string {
  const page = { type: 'note', title: text, project_id: projectId, body: `<p>${text}</p>` } as const
  return invoke('items:create', page).id
}

const textOf = ({ invoke }: TestBackend, id: string) => invoke('items:get', { id })?.body ?? null

describe('over a folder', () => {
  const choice = (): StorageChoice => ({ backendType: 'folder', folderPath: folder })

  it('J3: the key in the storage lets another device in, and pages go both ways', async () => {
    const [home, other] = [start(), start()]
    const page = newPage(home, 'дома')
    await found(home, choice())
    const own = newPage(other, 'в дороге')
    expect(await other.invoke('sync:join-open', choice())).toMatchObject({ enabled: true })
    await exchange(other, home)
    expect(textOf(other, page)).toBe('<p>дома</p>')
    expect(textOf(home, own)).toBe('<p>в дороге</p>')
    expect(home.invoke('sync:roster-devices')).toHaveLength(2)
  })
})
void [readdirSync, renameSync, vi, startS3Server, startWebdavServer]
export type { StorageServer }
