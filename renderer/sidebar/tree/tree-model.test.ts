import { describe, expect, it } from 'vitest'
import type { ProjectItemFolder } from '../../../shared/records'
import {
  buildItemFolderTree,
  folderMoveMenuTargets,
  isInvalidFolderMoveParent,
  type SidebarEntry,
} from '../../projects'
import {
  buildItemFolderDocumentCounts,
  filterEntriesByItemFolder,
  groupProjectsByFolder,
  itemFolderRevealKeys,
} from './tree-model'
import { isWorkspaceFolderVisible } from './workspace-folders'

function entry(id: string, fields: Partial<SidebarEntry> = {}) {
  return { id, title: id, sidebar_folder_id: null, ...fields }
}

function folder(id: string, parent_id?: string | null, sort_order = 0): ProjectItemFolder {
  return { id, project_id: 'p', name: id, sort_order, parent_id }
}

// As lines, a level deeper for each dash.
function outline(nodes: ReturnType<typeof buildItemFolderTree>, depth = ''): string[] {
  return nodes.flatMap(node => [depth + node.id, ...outline(node.children, `${depth}-`)])
}

describe('folders', () => {
  // "lost" lies in a folder that is gone, "x" and "y" in each other.
  const folders = [
    folder('b', null, 1),
    folder('a', null, 1),
    folder('top', null, 0),
    folder('inner', 'top'),
    folder('leaf', 'inner'),
    folder('lost', 'gone', 5),
    folder('x', 'y'),
    folder('y', 'x'),
  ]

  it('nest by their parents, in order, and keep those whose parent is gone', () => {
    expect(outline(buildItemFolderTree(folders))).toEqual([
      'top',
      '-inner',
      '--leaf',
      'a',
      'b',
      'lost',
    ])
  })

  it('count what lies below them, and nothing that lies nowhere', () => {
    const entries = [
      entry('1', { sidebar_folder_id: 'leaf' }),
      entry('2', { sidebar_folder_id: 'top' }),
      entry('3', { sidebar_folder_id: 'gone' }),
      entry('4'),
    ]
    const counts = buildItemFolderDocumentCounts(buildItemFolderTree(folders), entries)
    expect(counts).toMatchObject({ top: 2, inner: 1, leaf: 1, a: 0 })
    const atRoot = filterEntriesByItemFolder(entries, null, new Set(folders.map(({ id }) => id)))
    expect(atRoot.map(({ id }) => id)).toEqual(['3', '4'])
  })

  it('can be moved anywhere but into themselves and to where they are', () => {
    expect(folderMoveMenuTargets(folders, 'inner', 'top', 'Корень проекта')).toEqual([
      { id: null, label: 'Корень проекта' },
      { id: 'a', label: 'a' },
      { id: 'b', label: 'b' },
      { id: 'lost', label: 'lost' },
    ])
    expect(isInvalidFolderMoveParent(folders, 'top', 'leaf')).toBe(true)
    expect(isInvalidFolderMoveParent(folders, 'leaf', 'top')).toBe(false)
    expect(isInvalidFolderMoveParent(folders, 'top', null)).toBe(false)
  })

  it('are found from below, also in a circle', () => {
    expect(itemFolderRevealKeys('p', 'leaf', folders)).toEqual(['p:leaf', 'p:inner', 'p:top'])
    expect(itemFolderRevealKeys('p', 'x', folders)).toEqual(['p:x', 'p:y'])
  })
})

it('lists a project whose folder is unknown among those without one', () => {
  const project = (name: string, folder_id: string | null, sort_order = 0) => ({
    name,
    folder_id,
    sort_order,
  })
  const grouped = groupProjectsByFolder(
    [project('В папке', 'f'), project('Потерян', 'gone', 1), project('Без папки', null)],
    [{ id: 'f' }, { id: 'empty' }],
  )
  const names = [...grouped].map(([id, list]) => [id, list.map(({ name }) => name)])
  expect(names).toEqual([
    [null, ['Без папки', 'Потерян']],
    ['f', ['В папке']],
    ['empty', []],
  ])
})

it('a folded space hides none of its folders, a folded folder hides those inside', () => {
  const folders = [
    { id: 'space', name: 'Работа', sort_order: 0 },
    { id: 'outer', name: 'Заказы', sort_order: 0, parent_id: 'space' },
    { id: 'inner', name: 'Весна', sort_order: 0, parent_id: 'outer' },
  ]
  const isVisible = (id: string, ...collapsed: string[]) =>
    isWorkspaceFolderVisible(id, folders, new Set(collapsed))
  expect(isVisible('outer', 'space', 'outer')).toBe(true)
  expect(isVisible('inner', 'space')).toBe(true)
  expect(isVisible('inner', 'outer')).toBe(false)
})
