/*
 * Runs a whole backend on disk and locks its store, to see that neither open connections nor the
 * password of a storage outlast the lock. Each test first shows that the thing is there, since its
 * absence afterwards would prove nothing otherwise.
 */
import { createServer } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { inspect } from 'node:util'
import { expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../testing'
import { Sync } from './sync'

/**
 * No window is there to save its pages, so this answers each `app:flush-saves` with the id it came
 * with.
 */
function start(): TestBackend {
  const app = startTestBackend({ onDisk: true })
  app.backend.onEvent((name, payload) => {
    if (name !== 'app:flush-saves') return
    app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  return app
}

// A connection holds the headers that went over it last, the password among them.
it('leaves no connection to a storage when the store is locked', async () => {
  const connections = new Set<Socket>()
  const server = createServer((_asked, response) => response.writeHead(404).end())
  // The server keeps idle connections for a minute, so one that is gone sooner was not dropped for
  // idling.
  server.keepAliveTimeout = 60_000
  server.on('connection', socket => {
    connections.add(socket)
    socket.on('close', () => connections.delete(socket))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const app = start()
  await app.invoke('storage:protect', { password: 'long enough', trustDevice: false })
  const descriptor = { type: 'webdav', url, password: 'geheim' } as const
  await app.invoke('sync:test-connection', { descriptor })
  await expect.poll(() => connections.size).toBe(0)
  await app.invoke('sync:configure', {
    ...{ enabled: false, backendType: 'webdav', folderPath: '', descriptor },
  })
  await app.invoke('storage:confirm-owner', { password: 'long enough' })
  // The server answers 404 to everything, so joining may fail; only the connection that it leaves
  // open matters here.
  await Promise.allSettled([app.invoke('sync:enroll-start')])
  expect(connections.size).toBeGreaterThan(0)
  await app.invoke('storage:lock')
  await expect.poll(() => connections.size).toBe(0)
  await app.close()
  server.close()
})

it('forgets the password of a storage when the store is locked', async () => {
  const app = start()
  // The spy still calls the real `reach`, and its recorded context is the `Sync` object, which
  // can't be had otherwise from outside.
  const reach = vi.spyOn(Sync.prototype, 'reach')
  await app.invoke('storage:protect', { password: 'long enough', trustDevice: false })
  const descriptor = { type: 'webdav', url: 'http://127.0.0.1:9/', password: 'geheim' } as const
  const choice = { backendType: 'webdav', folderPath: '', descriptor } as const
  await app.invoke('sync:configure', { enabled: false, ...choice })
  await app.invoke('storage:confirm-owner', { password: 'long enough' })
  // Nobody answers there.
  const joining = expect(app.invoke('sync:enroll-start')).rejects.toThrow()
  // Looks at the object afresh on each call. The keys of `reached` are choices as JSON, password
  // included, so that map has to be emptied too.
  const memory = () => inspect(reach.mock.contexts[0], { depth: 4 })
  expect(memory()).toContain('geheim')
  await app.invoke('storage:lock')
  await joining
  expect(memory()).not.toContain('geheim')
  reach.mockRestore()
  await app.close()
})
