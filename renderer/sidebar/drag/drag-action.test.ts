/*
 * Checks as tables what a drop in the sidebar comes to. Each case names the dragged row, the zone
 * under the pointer, the gap, the part of the row hit, and the expected action. The tree is built
 * from small fixtures by the same function that the sidebar uses, and the drop is resolved against
 * it without stores or a backend. The last group passes the resolved action on and checks what is
 * drawn for it.
 */
import { describe, expect, it } from 'vitest'
import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import type { DragSource, RowBand } from '../../dnd'
import { buildSidebarTree } from '../tree/sidebar-tree'
import { resolveSidebarDropOutcome } from './drag-action'
import { resolveSidebarDropFeedback } from './drop-feedback'
import type { SidebarDropInput } from './drop-rules'

// Project "a" holds the folders f1 (with f1a inside), f2, f3 and the pages p1, p2, p3; p4 and
// p5 lie in f1. Project "b" holds the folder g and nothing else.
const projects = ['a', 'b', 'c'].map((id, sort_order) => project({ id, sort_order }))
/**
 * f1a has no number of its own and falls back to 0, which is enough as it is alone in f1.
 */
const itemFolders = [
  folder({ id: 'f1', sort_order: 0 }),
  folder({ id: 'f2', sort_order: 1 }),
  folder({ id: 'f3', sort_order: 2 }),
  folder({ id: 'f1a', parent_id: 'f1' }),
  folder({ id: 'g', project_id: 'b' }),
]
/**
 * The ranks run from a0 to a4 and keep the pages in the order of their names. Indexes 3 and 4 put
 * p4 and p5 into f1.
 */
const pages = ['p1', 'p2', 'p3', 'p4', 'p5'].map((id, index) =>
  page({ id, sidebar_rank: `a${index}`, sidebar_folder_id: index > 2 ? 'f1' : null }),
)

/**
 * A source names the list in which the row lies and its index there. The last part __none__ or
 * __root__ stands for the project's own level.
 */
const page1 = { kind: 'note', id: 'p1', zoneId: 'entries:a:__none__', index: 0 } as const
const page4 = { kind: 'note', id: 'p4', zoneId: 'entries:a:f1', index: 0 } as const
const folder1 = {
  kind: 'item-folder',
  id: 'f1',
  zoneId: 'item-folders:a:__root__',
  index: 0,
} as const
const folder1a = { kind: 'item-folder', id: 'f1a', zoneId: 'item-folders:a:f1', index: 0 } as const
const projectA = { kind: 'project', id: 'a', zoneId: 'folder:__none__', index: 0 } as const

/**
 * A reorder carries the complete list of siblings in its new order, not just the moved row.
 */
const reorderFolders = (...folder_ids: string[]) => ({
  kind: 'reorder-item',
  projectId: 'a',
  folder_ids,
})
/**
 * The source project is named only when the folder leaves it, so a move within "a" must come
 * without that field.
 */
const moveFolder = (folderId: string, parentId: string | null, index: number, to = 'a') => ({
  kind: 'move-item',
  projectId: to,
  ...(to !== 'a' && { sourceProjectId: 'a' }),
  folderId,
  parentId,
  index,
})
const reorderPages = (folder_id: string | null, ...item_ids: string[]) => ({
  kind: 'reorder-item',
  payload: { project_id: 'a', folder_id, item_ids },
})
const reorderProjects = (...project_ids: string[]) => ({
  kind: 'reorder-projects',
  updates: [{ folder_id: null, project_ids }],
})
/**
 * Compares just the named fields, since the action for a page carries others too, such as
 * crossProject.
 */
const movePage = (itemId: string, projectId: string, folderId: string | null, destIndex: number) =>
  expect.objectContaining({ kind: 'move-item', itemId, projectId, folderId, destIndex })

/**
 * The band is the part of a row that was hit: before, inside or after. It is null over a list,
 * where the index of the gap counts instead.
 */
type Case = [DragSource, place: string, insertIndex: number, RowBand | null, action: unknown]
const refused = { kind: 'noop' }

describe('a page', () => {
  // Gaps 0 and 1 lie on either side of p1, so a drop there changes nothing and is refused. Gap 2
  // still counts p1 itself and therefore gives p2, p1, p3. On the row of a folder or project a
  // page can only go inside, at index 0. An id that the tree doesn't hold, or a source outside of
  // the sidebar's lists, is refused as well.
  it.each<Case>([
    [page1, 'entries:a:__none__', 0, null, refused],
    [page1, 'entries:a:__none__', 1, null, refused],
    [page1, 'entries:a:__none__', 2, null, reorderPages(null, 'p2', 'p1', 'p3')],
    [page1, 'entries:a:__none__', 3, null, reorderPages(null, 'p2', 'p3', 'p1')],
    [page1, 'entries:a:f1', 1, null, movePage('p1', 'a', 'f1', 1)],
    [page1, 'entries:b:__none__', 0, null, movePage('p1', 'b', null, 0)],
    [page1, 'item-folder-target:a:f2', 0, 'inside', movePage('p1', 'a', 'f2', 0)],
    [page1, 'item-folder-target:a:f2', 0, 'before', refused],
    [page1, 'project-row:b', 0, 'inside', movePage('p1', 'b', null, 0)],
    [page1, 'project-row:b', 0, 'after', refused],
    [page1, 'item-folders:a:__root__', 0, null, refused],
    [page1, 'folder:__none__', 0, null, refused],
    [page1, 'todo', 0, null, refused],
    [page4, 'project-row:a', 0, 'inside', movePage('p4', 'a', null, 0)],
    [{ ...page1, id: 'gone' }, 'entries:b:__none__', 0, null, refused],
    [{ ...page1, zoneId: 'todo' }, 'entries:b:__none__', 0, null, refused],
  ])('%o on %s at %i, %s', judge)
})

describe('a folder of pages', () => {
  // A folder is refused on itself and on anything in its branch, f1a's edges included, as it would
  // end up inside itself. On the edges of another project's row it goes to that project's top
  // level: before gives index 0, and after gives 1, behind g, the only folder there.
  it.each<Case>([
    [folder1, 'item-folder-target:a:f2', 0, 'before', refused],
    [folder1, 'item-folder-target:a:f2', 0, 'after', reorderFolders('f2', 'f1', 'f3')],
    [folder1, 'item-folder-target:a:f2', 0, 'inside', moveFolder('f1', 'f2', 0)],
    [folder1, 'item-folder-target:a:f1', 0, 'inside', refused],
    [folder1, 'item-folder-target:a:f1a', 0, 'inside', refused],
    [folder1, 'item-folder-target:a:f1a', 0, 'after', refused],
    [folder1, 'item-folder-target:b:g', 0, 'inside', moveFolder('f1', 'g', 0, 'b')],
    [folder1, 'item-folder-target:b:g', 0, 'after', moveFolder('f1', null, 1, 'b')],
    [folder1, 'item-folders:a:__root__', 3, null, reorderFolders('f2', 'f3', 'f1')],
    [folder1, 'item-folders:a:f1', 0, null, refused],
    [folder1, 'project-row:b', 0, 'before', moveFolder('f1', null, 0, 'b')],
    [folder1, 'project-row:b', 0, 'after', moveFolder('f1', null, 1, 'b')],
    // Up out of its parent, behind it.
    [folder1a, 'item-folder-target:a:f1', 0, 'inside', moveFolder('f1a', null, 1)],
    // Behind the other folders, wherever it is among the pages.
    [folder1a, 'entries:a:__none__', 1, null, moveFolder('f1a', null, 3)],
    [folder1a, 'folder:__none__', 1, null, refused],
    [{ ...folder1, id: 'gone' }, 'item-folder-target:b:g', 0, 'inside', refused],
  ])('%o on %s at %i, %s', judge)
})

describe('a project', () => {
  // With a, b, c and a dragged, gap 1 is right behind it and changes nothing, while gap 2 gives b,
  // a, c. The upper edge of c is that same gap 2, and the lower edge is gap 3. A project can't go
  // into another one, so the middle of a row refuses it.
  it.each<Case>([
    [projectA, 'folder:__none__', 1, null, refused],
    [projectA, 'folder:__none__', 2, null, reorderProjects('b', 'a', 'c')],
    // The edges of a row are the gaps beside it.
    [projectA, 'project-row:c', 0, 'before', reorderProjects('b', 'a', 'c')],
    [projectA, 'project-row:c', 0, 'after', reorderProjects('b', 'c', 'a')],
    [projectA, 'project-row:c', 0, 'inside', refused],
    [projectA, 'project-row:a', 0, 'after', refused],
    [projectA, 'entries:b:__none__', 0, null, refused],
    [{ ...projectA, id: 'archived' }, 'folder:__none__', 2, null, refused],
  ])('%o on %s at %i, %s', judge)
})

describe('in a space with folders of older stores', () => {
  // Here the space has a root folder of its own, with x and y in it.
  const folders = [
    workspaceFolder({ id: 'space' }),
    workspaceFolder({ id: 'x', parent_id: 'space', sort_order: 0 }),
    workspaceFolder({ id: 'y', parent_id: 'space', sort_order: 1 }),
  ]
  // c lies in x, so the top list of the space holds only a and b, and a reorder there names just
  // these two.
  const own = [
    project({ id: 'a', folder_id: 'space', sort_order: 0 }),
    project({ id: 'b', folder_id: 'space', sort_order: 1 }),
    project({ id: 'c', folder_id: 'x' }),
  ]
  const folderX = {
    kind: 'workspace-folder',
    id: 'x',
    zoneId: 'workspace-folder-siblings:root',
    index: 0,
  } as const
  const projectC = { kind: 'project', id: 'c', zoneId: 'folder:x', index: 0 } as const

  // The zone of the top list still says __none__, but the action must name the folder "space",
  // where the projects really lie. A row of a folder takes projects in its middle only. Folders of
  // the space and folders of pages don't mix: x is refused on f1.
  it.each<Case>([
    [projectC, 'folder:__none__', 0, null, move('move-project', 'c', 'space')],
    [projectA, 'folder-target:x', 0, 'inside', move('move-project', 'a', 'x')],
    [projectA, 'folder-target:x', 0, 'after', refused],
    [
      projectA,
      'folder:__none__',
      2,
      null,
      { kind: 'reorder-projects', updates: [{ folder_id: 'space', project_ids: ['b', 'a'] }] },
    ],
    [
      folderX,
      'workspace-folder-siblings:root',
      2,
      null,
      { kind: 'reorder-workspace', folder_ids: ['y', 'x'] },
    ],
    [
      folderX,
      'folder-target:y',
      0,
      'inside',
      { kind: 'move-workspace', folderId: 'x', parentId: 'y', index: 0 },
    ],
    [folderX, 'workspace-folders:root', 0, null, refused],
    [folderX, 'item-folder-target:a:f1', 0, 'inside', refused],
  ])('%o on %s at %i, %s', (source, hoveredZoneId, insertIndex, band, action) => {
    const tree = buildSidebarTree(today({ folders }), own, 'space')
    // The root's id goes in with the snapshot; in the other groups it is null, as the default
    // space is used there.
    const snapshot = { ...tree, activeSpaceRootId: 'space' }
    const input = { source, hoveredZoneId, insertIndex, band, snapshot }
    expect(resolveSidebarDropOutcome(input)).toEqual(action)
  })
})

describe('what is shown', () => {
  const line = (zoneId: string, index = 0) => ({ kind: 'line', zoneId, index })
  const fill = (zoneId: string) => ({ kind: 'fill', zoneId })
  // A line marks a gap, a fill the row or list that takes the drop, and none a drop that changes
  // nothing. The empty top level of "b" shows a plate, whereas the empty folder g shows a line. A
  // folder that leaves its parent gets a line among the parent's siblings, though the pointer is
  // on the middle of the parent's row.
  it.each<Case>([
    [page1, 'entries:a:__none__', 2, null, line('entries:a:__none__', 2)],
    [page1, 'entries:a:__none__', 1, null, { kind: 'none' }],
    [page1, 'entries:b:__none__', 0, null, { kind: 'plate', zoneId: 'entries:b:__none__' }],
    [page1, 'entries:b:g', 0, null, line('entries:b:g')],
    [page1, 'project-row:b', 0, 'inside', fill('project-row:b')],
    [page4, 'item-folder-target:a:f2', 0, 'inside', fill('item-folder-target:a:f2')],
    [folder1, 'item-folder-target:a:f2', 0, 'after', line('item-folders:a:__root__')],
    [folder1, 'project-row:b', 0, 'after', fill('project-row:b')],
    [folder1a, 'item-folder-target:a:f1', 0, 'inside', line('item-folders:a:__root__')],
    [folder1a, 'entries:a:__none__', 1, null, fill('entries:a:__none__')],
    [projectA, 'project-row:c', 0, 'after', line('folder:__none__')],
  ])('%o on %s at %i, %s', (source, hoveredZoneId, insertIndex, band, feedback) => {
    const input = drop(source, hoveredZoneId, insertIndex, band)
    // The feedback is worked out from the resolved action, so this has to come first.
    const action = resolveSidebarDropOutcome(input)
    expect(resolveSidebarDropFeedback(input, action)).toEqual(feedback)
  })
})

/**
 * The runner spreads each row of a table into arguments, which the tuple type names again here.
 */
function judge(...[source, place, insertIndex, band, action]: Case) {
  expect(resolveSidebarDropOutcome(drop(source, place, insertIndex, band))).toEqual(action)
}

function drop(
  source: DragSource,
  hoveredZoneId: string,
  insertIndex: number,
  band: RowBand | null,
): SidebarDropInput {
  // Built anew for each case, so no case can change the tree of another.
  const tree = buildSidebarTree(today({}), projects, DEFAULT_SPACE_ID)
  const snapshot = { ...tree, activeSpaceRootId: null }
  return { source, hoveredZoneId, insertIndex, band, snapshot }
}

function move(kind: 'move-project', projectId: string, folderId: string) {
  return { kind, projectId, folderId }
}

/**
 * Given parts replace whole fields and aren't merged: with folders passed in, the pages and item
 * folders of "a" and "b" stay.
 */
function today(parts: Partial<TodayData>): TodayData {
  return {
    date: '2026-03-05',
    notesByProject: { a: pages },
    itemFoldersByProject: {
      a: itemFolders.filter(({ project_id }) => project_id === 'a'),
      b: itemFolders.filter(({ project_id }) => project_id === 'b'),
    },
    projects: [],
    archived: [],
    folders: [],
    ...parts,
  }
}

/**
 * The cast lets the fixture leave out fields that these tests don't need.
 */
function project(parts: Partial<Project> & { id: string }): Project {
  return { name: parts.id, color: '#888888', status: 'active', sort_order: 0, ...parts } as Project
}

function folder(parts: Partial<ProjectItemFolder> & { id: string }): ProjectItemFolder {
  return { name: parts.id, project_id: 'a', sort_order: 0, parent_id: null, ...parts }
}

/**
 * Without a parent_id the folder stands at the top, as "space" does.
 */
function workspaceFolder(parts: Partial<ProjectFolder> & { id: string }): ProjectFolder {
  return { name: parts.id, sort_order: 0, ...parts }
}

function page(parts: Partial<TodayItem> & { id: string }): TodayItem {
  return { title: parts.id, type: 'note', project_id: 'a', ...parts } as TodayItem
}
