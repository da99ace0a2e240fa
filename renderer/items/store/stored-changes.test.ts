// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { ChangedItem } from '../../../shared/channels/items'
import type { Item } from '../../../shared/records'
import { connectPage } from '../../shell/testing'
import { itemOperations } from '../use-items'
import { cancelDeferredItemsRefresh } from './items-refresh'
import { useRecentStore } from './recent-store'
import { followStoredChanges } from './stored-changes'
import '../../projects/area'
import '../area'

let backend: TestBackend
let page: ReturnType<typeof connectPage>
let stop: () => void
let item: Item

beforeEach(async () => {
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  item = backend.invoke('items:create', {
    type: 'note',
    title: 'Отчёт',
    project_id: backend.projectId,
  })
  await itemOperations.fetchItems()
  const { useProjectsStore } = await import('../../projects')
  useProjectsStore.getState().setProjects(backend.invoke('projects:list'))
  stop = followStoredChanges()
  // Forgets the requests of the setup, so that the tests see only their own.
  page.sent.length = 0
})
afterEach(async () => {
  stop()
  cancelDeferredItemsRefresh()
  await backend.close()
})

/**
 * Calls the page's listener directly, as if the backend had announced a change. Without items the
 * payload is an empty object, and `followStoredChanges` then has nothing to compare and refreshes.
 */
function tell(items?: ChangedItem[]) {
  page.listeners.get('items:changed')?.({ ...(items && { items }) } as never)
}

it('reads nothing again after a save of its own, and everything after any other change', async () => {
  const saved = await itemOperations.updateItem(item.id, { body: '<p>текст</p>' })
  page.sent.length = 0
  const { id, updated_at } = saved
  tell([{ id, updated_at, fields: ['body'] }])
  // Checked at once, a request that starts a little later would go unnoticed.
  await new Promise(resolve => setTimeout(resolve, 120))
  expect(page.sent).toEqual([])
  expect(useRecentStore.getState().recent).toMatchObject([{ id, updated_at }])

  // Three ways to miss `knownChanges`: a time that differs from the row's, a field that other
  // lists show too though the time fits, and no items named at all.
  for (const change of [
    [{ id, updated_at: '2100-01-01T00:00:00.000Z', fields: ['body'] }],
    [{ id, updated_at, fields: ['status'] }],
    undefined,
  ] as (ChangedItem[] | undefined)[]) {
    page.sent.length = 0
    tell(change)
    await expect.poll(() => page.sent.map(({ channel }) => channel)).toContain('items:list')
    // Lets late requests of this round come in before the next one empties the record, or they
    // could pass for its own.
    await new Promise(resolve => setTimeout(resolve, 60))
  }
})
