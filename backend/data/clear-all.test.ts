/*
 * Tests the clearing of all data on a backend that keeps its database on disk. One test writes
 * pages, a template, settings and access, clears, and then looks both through the channels and at
 * the files themselves. The other checks that nothing is cleared while sync is on.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Sync } from '../sync/service/sync'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend

beforeEach(() => {
  app = startTestBackend({ onDisk: true })
})

afterEach(async () => {
  vi.restoreAllMocks()
  await app.close()
})

/**
 * The item must exist before its attachment, and the attachment before the body that names it,
 * hence create, save, update.
 */
async function picture(text: string) {
  const { id } = app.invoke('items:create', {
    type: 'note',
    title: text,
    project_id: app.projectId,
  })
  const saved = await app.invoke('attachments:save', {
    itemId: id,
    mime: 'image/png',
    bytes: Buffer.from(text),
  })
  const body = `<p>${text}</p><img src="${saved.url}" data-attachment-id="${saved.id}">`
  app.invoke('items:update', { id, title: text, body })
  return { body, file: join(app.home.attachments, saved.id) }
}

it('leaves nothing of what was written, and all that was set up', async () => {
  const secret = await picture('Тайна')
  const shown = await picture('Образец')
  // The template shows the second picture too. That is why its file outlives the page, while the
  // first one goes.
  app.invoke('templates:save', { name: 'Встреча', body: shown.body })
  app.invoke('settings:save', { kanbanHideCompletedChecklist: true })
  app.invoke('ingress:issue-token')
  const { credentialEpoch = '' } = app.invoke('ingress:status')
  app.invoke('ingress:grants-set', { projectIds: [app.projectId], credentialEpoch })
  const settings = app.invoke('settings:get')
  // The name follows the pattern of older database copies, which clearing looks for beside the
  // database.
  const copy = `${app.home.database}.version-1`
  writeFileSync(copy, 'Тайна')

  expect(await app.invoke('data:clear-all')).toEqual({ residualPath: null })
  expect(app.invoke('items:list')).toEqual([])
  expect(app.invoke('projects:list').map(({ name }) => name)).toEqual(['Новый проект'])
  expect(app.invoke('templates:list')).toMatchObject([{ name: 'Встреча', body: shown.body }])
  expect(app.invoke('settings:get')).toEqual(settings)
  // The epoch survives, but the grants are emptied.
  const access = { credentialEpoch, grantedProjectIds: [] }
  expect(app.invoke('ingress:status')).toMatchObject(access)
  expect([secret.file, shown.file, copy].map(existsSync)).toEqual([false, true, false])
  // The raw bytes are searched, not the rows, so text left in freed pages of the file would count
  // too.
  expect(readFileSync(app.home.database).includes('Тайна')).toBe(false)
})

it('refuses while the devices would bring everything back', async () => {
  await picture('Страница')
  vi.spyOn(Sync.prototype, 'isOn', 'get').mockReturnValue(true)
  await expect(app.invoke('data:clear-all')).rejects.toThrow('Синхронизация включена')
  expect(app.invoke('items:list')).toHaveLength(1)
})
