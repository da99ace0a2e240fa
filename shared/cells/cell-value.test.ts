/*
 * Runs a table of cell texts through `readCellValue`, once as Russian and once as English.
 * `meaning` reduces a reading to a plain number, a date string or null, so that a row can state
 * what it expects in one word. The other fields of a reading, such as `currency` or `first`, are
 * not looked at here.
 */
import { expect, it } from 'vitest'
import type { Locale } from '../settings/record'
import { readCellValue } from './cell-value'

// A number, a day with its time, or none.
type Meaning = number | string | null

/**
 * "05.01.2026, 15:30" is read as day 20458 and a time of 55800 / 86400, about 0.6458. Their sum in
 * milliseconds gives "2026-01-05T15:30" once the seconds are cut off.
 */
function meaning(text: string, locale: Locale): Meaning {
  const written = readCellValue(text, locale)
  // An unreadable text has no kind either, so it leaves here as null, while an amount of 0 stays
  // 0.
  if (written?.kind !== 'day') return written?.value ?? null
  // The part of a day is seldom exact in binary, and a Date cuts off broken milliseconds; without
  // rounding 15:30 could turn into 15:29.
  const moment = new Date(
    Math.round((written.day + (written.time ?? 0)) * 86_400_000),
  ).toISOString()
  // Compared with null, because midnight is the time 0 and still has to be shown.
  return written.time === null ? moment.slice(0, 10) : moment.slice(0, 16)
}

// The same in both languages, unless there is a third column.
const CASES: [text: string, inRussian: Meaning, inEnglish?: Meaning][] = [
  ['42', 42],
  ['-42', -42],
  // The true minus, a dash, and a hyphen that doesn't break.
  ['\u2212500', -500],
  ['\u2013 500', -500],
  ['\u2011500', -500],
  ['+500', 500],
  ['--5', null],
  ['500-', null],
  ['(500)', null],
  ['12,5', 12.5],
  ['12.50', 12.5],
  ['.5', 0.5],
  ['5.', null],
  ['0,345', 0.345],
  ['12,345', 12.345, 12345],
  ['12.345', 12.345],
  ['1,234,567', null, 1234567],
  ['1,234.5', 1234.5],
  ['1.234,5', 1234.5],
  ['192.168.100.200', null],
  // Most prices have no thousandths.
  ['1.250 €', 1250],
  ['45.500 TND', 45.5],
  ['$12,345', 12345],
  ['1.234.567 руб.', 1234567],
  ['0,125 €', 0.125],
  ['1250,125 €', 1250.125],
  // Blanks that break, that don't, and narrow ones.
  ['1 234,50', 1234.5],
  ['1\u00a0234\u00a0567', 1234567],
  ['1\u202f234.5', 1234.5],
  ['12 34', null],
  ['10\n200', null],
  ['8 900 123-45-67', null],
  ['8 900 123 45 67', null],
  ['+79001234567', null],
  ['+48 601 234 567', null],
  ['4276 3800 1234 5678', null],
  ['007', 7],
  ['1,5E-05', 0.000015],
  ['1.5E7', 15_000_000],
  ['12E5', null],
  ['\u22121 234,50 ₽', -1234.5],
  ['$1,234.50', 1234.5],
  ['-$5', -5],
  ['€ -5', -5],
  ['$(1 234,50)', -1234.5],
  ['$ (5.50) ', -5.5],
  ['$(5', null],
  ['(300.00)', -300],
  ['(1 200,00)', -1200],
  ['($5)', -5],
  ['(-5.00)', null],
  ['USD 5', 5],
  ['500 RUB', 500],
  ['500 PCS', null],
  ['500 руб.', 500],
  ['1 рубль', 1],
  ['5 000 рублей', 5000],
  ['5 тыс. ₽', null],
  ['5 $ 6', null],
  ['50%', 50],
  ['12,5\u00a0%', 12.5],
  ['01.05', null],
  ['15.05', 15.05],
  ['5.1.2026', '2026-01-05'],
  ['05.01.26', '2026-01-05'],
  ['05.01.29', '2029-01-05'],
  ['05.01.45', '1945-01-05'],
  ['1.2.10', null],
  ['2026-01-05', '2026-01-05'],
  ['7758-11-4', null],
  ['2026-01-05T15:30', '2026-01-05T15:30'],
  ['1/5/2026', '2026-05-01'],
  ['5/13/2026', '2026-05-13'],
  ['12-31-2025', '2025-12-31'],
  ['13.31.2025', null],
  ['31.02.2026', null],
  ['5 января 2026 г.', '2026-01-05'],
  ['5 янв. 2026', '2026-01-05'],
  ['January 5, 2026', '2026-01-05'],
  ['5 January 2026', '2026-01-05'],
  ['5-Jan-26', '2026-01-05'],
  ['пн, 05.01.2026', '2026-01-05'],
  ['Monday, January 05, 2026', '2026-01-05'],
  ['Москва, 5 января 2026 г.', null],
  ['5 бананов 2026', null],
  ['05.01.2026, 15:30', '2026-01-05T15:30'],
  ['1/5/2026, 3:30 PM', '2026-05-01T15:30'],
  ['05.01.2026 25:00', null],
  ['12:30', null],
  ['01.05.2026–10.05.2026', null],
  ['', null],
  ['Ильин', null],
]

// The default applies where a row has no third entry. The test's title names the Russian reading,
// also when the English one fails.
it.each(CASES)('"%s" says %s', (text, inRussian, inEnglish = inRussian) => {
  // `toBe` allows no rounding error, so a number must be the very one that the row's literal
  // gives.
  expect(meaning(text, 'ru')).toBe(inRussian)
  expect(meaning(text, 'en')).toBe(inEnglish)
})
