/*
 * Pins down the exact phrases told for a pair of versions, and which versions get a line in the
 * property feed. The phrases go through the real translations, so a changed wording fails here
 * too. Each case builds its two versions from the same defaults and states only what differs.
 */
import { expect, it } from 'vitest'
import type { ItemVersion, ItemVersionSnapshot } from '../../shared/records'
import { t } from '../../shared/translate'
import { buildPropertyFeed, type ChangeFormat, summarizeVersionChanges } from './version-changes'

/**
 * The snapshot is a separate argument because it starts empty, while title, text and status have
 * defaults.
 */
const version = (fields: Partial<ItemVersion> = {}, snapshot: ItemVersionSnapshot = {}) =>
  ({
    id: '1',
    created_at: '',
    title: 'Дело',
    body: '',
    status: 'todo',
    ...fields,
    snapshot,
  }) as ItemVersion

const format = (locale: 'ru' | 'en'): ChangeFormat => ({
  t: (key, params) => t(locale, key, params),
  locale,
  // The quotes show that a status went through this function and wasn't printed as its bare id.
  statusLabel: id => `«${id}»`,
  priorityLabel: id => id,
})

const label = (name: string, color = '#000000') => ({ name, color })
const task = (id: string, done: boolean) => ({ id, text: id, done })

// Null and an empty text count as equal, which the first case holds fast.
it.each<[string, ItemVersion, ItemVersion, string]>([
  ['nothing', version(), version({ body: null }), 'без изменений'],
  ['title and text', version(), version({ title: 'Дела', body: 'а' }), 'заголовок, текст'],
  ['a first status', version({ status: null }), version(), 'статус: — → «todo»'],
  [
    'a date and its time',
    version({}, { due_date: '2024-03-05' }),
    version({}, { due_date: null, all_day: false }),
    'срок: 05.03.2024 → —, с указанием времени',
  ],
  [
    'labels by their names alone',
    version({}, { labels: [label('а'), label('б')] }),
    version({}, { labels: [label('а', '#ffffff'), label('б')] }),
    'без изменений',
  ],
  [
    'the order of labels',
    version({}, { labels: [label('а'), label('б')] }),
    version({}, { labels: [label('б'), label('а')] }),
    'метки: б, а',
  ],
  [
    'a checklist',
    version({}, { checklist: [task('1', false), task('2', false)] }),
    version({}, { checklist: [task('1', true), task('2', false)] }),
    'чеклист 1/2',
  ],
])('tells %s', (_name, older, newer, phrases) => {
  // Joined into one string, the phrases are checked for their order as well.
  expect(summarizeVersionChanges(older, newer, format('ru')).join(', ')).toBe(phrases)
})

it('writes dates as the language does', () => {
  const changes = summarizeVersionChanges(
    version(),
    version({}, { due_date: '2024-03-05' }),
    format('en'),
  )
  expect(changes).toEqual(['due: — → 5 Mar 2024'])
})

// Given oldest first, told newest first. The second version changed only title and text, so it has
// no line.
it('lists what happened beside the text, and the beginning', () => {
  const at = (day: number) => ({ id: `${day}`, created_at: `2024-03-0${day}T10:00:00.000Z` })
  const feed = buildPropertyFeed([
    version(at(1)),
    version({ ...at(2), title: 'Дела', body: 'а' }),
    version({ ...at(3), status: 'done', body: 'б' }),
  ])
  expect(feed.map(({ versionId, changes }) => [versionId, changes.map(({ key }) => key)])).toEqual([
    ['3', ['status']],
    ['1', ['created']],
  ])
})
