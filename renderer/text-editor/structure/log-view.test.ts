// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { viewOf } from '../editor/testing'
import {
  applyLogFilter,
  compileLogFilter,
  countLogFilterMatches,
  goToShownLine,
  type LogFilter,
  shouldDimLogLine,
} from './log-filter'
import { buildTimestampTooltip, formatLogDelta, parseLogTimestamp } from './log-time'
import { logHighlightExtension } from './log-view'

/**
 * The levels are info, error, none, warn and none. The last line contains a searched word but has
 * no level, which tells the two parts of a filter apart.
 */
const LOG = [
  '2024-01-02 10:00:00 INFO start',
  '10:00:01 ERROR disk [sda]',
  '    at main',
  'WARNING low space',
  'disk checked',
]

it.each<[string, LogFilter, number[]]>([
  ['no filter', { levels: [] }, [1, 2, 3, 4, 5]],
  ['blanks', { levels: [], query: '  ' }, [1, 2, 3, 4, 5]],
  ['levels', { levels: ['error', 'warn'] }, [2, 4]],
  ['an expression in any case', { levels: [], query: ' DISK|space$ ' }, [2, 4, 5]],
  ['what is no expression', { levels: [], query: '[SDA' }, [2]],
  ['both', { levels: ['warn'], query: 'disk' }, []],
])('%s leaves these lines in sight', (_name, filter, shown) => {
  const compiled = compileLogFilter(filter)
  // Written by hand, so that dimming is tested without analyzeLogLine. The count below finds the
  // levels itself and must come to the same number.
  const levels = ['info', 'error', null, 'warn', null] as const
  const left = LOG.flatMap((line, at) =>
    shouldDimLogLine(line, levels[at] ?? null, compiled) ? [] : at + 1,
  )
  expect(left).toEqual(shown)
  expect(countLogFilterMatches(LOG, filter)).toMatchObject({ shown: shown.length, total: 5 })
})

it('counts levels among the lines that the query finds, whatever levels are chosen', () => {
  const filter: LogFilter = { levels: ['debug'], query: 'disk' }
  expect(countLogFilterMatches(LOG, filter).levels).toEqual({
    error: 1,
    warn: 0,
    info: 0,
    debug: 0,
  })
})

it('draws levels and times, and dims what the filter leaves out', () => {
  const view = viewOf({ doc: LOG.join('\n'), extensions: logHighlightExtension() })
  // Cuts off `cm-line` and the blank after it, eight characters, which leaves an empty string for
  // a line without a class of its own.
  const lines = () =>
    Array.from(view.contentDOM.querySelectorAll('.cm-line'), line => line.className.slice(8))
  const marked = (name: string) =>
    Array.from(view.contentDOM.querySelectorAll(`.cm-log-${name}`), mark => mark.textContent)

  expect(lines()).toEqual(['', 'cm-log-line-error', '', 'cm-log-line-warn', ''])
  expect(marked('ts')).toEqual(['2024-01-02 10:00:00', '10:00:01'])
  expect([marked('error'), marked('warn'), marked('info')]).toEqual([
    ['ERROR'],
    ['WARNING'],
    ['INFO'],
  ])

  applyLogFilter(view, { levels: ['warn'] })
  const dim = 'cm-log-dim'
  expect(lines()).toEqual([dim, dim, dim, 'cm-log-line-warn', dim])
  expect(marked('error')).toEqual(['ERROR'])
  view.destroy()
})

it('goes to the lines that are in sight, and from the last one to the first', () => {
  const view = viewOf({ doc: LOG.join('\n') })
  // The calls share one view, so each starts from the line where the last one ended. The filter is
  // passed in directly, so this view needs no log extension.
  const goTo = (filter: LogFilter, direction: 1 | -1) => {
    goToShownLine(view, filter, direction)
    return view.state.doc.lineAt(view.state.selection.main.head).number
  }
  const disk = { levels: [], query: 'disk' }
  expect([1, 1, 1, -1, -1].map(way => goTo(disk, way as 1 | -1))).toEqual([2, 5, 2, 5, 2])
  expect(goTo({ levels: ['warn'] }, 1)).toBe(4)
  expect(goTo({ levels: ['debug'] }, 1)).toBe(4)
})

describe('times', () => {
  const at = (text: string) => parseLogTimestamp(text)!
  const rows = (now: string, before: string) => buildTimestampTooltip(at(now), at(before), 'ru')

  // An offset of −0030 moves 10:00 to 10:30 UTC. The stamp without a zone is compared with a local
  // Date, so the case holds wherever the test runs. A time of day counts from midnight: 10 hours
  // and 1.5 s are 36,001,500 ms.
  it.each([
    ['2024-01-02T10:00:00.5+03:00', Date.UTC(2024, 0, 2, 7, 0, 0, 500)],
    ['2024-01-02 10:00:00,123456-0030', Date.UTC(2024, 0, 2, 10, 30, 0, 123)],
    ['2024-01-02 10:00:00', new Date(2024, 0, 2, 10).getTime()],
    ['10:00:01.5', 36_001_500],
    ['Feb  9 10:00:00', Date.UTC(2000, 1, 9, 10)],
    ['Foo 9 10:00:00', undefined],
  ])('reads %s', (text, epochMs) => expect(parseLogTimestamp(text)?.epochMs).toBe(epochMs))

  // 7,500,000 ms are 7500 s or 125 min, hence 2 h 5 min.
  it.each([
    [0, '+0 мс', '+0 ms'],
    [1500, '+1,5 с', '+1.5 s'],
    [-61_000, '−1 мин 1 с', '−1 min 1 s'],
    [7_500_000, '+2 ч 5 мин', '+2 h 5 min'],
  ])('tells %i ms', (ms, ru, en) => {
    expect([formatLogDelta(ms, 'ru'), formatLogDelta(ms, 'en')]).toEqual([ru, en])
  })

  it('tells the time here, and how long it is since the stamp before', () => {
    // Both stamps name the same instant in different zones, so the difference is 0. The pattern
    // leaves day and hour partly open, because they depend on the zone of the machine.
    expect(rows('2024-01-02T10:00:00Z', '2024-01-02T13:00:00+03:00')).toEqual([
      expect.stringMatching(/^местное время: 0\d\.01\.2024, \d\d:\d\d:00$/),
      '+0 мс от предыдущей видимой метки',
    ])
    expect(rows('00:00:01', '23:59:59')).toEqual(['+2 с от предыдущей видимой метки'])
    // A syslog stamp has no full date, and its kind differs from that of the other, so neither row
    // is made.
    expect(rows('Feb 9 10:00:00', '10:00:00')).toEqual([])
  })
})
