/*
 * Checks the plain functions behind the sync settings against small tables of input: the storage
 * line, the warning of a key kept on one machine, and the filter and project list of the conflict
 * history. The history entries are partial objects cast to the full type, so a case names just the
 * fields it is about.
 */
import { expect, it } from 'vitest'
import type { SyncConflictHistoryEntry, SyncStatus } from '../../../shared/channels/sync'
import { isSoloRisk, storageSummary } from './fleet-rules'
import { filterHistory, NO_FILTER, projectsIn } from './history-filter'

it.each([
  ['folder', 'C:\\Users\\a\\Диск\\Zelkora\\', 'backendFolder · Zelkora'],
  ['folder', '', 'backendFolder · —'],
  ['s3', '', 'S3 · connected'],
  ['ftp', '', 'ftp · connected'],
])('names the storage %s "%s"', (backendType, folderPath, expected) => {
  const status = { backendType, folderPath } as SyncStatus
  expect(storageSummary(status, key => key.replace('syncSettings.', ''))).toBe(expected)
})

it('warns of a key that only one machine has', () => {
  const here = { node: 'a', revoked: false }
  const backup = { supported: true, cloudKey: false, wrapPhrase: false }
  const gone = { node: 'b', revoked: true }
  // A revoked device does not count as a second holder; the same device unrevoked, or a backup
  // phrase, ends the warning.
  expect(isSoloRisk({ devices: [here, gone], backup })).toBe(true)
  expect(isSoloRisk({ devices: [here, { ...gone, revoked: false }], backup })).toBe(false)
  expect(isSoloRisk({ devices: [here], backup: { ...backup, wrapPhrase: true } })).toBe(false)
  expect(isSoloRisk({ devices: [here], backup: null })).toBe(false)
})

const entry = (fields: Partial<SyncConflictHistoryEntry>) =>
  ({
    itemTitle: 'Смета',
    itemType: 'note',
    resolvedAt: null,
    ...fields,
  }) as SyncConflictHistoryEntry
const entries = [
  entry({ versionId: '1', projectId: 'p', projectName: 'Старое имя' }),
  entry({ versionId: '2', itemTitle: null, resolvedAt: '2026-01-01T00:00:00.000Z' }),
  entry({ versionId: '3', itemType: 'task', projectId: 'p', projectName: 'Дом' }),
  entry({ versionId: '4', itemTitle: 'План', projectId: 'q' }),
]

it.each([
  [{}, '1 2 3 4'],
  [{ search: ' СМЕТА ' }, '1 3'],
  [{ projectId: 'p', itemType: 'task' }, '3'],
  [{ unresolvedOnly: true }, '1 3 4'],
])('finds conflicts by %o', (filter, expected) => {
  // " СМЕТА " finds 1 and 3: the search ignores outer spaces and case, and entry 2 has no title to
  // match.
  const found = filterHistory(entries, { ...NO_FILTER, ...filter })
  expect(found.map(({ versionId }) => versionId).join(' ')).toBe(expected)
})

it('names a project as it was called last', () => {
  // Entry 3 comes after entry 1, so its name wins for p; entry 4 has no project name, so the id q
  // is used.
  expect([...projectsIn(entries)]).toEqual([
    ['p', 'Дом'],
    ['q', 'q'],
  ])
})
