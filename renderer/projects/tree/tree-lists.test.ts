/*
 * Checks that work on one project's rows leaves the lists of other projects unread, and that items
 * in unread lists are still found. The trees hold late lists, and isMade tells which of them have
 * been read. Reading a list makes it, so the order of the checks matters.
 */
import { expect, it } from 'vitest'
import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { isMade, lateList } from '../../../shared/wire/late-lists'
import { keepTree } from './tree-lists'
import { orderAround, placeTreeItems } from './tree-places'
import { patchTodayItemTitle } from './tree-titles'

type Titles = Record<string, string[]>

// As it comes from the backend: rows are made when somebody looks at them.
function treeOf(titles: Titles): TodayData {
  const notesByProject = {}
  for (const [project_id, ids] of Object.entries(titles)) {
    const rows = ids.map(id => ({ id, title: id, project_id }) as TodayItem)
    // lateList gives a property descriptor, so a plain assignment would store the descriptor
    // instead of the rows.
    Object.defineProperty(
      notesByProject,
      project_id,
      lateList(() => rows),
    )
  }
  const projects = Object.keys(titles).map(id => ({ id })) as TodayData['projects']
  return { date: '', notesByProject, projects, archived: [], folders: [], diagramsByProject: {} }
}

const titlesOf = ({ notesByProject }: TodayData): Titles =>
  Object.fromEntries(
    Object.entries(notesByProject).map(([id, rows]) => [id, rows.map(row => row.title)]),
  )

it('reads no list that is out of sight for what happens in one that is open', () => {
  const first = treeOf({ open: ['a', 'b'], folded: ['c'], other: ['d'] })
  // This read makes the list, so keepTree compares its rows and keeps the unchanged b; folded,
  // never read, is taken from the next tree.
  const row = first.notesByProject.open?.[1]
  let tree = keepTree(first, treeOf({ open: ['new', 'b'], folded: ['c', 'e'], other: ['d'] }))
  expect(tree.notesByProject.open?.[1]).toBe(row)
  tree = patchTodayItemTitle(tree, 'new', 'Новая')
  tree = patchTodayItemTitle(tree, 'card', 'Карточка', 'open')
  expect(orderAround(tree, 'b')?.item_ids).toHaveLength(2)
  // Both ids already stand in open, so no other project is searched for them.
  tree = placeTreeItems(tree, { project_id: 'open', folder_id: null, item_ids: ['b', 'new'] })
  expect(['open', 'folded', 'other'].map(id => isMade(tree.notesByProject, id))).toEqual([
    true,
    false,
    false,
  ])
  expect(keepTree(tree, tree)).toBe(tree)
  // titlesOf reads every list, so it must follow the isMade check. Новая still comes first:
  // placing sets sort numbers but doesn't reorder the rows.
  expect(titlesOf(tree)).toEqual({ open: ['Новая', 'b'], folded: ['c', 'e'], other: ['d'] })
})

it('finds what lies in a folded project, too', () => {
  const tree = treeOf({ open: ['a'], folded: ['b', 'c'] })
  expect(orderAround(tree, 'c')).toMatchObject({ project_id: 'folded', item_ids: ['b', 'c'] })
  expect(titlesOf(patchTodayItemTitle(tree, 'c', 'В'))).toEqual({
    open: ['a'],
    folded: ['b', 'В'],
  })
  // c doesn't stand in open yet, so it is looked up, and folded is changed along with open.
  const moved = placeTreeItems(tree, {
    project_id: 'open',
    folder_id: null,
    item_ids: ['c', 'a'],
  })
  expect(moved.notesByProject.open?.map(({ id }) => id).toSorted()).toEqual(['a', 'c'])
  expect(moved.notesByProject.folded?.map(({ id }) => id)).toEqual(['b'])
})
