/*
 * Checks how the path to a folder is built, how it is shortened to a width, and when the project
 * in front of it is left out. The expected results are written as short strings of folder names,
 * with "…" for hidden ones.
 */
import { describe, expect, it } from 'vitest'
import type { ProjectItemFolder } from '../../shared/records'
import { buildItemFolderPath } from '../projects'
import { collapseItemFolderPath, resolveBreadcrumbRoot } from './breadcrumb-fit'

const folder = (id: string, parent_id: string | null = null): ProjectItemFolder => ({
  id,
  project_id: 'p',
  name: id,
  sort_order: 0,
  parent_id,
})

describe('the path to a folder', () => {
  // Parents are found in whatever order the list has them. In a circle the walk up from 'a'
  // reaches 'b' and stops there, so no folder comes twice.
  it.each([
    ['leads from the root down', 'c', [folder('c', 'b'), folder('a'), folder('b', 'a')], 'a b c'],
    ['ends in a circle of parents', 'a', [folder('a', 'b'), folder('b', 'a')], 'b a'],
    ['begins below a parent that is gone', 'b', [folder('b', 'gone')], 'b'],
    ['is empty for a folder that is gone', 'x', [folder('a')], ''],
    ['is empty at the root of the project', null, [folder('a')], ''],
  ])('%s', (_name, id, folders, path) => {
    const ids = buildItemFolderPath(id, folders).map(crumb => crumb.id)
    expect(ids.join(' ')).toBe(path)
  })
})

describe('the fitting of the path', () => {
  // Three folders cost 76 + 3 × 82 + 4 = 326. Two and the "…" cost 76 + 2 × 82 + 28 + 4 = 272, so
  // at 271 only one is left.
  it.each([
    ['abc', 326, 'abc'],
    // Only one folder would be hidden.
    ['abc', 325, 'abc'],
    ['abc', 271, '…c'],
    ['abcd', 300, '…cd'],
    ['abcde', 400, '…cde'],
    ['abcde', 490, 'abcde'],
    // Not measured yet.
    ['abc', 0, '…c'],
    ['ab', 0, 'ab'],
    ['', 0, ''],
  ])('"%s" in %i px shows "%s"', (names, width, shown) => {
    const path = [...names].map(name => ({ id: name, name }))
    const { visible, hidden } = collapseItemFolderPath(path, width)
    const text = visible.map(crumb => crumb.name).join('')
    expect(hidden.length > 0 ? `…${text}` : text).toBe(shown)
    // Nothing is lost or reordered: both halves together are the path.
    expect([...hidden, ...visible]).toEqual(path)
  })
})

it('leaves out the project only where the scope pill names that very project', () => {
  const scope = { kind: 'project', projectId: 'p' } as const
  const beside = { mode: 'documents', scopePillVisible: true, scope, tabProjectId: 'p' } as const
  expect(resolveBreadcrumbRoot(beside)).toBe('suppressed')
  expect(resolveBreadcrumbRoot({ ...beside, tabProjectId: 'q' })).toBe('project')
  expect(resolveBreadcrumbRoot({ ...beside, scopePillVisible: false })).toBe('project')
})
