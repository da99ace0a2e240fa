/*
 * Checks the lists of destinations for items, item folders and projects: their order, their path
 * labels and which row is marked as the present place. The builders are pure functions, so small
 * records made by helpers are enough, and `shown` turns the options into strings in which brackets
 * mean disabled. Most cases vary one shared fixture.
 */
import { expect, it } from 'vitest'
import type { Project, ProjectFolder, ProjectItemFolder } from '../../../shared/records'
import {
  buildCalendarTreeMoveTargets,
  buildItemFolderMoveTargetOptions,
  buildItemMoveTargetOptions,
  buildProjectMoveTargetOptions,
  type MoveTargetOption,
  resolveItemMovePayload,
} from './move-targets'

/**
 * The id doubles as the name, so the expected labels can be read straight from the fixture. The
 * cast allows records with just the fields that matter here.
 */
const project = (id: string, fields: Partial<Project> = {}) =>
  ({ id, name: id, status: 'active', folder_id: null, ...fields }) as Project
const folder = (id: string, fields: Partial<ProjectFolder> = {}) =>
  ({ id, name: id, sort_order: 0, parent_id: null, ...fields }) as ProjectFolder
const itemFolder = (id: string, parent_id: string | null = null) =>
  ({ id, name: id, parent_id }) as ProjectItemFolder

/**
 * "Черновики" lies in "Идеи" but is listed before it, so a path has to be built by parent and not
 * by position. "Дом" has no folder and thus falls into the default space.
 */
const item = {
  projects: [
    project('Дом'),
    project('Архив', { status: 'archived' }),
    project('Запуск', { folder_id: 'Работа' }),
  ],
  folders: [folder('Работа')],
  itemFoldersByProject: { Запуск: [itemFolder('Черновики', 'Идеи'), itemFolder('Идеи')] },
  currentProjectId: 'Запуск',
  currentFolderId: 'Идеи',
  defaultSpaceName: 'Основной',
}
// The place where it lies is marked.
const shown = (options: readonly MoveTargetOption[]) =>
  options.map(({ disabled, label }) => (disabled ? `(${label})` : label))

// The archived project is missing, and the item folders keep the order they were given in:
// "Черновики" comes before its parent.
it('lists every place of the active projects, the own project first', () => {
  expect(shown(buildItemMoveTargetOptions(item))).toEqual([
    'Работа / Запуск',
    'Работа / Запуск / Идеи / Черновики',
    '(Работа / Запуск / Идеи)',
    'Основной / Дом',
  ])
})

it('offers a folder the places of the other projects in its space', () => {
  const projects = [...item.projects, project('Отчёт', { folder_id: 'Работа' })]
  // "Дом" drops out because it lies in another space, "Отчёт" because it is the folder's own
  // project. "Идеи" isn't marked although `currentFolderId` names it: only a row of the current
  // project can be.
  const options = buildItemFolderMoveTargetOptions({ ...item, projects, currentProjectId: 'Отчёт' })
  expect(shown(options)).toEqual(['Запуск', 'Запуск / Идеи / Черновики', 'Запуск / Идеи'])
})

it('names the spaces only when there are several', () => {
  const projects = [project('Дом'), project('Сад')]
  expect(shown(buildItemMoveTargetOptions({ ...item, projects, folders: [] }))).toEqual([
    'Дом',
    'Сад',
  ])
})

it('lets an item of the board go back to its own folder', () => {
  // Index 2 is the row of "Идеи", where the item lies. It is marked for an item in the tree and
  // free for one on the board.
  const [own, onBoard] = [false, true].map(
    onBoard => shown(buildCalendarTreeMoveTargets({ ...item, onBoard }))[2],
  )
  expect([own, onBoard]).toEqual(['(Работа / Запуск / Идеи)', 'Работа / Запуск / Идеи'])
})

it('always offers the default space to a project, and old nested folders in their order', () => {
  // "Б" and "а" share a sort order, so their names decide. Plain code unit order would put the
  // capital "Б" first; the expected list has "а" first.
  const folders = [
    folder('Б', { parent_id: 'Работа', sort_order: 1 }),
    folder('а', { parent_id: 'Работа', sort_order: 1 }),
    folder('Работа'),
    folder('В', { parent_id: 'Б' }),
  ]
  const options = (currentFolderId: string | null) =>
    buildProjectMoveTargetOptions({ folders, currentFolderId, defaultSpaceName: 'Main' })
  expect(shown(options('Б'))).toEqual([
    'Main',
    'Работа',
    'Работа / а',
    '(Работа / Б)',
    'Работа / Б / В',
  ])
  // Null means the default space, so that row is the marked one.
  expect(shown(options(null))[0]).toBe('(Main)')
})

it('names the project of a move only when it changes', () => {
  // The item's present project is "a". For a move to "a" the key `projectId` is left out, for "b"
  // it is there.
  const move = (projectId: string) =>
    resolveItemMovePayload('n', 'a', { projectId, folderId: null })
  expect([move('a'), move('b')]).toEqual([
    { itemId: 'n', folderId: null },
    { itemId: 'n', folderId: null, projectId: 'b' },
  ])
})
