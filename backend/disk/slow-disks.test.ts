import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { toAttachedFile } from '../files/records'
import { openFolder } from '../sync/storages/open-storage'
import { startTestBackend } from '../testing'

// How many of Node's four threads wait for the server at `/away`, and what all of the program did.
const held = vi.hoisted(() => ({ threads: 0, program: [] as string[] }))

vi.mock('node:fs', async original => {
  const disk = await original<typeof import('node:fs')>()
  const hanging = ([name, work]: [string, unknown]) => {
    if (typeof work !== 'function' || !name.endsWith('Sync')) return [name, work]
    const ask = (...asked: unknown[]) => {
      if (String(asked[0]).startsWith('/away')) held.program.push(name)
      return work(...asked)
    }
    return [name, ask]
  }
  return { ...disk, ...Object.fromEntries(Object.entries(disk).map(hanging)) }
})

vi.mock('node:fs/promises', async original => {
  const disk = await original<typeof import('node:fs/promises')>()
  const hanging = (work: (...asked: never[]) => unknown) =>
    function ask(...asked: never[]) {
      if (!String(asked[0]).startsWith('/away')) return work(...asked)
      held.threads += 1
      return new Promise(() => {})
    }
  return { ...disk, readdir: hanging(disk.readdir), stat: hanging(disk.stat) }
})

it('a server that hangs leaves a thread to the rest of the program, and other files are found', async () => {
  const link = { kind: 'link', id: 'a', item_id: 'n', name: 'a', mime: '', size: 0 } as const
  const bound = { ...link, hash: null, changed_at: null, bound_size: null }
  const linked = (path: string) => toAttachedFile({ ...bound, path })
  const away = ['a', 'b', 'c', 'd', 'e'].map(name => linked(`/away/${name}`))
  expect(await linked(import.meta.filename)).toMatchObject({ link_status: 'ok' })
  for (const file of await Promise.all(away)) expect(file.link_status).toBe('missing')

  for (let times = 0; times < 5; times++) void openFolder('/away/cloud').list('heads')
  await sleep(50)
  expect(held.threads).toBe(3)
})

it('backups that lie on such a server hold up neither the start nor the work', async () => {
  const app = startTestBackend({ settings: { backup: { dir: '/away/backups', mount: '/away' } } })
  for (const ask of ['backup:status', 'backup:run-now'] as const) {
    Promise.resolve(app.invoke(ask)).catch(() => {})
  }
  await sleep(500)
  expect(held.program).toEqual([])
  await app.close()
})
