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

it('takes only what it can read', () => {
  expect(loadSidebarUiState()).toEqual(empty)
  // Cut-off JSON makes the parse throw, which loads as the empty state.
  places.setItem('qz.sidebar.v2', '{"expandedProjects":')
  expect(loadSidebarUiState()).toEqual(empty)
  saveSidebarUiState({ ...empty, expandedProjects: ['p'] })
  expect(loadSidebarUiState().expandedProjects).toEqual(['p'])
  // Valid JSON of the wrong types: the string "f" is no array and becomes an empty list, while 7
  // keeps its key `p` and becomes null.
  places.setItem('qz.sidebar.v2', '{"collapsedFolders":"f","selectedItemFolderByProject":{"p":7}}')
  expect(loadSidebarUiState()).toEqual({ ...empty, selectedItemFolderByProject: { p: null } })
})
