/*
 * Checks which versions are listed, what they are called and how their time is written. The
 * listing and title cases share five versions dated a day apart, so 5 is the newest, and only 2 is
 * named.
 */
import { expect, it } from 'vitest'
import type { HistoryVersion } from '../../shared/channels/history'
import { filterVisibleVersions, formatVersionWhen, versionTitles } from './version-rules'

/**
 * The id doubles as the day of March, so 3 gives 2026-03-03. An id that is no digit has to bring
 * its own time.
 */
const version = (id: string, kind: HistoryVersion['kind'] = 'auto', created_at?: string) =>
  ({
    id,
    kind,
    created_at: created_at ?? `2026-03-0${id}T10:00:00.000Z`,
    label: kind === 'named' ? 'Имя' : null,
  }) as HistoryVersion

const versions = [version('1'), version('2', 'named'), version('3'), version('4'), version('5')]

it.each([
  ['named ones and the newest', versions, null, false, '5 2'],
  ['the one that is shown as well', versions, '3', false, '5 3 2'],
  ['all, when asked for', versions, null, true, '5 4 3 2 1'],
  [
    'without a readable time the last one by its letters',
    [version('a', 'auto', 'x1'), version('b', 'auto', 'x2')],
    null,
    false,
    'b',
  ],
  ['nothing of nothing', [], 'gone', false, ''],
])('lists %s', (_name, all, activeVersionId, showAllAutosaves, ids) => {
  const visible = filterVisibleVersions(all, { activeVersionId, showAllAutosaves })
  expect(visible.map(({ id }) => id).join(' ')).toBe(ids)
})

it.each([
  ['5', 'auto', 'versionCheckout.latestEdits'],
  ['4', 'auto', 'versionCheckout.autosave'],
  ['5', 'restore_point', 'versionCheckout.autosave'],
  ['5', 'named', 'Имя'],
] as const)('calls version %s, %s: %s', (id, kind, title) => {
  // Titles go by id and kind, so a version made here can stand for the one in the list.
  expect(versionTitles(versions, key => key)(version(id, kind))).toBe(title)
})

it('tells the time of where one is, also after a journey', () => {
  const zone = process.env.TZ
  // 20:30 UTC is 23:30 in Moscow and 05:30 of the next day in Tokyo. Both use one locale, so the
  // second time goes through the formatter kept from the first.
  const times = ['Europe/Moscow', 'Asia/Tokyo'].map(name => {
    process.env.TZ = name
    return formatVersionWhen('2026-03-01T20:30:00.000Z', 'ru')
  })
  process.env.TZ = zone
  expect(times).toEqual([
    expect.stringMatching(/^01 .*23:30$/),
    expect.stringMatching(/^02 .*05:30$/),
  ])
})
