import { expect, it } from 'vitest'
import { standaloneWriter } from './standalone-cells'

const AMOUNTS = ['2,400.50', '1,277,850', '85,000', '-1,250', '$3,100', '90,000\n950', '1,250%']

// The cells of a table, and what is written there. The same where nothing is.
const CASES: [name: string, cells: string[], inRussian?: string[], inEnglish?: string[]][] = [
  [
    'days where one shows that the month comes first',
    ['12/31/2025', '3/4/2026 3:00 PM', 'Sun 2/1/2026', '1/5/2026–1/9/2026', 'after 3/4/2026'],
    [
      '2025-12-31',
      '2026-03-04 3:00 PM',
      'Sun 2026-02-01',
      '2026-01-05–2026-01-09',
      'after 3/4/2026',
    ],
  ],
  ['days that no other tells', ['3/4/2026', '1/5/2026']],
  ['a slip among days', ['12/31/2025', '3/4/2026', '31/12/2025']],
  ['the days of a plan', ['7/14/30', '3/4/26', '3/4/2026']],
  [
    'amounts where one shows that commas part thousands',
    [...AMOUNTS, '0.125', '12,000 km', 'Total'],
    [
      ...['2 400.50', '1 277 850', '85 000', '-1 250', '$3 100', '90 000\n950', '1 250%'],
      ...['0.125', '12,000 km', 'Total'],
    ],
    [...AMOUNTS, '0.125', '12,000 km', 'Total'],
  ],
  ['amounts that no other tells', ['1,250', '950', '0.125']],
  ...['0,125', '12,5 кг', '80,443,8080'].map((other): (typeof CASES)[number] => [
    `amounts beside ${other}`,
    [...AMOUNTS, other],
  ]),
  ['points', ['1.277.850', '12.500', '192.168.100.200']],
]

it.each(CASES)('%s', (_name, cells, inRussian = cells, inEnglish = inRussian) => {
  expect(cells.map(cell => standaloneWriter(cells, 'ru')(cell))).toEqual(inRussian)
  expect(cells.map(cell => standaloneWriter(cells, 'en')(cell))).toEqual(inEnglish)
})
