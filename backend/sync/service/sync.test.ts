import { inspect } from 'node:util'
import { expect, it, vi } from 'vitest'
import { startTestBackend } from '../../testing'
import { Sync } from './sync'

it('forgets the password of a storage when the store is locked', async () => {
  const app = startTestBackend({ onDisk: true })
  app.backend.onEvent((name, payload) => {
    if (name !== 'app:flush-saves') return
    app.invoke('app:flush-complete', { id: (payload as { id: string }).id, ok: true })
  })
  const reach = vi.spyOn(Sync.prototype, 'reach')
  await app.invoke('storage:protect', { password: 'long enough', trustDevice: false })
  const descriptor = { type: 'webdav', url: 'http://127.0.0.1:9/', password: 'geheim' } as const
  const choice = { backendType: 'webdav', folderPath: '', descriptor } as const
  await app.invoke('sync:configure', { enabled: false, ...choice })
  // Nobody answers there.
  const joining = expect(app.invoke('sync:enroll-start')).rejects.toThrow()
  const memory = () => inspect(reach.mock.contexts[0], { depth: 4 })
  expect(memory()).toContain('geheim')
  await app.invoke('storage:lock')
  await joining
  expect(memory()).not.toContain('geheim')
  reach.mockRestore()
  app.close()
})
