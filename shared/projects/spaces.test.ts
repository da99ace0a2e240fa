/*
 * Checks how projects and folders are assigned to spaces, which columns a space or project shows,
 * and which messages the schemas give for bad stored data. One small set of folders serves the
 * first two groups of tests and includes broken parent links on purpose. The tests of column
 * choice use a set of three columns whose order differs from the alphabet, so that sorting and set
 * order can be told apart.
 */
import { describe, expect, it } from 'vitest'
import { DEFAULT_KANBAN_SETTINGS, type KanbanSettings } from '../board/columns'
import {
  applySelectedColumns,
  DEFAULT_SPACE_ID,
  effectiveKanbanForProject,
  filterFoldersBySpace,
  filterProjectsBySpace,
  inertSelectedColumnIds,
  isSelectionFailSafe,
  KanbanBySpaceSchema,
  KanbanColumnsByProjectSchema,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
  normalizeSelectionGesture,
  resolveKanbanForSpace,
  resolveSelectedColumnIds,
  spaceIdOfProject,
} from './spaces'

const folder = (id: string, parent_id: string | null = null, sort_order = 0) => ({
  id,
  name: id,
  parent_id,
  sort_order,
})
/**
 * Only work and home are roots: home because its parent is absent from the list. The parents of x
 * and y exist but form a circle, so neither is a root. The sort orders put home before work,
 * against the order written here.
 */
const folders = [
  folder('work', null, 2),
  folder('sub', 'work'),
  folder('home', 'gone', 1),
  folder('x', 'y'),
  folder('y', 'x'),
]

const columns = (...ids: string[]): KanbanSettings => ({
  columns: ids.map(id => ({ id, label: id, color: '#ffffff' })),
})

describe('spaces', () => {
  it.each([
    [null, DEFAULT_SPACE_ID],
    ['unknown', DEFAULT_SPACE_ID],
    ['work', 'work'],
    ['sub', 'work'],
    // The parent doesn't exist.
    ['home', 'home'],
    // A circle of parents.
    ['x', DEFAULT_SPACE_ID],
  ])('a project in the folder %s belongs to %s', (folder_id, spaceId) => {
    expect(spaceIdOfProject({ folder_id }, folders)).toBe(spaceId)
    // The filter has to agree with the single lookup for every row.
    expect(filterProjectsBySpace([{ folder_id }], folders, spaceId)).toHaveLength(1)
  })

  it('have only the folders below their own', () => {
    expect(filterFoldersBySpace(folders, 'work').map(each => each.id)).toEqual(['sub'])
    // The default space has no folder of its own, so x and y are not listed although they resolve
    // to it.
    expect(filterFoldersBySpace(folders, DEFAULT_SPACE_ID)).toEqual([])
  })

  it('are offered in order, the default one only while something is in it', () => {
    const ids = (...projects: { folder_id: string | null }[]) =>
      listWorkspaceSpaces(folders, projects).map(space => space.id)
    expect(ids({ folder_id: 'sub' })).toEqual(['home', 'work'])
    expect(ids({ folder_id: 'sub' }, { folder_id: null })).toEqual([
      DEFAULT_SPACE_ID,
      'home',
      'work',
    ])
    // Without any folder the default space is offered even when no project exists, and a blank
    // name falls back to the built-in one.
    expect(listWorkspaceSpaces([], [], ' ')).toEqual([{ id: DEFAULT_SPACE_ID, name: 'Основной' }])
  })

  it('fall back to the first one when the active one is gone', () => {
    const spaces = listWorkspaceSpaces(folders, [])
    expect(normalizeActiveSpaceId('work', spaces)).toBe('work')
    // The first space is home, by its sort order.
    expect(normalizeActiveSpaceId('gone', spaces)).toBe('home')
  })
})

describe('the columns of a space', () => {
  // The folder sub lies below work and is no space, so its entry must be ignored.
  const kanbanBySpace = { work: columns('a'), sub: columns('b'), [DEFAULT_SPACE_ID]: columns('c') }

  it.each([
    ['work', 'a'],
    // No space of its own.
    ['sub', 'todo'],
    [DEFAULT_SPACE_ID, 'c'],
    ['home', 'todo'],
    ['constructor', 'todo'],
  ])('%s begins with %s', (spaceId, first) => {
    // The name "constructor" exists on every plain object by inheritance. It has to be treated as
    // having no entry, like home.
    expect(resolveKanbanForSpace({ kanbanBySpace }, spaceId, folders).columns[0]?.id).toBe(first)
  })

  it('hold for its projects', () => {
    const ofProject = (folder_id: string) =>
      effectiveKanbanForProject({ kanbanBySpace }, { folder_id }, folders)
    // A project in sub takes the columns of its root, work, not those stored under sub.
    expect(ofProject('sub')).toEqual(columns('a'))
    expect(ofProject('home')).toEqual(DEFAULT_KANBAN_SETTINGS)
  })
})

describe("a project's choice of columns", () => {
  const kanban = columns('c', 'a', 'b')

  it('is cleaned and capped', () => {
    // The repeated id, the one with a space and the number drop out; the rest is sorted.
    expect(resolveSelectedColumnIds(['b', 'a', 'a', 'a b', 7])).toEqual(['a', 'b'])
    // Character codes 121 down to 97, the letters y to a: 25 ids in reverse order. Sorting comes
    // before the cut at 20, so a to t remain.
    const many = Array.from({ length: 25 }, (_, at) => String.fromCharCode(121 - at))
    expect(resolveSelectedColumnIds(many)).toEqual(many.toReversed().slice(0, 20))
    expect(resolveSelectedColumnIds('a')).toEqual([])
  })

  // An empty choice shows every column too, but is not reported as fail-safe: that is only for a
  // choice whose ids all miss the set.
  it.each([
    [['b', 'c'], 'cb', false],
    [[], 'cab', false],
    [['b', 'old'], 'b', false],
    // Nothing of the set: all of it shows.
    [['old'], 'cab', true],
  ])('%j shows %s', (selected, shown, isFailSafe) => {
    expect(
      applySelectedColumns(kanban, selected)
        .columns.map(each => each.id)
        .join(''),
    ).toBe(shown)
    expect(isSelectionFailSafe(kanban, selected)).toBe(isFailSafe)
  })

  // Choosing the whole set is stored as an empty list. With an id from outside the set, nothing is
  // collapsed, so that id is kept as well.
  it.each([
    [['a', 'b'], ['a', 'b'], []],
    [['a', 'b', 'c'], [], []],
    [['a', 'b', 'c', 'old'], ['a', 'b', 'c', 'old'], ['old']],
  ])('%j is kept as %j', (selected, kept, inert) => {
    expect(normalizeSelectionGesture(kanban, selected)).toEqual(kept)
    expect(inertSelectedColumnIds(kanban, selected)).toEqual(inert)
  })
})

it.each([
  [KanbanBySpaceSchema, { 'a b': columns('a') }, 'Недопустимый идентификатор спейса'],
  [
    KanbanBySpaceSchema,
    Object.fromEntries(Array.from({ length: 51 }, (_, at) => [`s${at}`, columns('a')])),
    'Не более 50 наборов колонок',
  ],
  [KanbanColumnsByProjectSchema, { p: ['a', 'a'] }, 'Дубли выбранных колонок'],
  [KanbanColumnsByProjectSchema, { p: ['a b'] }, 'Недопустимый идентификатор колонки'],
])('tells what is wrong with stored columns', (schema, value, message) => {
  // Comparing the whole list also proves that each fault is reported just once.
  expect(schema.safeParse(value).error?.issues.map(issue => issue.message)).toEqual([message])
})
