/*
 * Gives whole tables of cell texts to `standaloneWriter` and compares what it writes for a Russian
 * and for an English reader. A text is judged by its neighbours, so each case is a table of its
 * own and not a single value. Cases that must stay untouched guard the doubtful readings, such as
 * codes, rooms and slips.
 */
import { expect, it } from 'vitest'
import type { Locale } from '../../settings/record'
import { standaloneWriter } from './standalone-cells'

/**
 * Only the first two match `CLEAR`, by ",400.5" and "1,277,8". The others just have to fit, so a
 * table cut down to the first is still told.
 */
const AMOUNTS = ['2,400.50', '1,277,850', '85,000', '-1,250', '$3,100', '1,250%']

// The cells of a table, and what is written there. The same where nothing is.
const CASES: [name: string, cells: string[], inRussian?: string[], inEnglish?: string[]][] = [
  [
    'days where one shows that the month comes first',
    [
      '12/31/2025',
      '3/4/2026 3:00 PM',
      'Sun 2/1/2026',
      '1/5/2026–1/9/2026',
      'after 3/4/2026',
      '№ 3/4/2026',
    ],
    [
      '2025-12-31',
      '2026-03-04 3:00 PM',
      'Sun 2026-02-01',
      '2026-01-05–2026-01-09',
      'after 3/4/2026',
      '№ 3/4/2026',
    ],
  ],
  ['days that no other tells', ['3/4/2026', '1/5/2026']],
  ['a slip among days', ['12/31/2025', '3/4/2026', '31/12/2025']],
  ['numbers of documents', ['4/25/2026', '4/3/2026', '4/48/2026']],
  ['codes', ['10-25-0002', '10-11-0002']],
  ['the days of a plan', ['7/14/30', '3/4/26', '3/4/2026']],
  [
    'amounts where one shows that commas part thousands',
    [...AMOUNTS, '0.125', '12,000 km', 'Total'],
    [
      ...['2 400.50', '1 277 850', '85 000', '-1 250', '$3 100', '1 250%'],
      ...['0.125', '12,000 km', 'Total'],
    ],
    [...AMOUNTS, '0.125', '12,000 km', 'Total'],
  ],
  ['amounts that no other tells', ['1,250', '950', '0.125']],
  [
    'what is more than an amount',
    [...AMOUNTS.slice(0, 1), '1,920 × 1,080', '11:52:14,199', '1:25,000'],
    ['2 400.50', '1,920 × 1,080', '11:52:14,199', '1:25,000'],
    [...AMOUNTS.slice(0, 1), '1,920 × 1,080', '11:52:14,199', '1:25,000'],
  ],
  ['rooms', ['101,102,103', '204,205', '1,250']],
  ...['0,125', '12,5 кг', '6 222,919', '80,443,8080'].map((other): (typeof CASES)[number] => [
    `amounts beside ${other}`,
    [...AMOUNTS, other],
  ]),
  ['points', ['1.277.850', '12.500', '192.168.100.200']],
]

// Days become "2026-03-04" in both languages, so one list serves both. Amounts need a third, since
// English keeps its commas.
it.each(CASES)('%s', (_name, cells, inRussian = cells, inEnglish = inRussian) => {
  // Without a second argument each text counts as its whole cell: "after 3/4/2026" stays for its
  // letters.
  const written = (locale: Locale) => cells.map(cell => standaloneWriter(cells, locale)(cell))
  expect(written('ru')).toEqual(inRussian)
  expect(written('en')).toEqual(inEnglish)
})
