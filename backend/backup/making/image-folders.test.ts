import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { openHome } from '../../home'
import { startTestBackend } from '../../testing'

// What the whole program asked of the server at `/away`, and waited for.
const asked = vi.hoisted(() => [] as string[])

vi.mock('node:fs', async original => {
  const disk = await original<typeof import('node:fs')>()
  const hanging = ([name, work]: [string, unknown]) => {
    if (typeof work !== 'function' || !name.endsWith('Sync')) return [name, work]
    const ask = (...values: unknown[]) => {
      if (String(values[0]).startsWith('/away')) asked.push(name)
      return work(...values)
    }
    return [name, ask]
  }
  return { ...disk, ...Object.fromEntries(Object.entries(disk).map(hanging)) }
})

vi.mock('node:fs/promises', async original => {
  const disk = await original<typeof import('node:fs/promises')>()
  const stat = (path: string) =>
    path.startsWith('/away') ? new Promise(() => {}) : disk.stat(path)
  return { ...disk, stat }
})

it('backups on a server that hangs hold up neither the start nor the work', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelkora-test-'))
  const { backupState, exports } = openHome(folder)
  writeFileSync(backupState, '{ "mark": "killed", "lastBackupAt": null, "lastFailure": null }')
  mkdirSync(exports)
  writeFileSync(join(exports, 'zelkora-2026-03-05-100000.zip.killed.part'), '')

  const settings = { backup: { dir: '/away/backups', mount: '/away' } }
  const app = startTestBackend({ folder, settings })
  for (const ask of ['backup:status', 'backup:run-now'] as const) {
    Promise.resolve(app.invoke(ask)).catch(() => {})
  }
  await sleep(500)
  expect(asked).toEqual([])
  expect(readdirSync(exports)).toEqual([])
  await app.close()
})
