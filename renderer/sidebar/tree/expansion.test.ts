/*
 * Checks how the unfolded state is folded, brought back and toggled, as plain data without a drawn
 * tree. The snapshot lives in the tested module and outlasts a single test, so it is cleared
 * before each.
 */
import { beforeEach, expect, it } from 'vitest'
import type { SidebarUiState } from '../../shell'
import {
  applySidebarUiWrite,
  clearCollapseSnapshot,
  collapseAllSidebar,
  peekCollapseSnapshot,
  restoreCollapseSnapshot,
  takeCollapseSnapshot,
  toggleItemFolderBranch,
} from './expansion'

const open: SidebarUiState = {
  collapsedFolders: [],
  expandedProjects: ['a', 'gone'],
  expandedProjectItemFolders: ['a:f'],
  selectedItemFolderByProject: {},
}

function collapseAll(): SidebarUiState {
  // Taken before the write, which empties the lists. Without `system` that write would itself
  // clear the snapshot.
  takeCollapseSnapshot(open)
  return applySidebarUiWrite(open, collapseAllSidebar([{ id: 'space' }]), { system: true })
}

beforeEach(clearCollapseSnapshot)

it('brings back what was unfolded, without what has been deleted', () => {
  expect(collapseAll()).toMatchObject({ collapsedFolders: ['space'], expandedProjects: [] })
  const live = {
    folderIds: new Set(['space']),
    projectIds: new Set(['a']),
    itemFolderKeys: new Set(['a:f']),
  }
  expect(restoreCollapseSnapshot(peekCollapseSnapshot()!, live)).toEqual({
    collapsedFolders: [],
    expandedProjects: ['a'],
    expandedProjectItemFolders: ['a:f'],
  })
})

it('forgets the old view as soon as the user unfolds something', () => {
  const folded = collapseAll()
  // The selected folder isn't one of the compared lists, so the snapshot stays.
  applySidebarUiWrite(folded, { selectedItemFolderByProject: { a: 'f' } })
  expect(peekCollapseSnapshot()).not.toBeNull()
  applySidebarUiWrite(folded, { expandedProjects: ['a'] })
  expect(peekCollapseSnapshot()).toBeNull()
})

it('a whole branch follows its top, whatever was open inside', () => {
  const folders = [
    { id: 'f', name: '' },
    { id: 'inner', name: '', parent_id: 'f' },
    { id: 'leaf', name: '', parent_id: 'inner' },
  ]
  const toggle = (keys: string[]) => toggleItemFolderBranch(keys, 'p', 'f', folders, true)
  // 'p:f' is missing, so the branch unfolds: 'p:f' and 'p:inner' are appended, while 'p:leaf'
  // keeps its place. 'q:f' belongs to another project and stays.
  expect(toggle(['p:leaf', 'q:f'])).toEqual(['p:leaf', 'q:f', 'p:f', 'p:inner'])
  expect(toggle(['p:f', 'p:leaf', 'q:f'])).toEqual(['q:f'])
})
