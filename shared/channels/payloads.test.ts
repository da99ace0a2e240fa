/*
 * Checks the payload schemas of the folder, item, item-folder and project channels directly,
 * without sending anything. The schemas are merged into one lookup by channel name, and tables of
 * payloads run against it: some must be refused with one exact message, some refused in whatever
 * words, some come back unchanged. The last two cases cover input that parsing alters without
 * refusing it.
 */
import { describe, expect, it } from 'vitest'
import { folderChannels } from './folders'
import { itemFolderChannels } from './item-folders'
import { itemChannels } from './items'
import { projectChannels } from './projects'

/**
 * The keys are the channel names themselves, so `Name` lets the compiler reject a table row with a
 * misspelt channel.
 */
const channels = { ...folderChannels, ...itemChannels, ...itemFolderChannels, ...projectChannels }
type Name = keyof typeof channels

// What the user would read.
function refusal(name: Name, payload: unknown): string[] {
  // `safeParse` doesn't throw, and has no `error` when the payload is accepted. An accepted
  // payload therefore gives an empty list, which fails both refusal tables below.
  return channels[name].payload.safeParse(payload).error?.issues.map(issue => issue.message) ?? []
}

const long = (length: number) => 'x'.repeat(length)
/**
 * All different, as `ids(3)` gives id0, id1, id2. A list that is too long then breaks only the
 * rule on count, not the one on repeats.
 */
const ids = (count: number) => Array.from({ length: count }, (_, index) => `id${index}`)
const labels = (count: number) => ids(count).map(name => ({ name, color: '#000000' }))
/**
 * Both the base of the create payloads and the exact result expected once extra fields are
 * dropped. A field added here has to pass through parsing unchanged.
 */
const page = { type: 'note', title: 'Page', project_id: 'p' }
/**
 * The times go in as given, so a row can pass an overlong or a local one.
 */
const slot = (scheduled_at: string, scheduled_end_at: string) => ({
  id: 'a',
  schedule: { all_day: false, scheduled_at, scheduled_end_at },
})

// Some rows break two rules at once and fix which of them is reported: 'a b' repeated 50 times is
// 150 characters long and contains spaces, yet only its length is named. The slot from 10:00:00Z
// to 10:00:00.000Z has no duration, and is refused like one that ends before it starts.
describe('a refused payload says why, and nothing else', () => {
  it.each<[Name, unknown, string]>([
    ['folders:reorder', { folder_ids: ids(10_001) }, 'папок в перестановке больше 10000'],
    [
      'folders:reorder',
      { folder_ids: ['a', 'b', 'a'] },
      'идентификатор папки повторяется в перестановке',
    ],
    // Too long to count as a repeat.
    [
      'folders:reorder',
      { folder_ids: [long(129), long(129)] },
      'идентификатор папки длиннее допустимого',
    ],
    ['item-folders:list', { project_id: 'my project' }, 'Недопустимый идентификатор проекта'],
    [
      'item-folders:list',
      { project_id: 'a b'.repeat(50) },
      'идентификатор проекта длиннее допустимого',
    ],
    [
      'items:reorder-sidebar',
      { project_id: 'p', folder_id: null, item_ids: ids(100_001) },
      'элементов в перестановке больше 100000',
    ],
    ['items:complete-many', { ids: ids(100_001) }, 'элементов в пачке больше 100000'],
    [
      'items:update-many',
      { updates: [{ id: 'a', patch: { labels: labels(1_001) } }] },
      'меток в патче больше 1000',
    ],
    [
      'items:update-many',
      { updates: [{ id: 'a', patch: { labels: [{ name: 'a', color: long(129) }] } }] },
      'цвет метки длиннее допустимого',
    ],
    ['items:create', { ...page, labels: labels(1_001) }, 'меток у элемента больше 1000'],
    [
      'items:create',
      { ...page, labels: [{ name: long(1_001), color: '' }] },
      'имя метки длиннее допустимого',
    ],
    ['items:create', { ...page, body: long(64_000_001) }, 'тело элемента длиннее допустимого'],
    ['items:update', { id: 'a', title: long(64_000_001) }, 'заголовок длиннее допустимого'],
    ['items:update', { id: 'a', labels: labels(10_001) }, 'меток у элемента больше 10000'],
    ['items:update', { id: 'a', status: long(129) }, 'идентификатор колонки длиннее допустимого'],
    [
      'items:update',
      { id: 'a', priority: long(129) },
      'идентификатор приоритета длиннее допустимого',
    ],
    [
      'items:update',
      { id: 'a', checklist: [{ id: 'c', text: long(10_001), done: false }] },
      'текст пункта чек-листа длиннее допустимого',
    ],
    [
      'items:duplicate',
      slot('2024-03-05T10:00:00Z', '2024-03-05T10:00:00.000Z'),
      'Конец слота раньше начала',
    ],
    [
      'items:duplicate',
      slot(long(65), '2024-03-05T10:00:00Z'),
      'момент расписания длиннее допустимого',
    ],
    [
      'items:duplicate',
      { id: 'a', schedule: { all_day: true, due_date: '5.3.2024' } },
      'Ожидается дата YYYY-MM-DD',
    ],
  ])('%s %#', (name, payload, message) => {
    // The whole list is compared, so a second issue fails the row even when the expected message
    // is among them. Several rows share a channel; the index in the title tells them apart.
    expect(refusal(name, payload)).toEqual([message])
  })
})

// Only the refusal counts here, not its wording. In the last row the mere presence of
// `scheduled_at` next to `due_date` is enough, though it is null.
it.each<[string, Name, unknown]>([
  ['a folder inside a folder', 'folders:create', { name: 'a', parent_id: 'b' }],
  ['a folder moved into a folder', 'folders:move', { id: 'a', parent_id: 'b' }],
  ['an empty bunch', 'items:complete-many', { ids: [] }],
  ['an empty status', 'items:move', { id: 'a', status: '' }],
  ['a local time', 'items:duplicate', slot('2024-03-05T10:00:00', '2024-03-05T11:00:00')],
  [
    'a schedule in two forms',
    'items:duplicate',
    { id: 'a', schedule: { all_day: true, due_date: '2024-03-05', scheduled_at: null } },
  ],
])('refuses %s', (_name, channel, payload) => {
  expect(refusal(channel, payload)).not.toEqual([])
})

// An absent field must stay absent, and null stay null: the one leaves what is stored,
// the other clears it.
it.each<[string, Name, unknown]>([
  ['a change of one field', 'items:update', { id: 'a', title: '' }],
  ['an emptied body', 'items:update', { id: 'a', body: null, due_date: null }],
  [
    'a long label of older data',
    'items:update',
    { id: 'a', labels: [{ name: long(5_000), color: '' }] },
  ],
  ['a copy of another page', 'items:create', { ...page, source_item_id: 'n_1' }],
  ['a folder at the top', 'folders:create', { name: 'a', parent_id: null }],
  ['the largest order of folders', 'folders:reorder', { folder_ids: ids(10_000) }],
  ['an id in Cyrillic letters', 'item-folders:list', { project_id: 'работа-2024_й' }],
  ['a timed copy', 'items:duplicate', slot('2024-03-05T10:00:00Z', '2024-03-05T10:30:00Z')],
])('takes %s unchanged', (_name, channel, payload) => {
  // `toStrictEqual` also fails on an added key whose value is undefined, which `toEqual` would let
  // pass. The label of 5,000 characters shows that an update takes longer names than a creation,
  // which refuses 1,001.
  expect(channels[channel].payload.parse(payload)).toStrictEqual(payload)
})

// Extra fields are no error: parsing succeeds and returns the page without `links` and `on_board`.
it('drops what a page may not set', () => {
  const payload = { ...page, links: ['n_1'], on_board: true }
  expect(itemChannels['items:create'].payload.parse(payload)).toStrictEqual(page)
})

// Instead of throwing, the schema turns the overlong text into an empty reference, so the request
// still goes through. A short one stays as it is.
it('takes an endless reference for one that names nothing', () => {
  const { payload } = itemChannels['items:resolve-ref']
  expect(payload.parse({ ref: ')'.repeat(1_000_000) })).toEqual({ ref: '' })
  expect(payload.parse({ ref: 'p/note/page' })).toEqual({ ref: 'p/note/page' })
})
