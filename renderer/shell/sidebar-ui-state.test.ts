// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { places } from './places'
import { loadSidebarUiState, saveSidebarUiState } from './sidebar-ui-state'

const empty = {
  collapsedFolders: [],
  expandedProjects: [],
  expandedProjectItemFolders: [],
  selectedItemFolderByProject: {},
}

beforeEach(() => places.removeItem('qz.sidebar.v2'))

it('takes over what the earlier version stored, once', () => {
  const old = {
    expandedProjects: ['p'],
    collapsedFolders: 'f',
    selectedItemFolderByProject: { p: 7 },
  }
  places.setItem('qz.sidebar.v1', JSON.stringify(old))
  const state = { ...empty, expandedProjects: ['p'], selectedItemFolderByProject: { p: null } }
  expect(loadSidebarUiState()).toEqual(state)
  expect(places.getItem('qz.sidebar.v1')).toBe('')
  expect(loadSidebarUiState()).toEqual(state)
})

it('starts empty where nothing readable is stored', () => {
  expect(loadSidebarUiState()).toEqual(empty)
  places.setItem('qz.sidebar.v2', '{"expandedProjects":')
  expect(loadSidebarUiState()).toEqual(empty)
  saveSidebarUiState({ ...empty, expandedProjects: ['p'] })
  expect(loadSidebarUiState().expandedProjects).toEqual(['p'])
})
