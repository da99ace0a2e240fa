/*
 * Sends paths in through the backend and takes them out over the channel, one per call and in the
 * order they were added.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startTestBackend } from '../testing'

it('gives files to open one by one, with the reason for those it refuses', async () => {
  const app = startTestBackend()
  const file = (name: string, text = '') => {
    writeFileSync(join(app.home.root, name), text)
    return join(app.home.root, name)
  }
  const missing = join(app.home.root, 'нет.txt')
  // The folder itself goes in last, to be refused as a directory.
  app.backend.openFiles([file('заметка.md', 'abc'), file('a.exe'), missing, app.home.root])
  const next = () => app.invoke('osOpen:take-next')
  // The size counts bytes on the disk: "abc" gives 3.
  expect(next()).toEqual({ name: 'заметка.md', size: 3, token: expect.any(String) })
  // Refused files come out as entries too, so null on the fourth call can only mean an empty
  // queue.
  expect([next(), next(), next(), next()]).toMatchObject([
    { reason: 'unsupported' },
    { reason: 'missing' },
    { reason: 'directory' },
    null,
  ])
  await app.close()
})
