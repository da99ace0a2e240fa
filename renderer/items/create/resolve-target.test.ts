/*
 * Checks how the project and folder for a new item are chosen: first from what is on screen, then,
 * when that names nothing, from the projects of the space and what was used last. Each table row
 * states just what matters to its case and is spread over a neutral base. The fixtures are casts
 * with a few fields, so a resolver that starts to read another field needs it added here.
 */
import { expect, it } from 'vitest'
import type { Scope } from '../../../shared/projects/scope'
import type { Item, Project } from '../../../shared/records'
import {
  buildResolveTargetInput,
  resolveCreateTarget,
  resolveDefaultCreateTarget,
} from './resolve-target'

const project = (id: string, status = 'active') => ({ id, status }) as Project
/**
 * The archived one may stay the target of its own open page, but is not among the projects offered
 * for a choice.
 */
const projects = [project('a'), project('b'), project('old', 'archived')]
const items = [
  { id: 'n_b', project_id: 'b' },
  { id: 'n_old', project_id: 'old' },
] as Item[]
const all: Scope = { kind: 'all' }
const inA: Scope = { kind: 'project', projectId: 'a' }
const inOld: Scope = { kind: 'project', projectId: 'old' }
const nowhere = { activeTabId: null, selectedItemId: null }
const ready = (projectId: string, folderId: string | null = null) => ({
  kind: 'ready',
  projectId,
  folderId,
})

// In the second row the open page belongs to 'b', so the folder hint is 'fb'. The scope picks 'a',
// the projects differ, and the folder falls back to null.
it.each([
  ['the scope, in its selected folder', inA, nowhere, ready('a', 'fa')],
  ['the scope, not the open page', inA, { activeTabId: 'n_b' }, ready('a')],
  ['no archived scope', inOld, nowhere, { kind: 'needs-picker', allowedProjectIds: ['a', 'b'] }],
  ['the open page, in its folder', all, { activeTabId: 'n_b' }, ready('b', 'fb')],
  ['the open page, though archived', all, { activeTabId: 'n_old' }, ready('old')],
  ['the selected item', all, { selectedItemId: 'n_b' }, ready('b', 'fb')],
  [
    'no selected item behind an unknown tab',
    all,
    { activeTabId: 'n_x', selectedItemId: 'n_b' },
    { kind: 'needs-picker', allowedProjectIds: null },
  ],
])('a new item goes to %s', (_case, scope, place, target) => {
  const input = buildResolveTargetInput({
    scope,
    projects,
    items,
    ...nowhere,
    ...place,
    selectedItemFolderByProject: { a: 'fa', b: 'fb' },
  })
  // Matches a part of the target, which is why the picker rows can leave out their null folder.
  expect(resolveCreateTarget(input)).toMatchObject(target)
})

it('needs a project first', () => {
  const input = { scope: all, projects: [project('old', 'archived')] }
  expect(resolveCreateTarget({ ...input, itemHint: null, sidebarFolderHint: null })).toEqual({
    kind: 'no-projects',
  })
})

const inSpace = { spaceProjectIds: new Set(['a', 'b', 'old']), spaceKey: 'home' }
it.each([
  ['the one last used in the space', { lastProjectByFolder: { home: 'b' } }, ready('b')],
  ['the one last used at all', { lastUsedProjectId: 'b' }, ready('b')],
  ['the first', {}, ready('a')],
  ['the first allowed', { allowedProjectIds: ['b'], lastUsedProjectId: 'a' }, ready('b')],
  ['a new one', { spaceProjectIds: new Set(['old']) }, { kind: 'create-project' }],
  ["the user's choice while the space is unknown", { spaceProjectIds: null }, { kind: 'ask' }],
])('without a hint the project is %s', (_case, known, target) => {
  const nothing = { allowedProjectIds: null, lastUsedProjectId: null, lastProjectByFolder: {} }
  // The order of the spreads matters: the row comes last and replaces the defaults, such as the
  // space's projects.
  expect(resolveDefaultCreateTarget({ projects, ...nothing, ...inSpace, ...known })).toEqual(target)
})
