// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { Project, ProjectFolder } from '../../../shared/records'
import { useAppStore, useScopeStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { invoke } from '../../ui'
import { applySpaceSelection } from './space-selection'

/**
 * Project p lies in the folder home, so the project scope below belongs to the space 'home'.
 */
const context = {
  invoke,
  projects: [{ id: 'p', folder_id: 'home' }] as Project[],
  folders: [{ id: 'home', name: 'Дом', sort_order: 0 }] as ProjectFolder[],
}
const projectScope = { kind: 'project', projectId: 'p' } as const
let page: ReturnType<typeof connectPage>

beforeEach(() => {
  page = connectPage(() => undefined)
  // An id that the tests never switch to, so that a switch can be told from none.
  useAppStore.setState({ activeSpaceId: 'before' })
  useAppStore.getState().setActiveScope(projectScope)
})

// Switching to home keeps the scope, as p lies there; the default space doesn't hold p, so the
// scope falls back to all.
it.each([
  ['home', projectScope],
  [DEFAULT_SPACE_ID, { kind: 'all' }],
])('a switch to %s leaves a scope that lies elsewhere', async (spaceId, scope) => {
  expect(await applySpaceSelection(spaceId, context)).toBe(true)
  expect(useAppStore.getState().activeSpaceId).toBe(spaceId)
  expect(useScopeStore.getState().scope).toEqual(scope)
})

it('stays in the space when the choice cannot be stored', async () => {
  // The save is awaited before either store is touched, so its rejection leaves both as they were.
  page.failing.add('settings:save')
  expect(await applySpaceSelection(DEFAULT_SPACE_ID, context)).toBe(false)
  expect(useAppStore.getState().activeSpaceId).toBe('before')
  expect(useScopeStore.getState().scope).toEqual(projectScope)
})
