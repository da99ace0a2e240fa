// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { newestUndo } from '../../ui'
import { startCreateItemFolder, toggleProject, useSidebarStore } from '../sidebar-store'
import { treeHandlers } from '../tree-handlers'
import { commitRename, createItemFolder } from './row-commands'

it('a folder that is stored late leaves the field of the next one open', async () => {
  const place = { projectId: 'garden', parentId: null }
  const folder = { id: 'f1', project_id: 'garden', name: 'Грядки', sort_order: 0 }
  // Replaced as soon as the handler runs. Until the test calls it, the first request stays
  // pending, which leaves time to open a second field.
  let store = () => {}
  treeHandlers.createItemFolder = () =>
    new Promise(resolve => {
      store = () => resolve(folder)
    })
  startCreateItemFolder(place.projectId)
  const first = createItemFolder(place, 'Грядки')
  // Puts another object into `creatingItemFolder`. When the first request ends, the comparison by
  // identity in `createItemFolder` fails, and the field stays.
  startCreateItemFolder(place.projectId, 'trees')
  store()
  await first
  expect(useSidebarStore.getState().creatingItemFolder).toEqual({ ...place, parentId: 'trees' })
})

it('the key never takes back an older name than the one that is being stored', async () => {
  const page = { kind: 'note', id: 'p1' } as const
  const names: string[] = []
  treeHandlers.renameItem = async (_id, name) => void names.push(name)
  await commitRename(page, 'Сад', 'Дом')
  // Not awaited: `commitRename` runs up to its first await at once, so the older undo is already
  // passed over when the next line looks.
  const second = commitRename(page, 'Лес', 'Сад')
  expect(newestUndo()).toBeNull()
  await second
  newestUndo()?.()
  expect(names).toEqual(['Сад', 'Лес', 'Сад'])
})

it('a project folds also after the clock was put back', () => {
  vi.useFakeTimers()
  const openProjects = () => useSidebarStore.getState().ui.expandedProjects
  toggleProject('forest')
  expect(openProjects()).toContain('forest')
  // One hour back and then 500 ms on leaves the clock 3,599,500 ms before the first toggle, so
  // time elapsed by date would be negative.
  vi.setSystemTime(Date.now() - 3_600_000)
  vi.advanceTimersByTime(500)
  toggleProject('forest')
  expect(openProjects()).not.toContain('forest')
  vi.useRealTimers()
})
