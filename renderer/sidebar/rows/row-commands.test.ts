// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { startCreateItemFolder, useSidebarStore } from '../sidebar-store'
import { treeHandlers } from '../tree-handlers'
import { createItemFolder } from './row-commands'

it('a folder that is stored late leaves the field of the next one open', async () => {
  const place = { projectId: 'garden', parentId: null }
  const folder = { id: 'f1', project_id: 'garden', name: 'Грядки', sort_order: 0 }
  let store = () => {}
  treeHandlers.createItemFolder = () =>
    new Promise(resolve => {
      store = () => resolve(folder)
    })
  startCreateItemFolder(place.projectId)
  const first = createItemFolder(place, 'Грядки')
  startCreateItemFolder(place.projectId, 'trees')
  store()
  await first
  expect(useSidebarStore.getState().creatingItemFolder).toEqual({ ...place, parentId: 'trees' })
})
