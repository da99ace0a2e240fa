/*
 * Checks which lines count as headings, where they begin and where the scan stops.
 */
import { expect, it } from 'vitest'
import { buildMarkdownOutline } from './markdown-outline'

// An empty second value means no heading. The fence cases show that a closing run needs the same
// sign, at least the opening length and nothing but blanks after it.
it.each([
  ['# Title', '1 Title'],
  ['   ### Deep ###', '3 Deep'],
  ['## Title#', '2 Title#'],
  ['#Title', ''],
  ['####### Seven', ''],
  ['    # Code', ''],
  ['#', ''],
  ['## ##', ''],
  ['```\n# a\n```js\n# b\n```\n# c', '1 c'],
  ['````\n```\n# a\n````\n# b', '1 b'],
  ['~~~\n```\n# a\n~~~~ \n# b', '1 b'],
  ['```\n# a', ''],
])('finds the headings of %j', (source, found) => {
  const entries = buildMarkdownOutline(source)
  expect(entries.map(({ level, text }) => `${level} ${text}`).join()).toBe(found)
})

it('tells where each heading begins, and stops in very long texts', () => {
  // The offset counts both characters of the line break: three for "# A" and two for the break
  // give 5.
  expect(buildMarkdownOutline('# A\r\n# B')).toEqual([
    { level: 1, text: 'A', offset: 0 },
    { level: 1, text: 'B', offset: 5 },
  ])
  expect(buildMarkdownOutline('# A\n'.repeat(501))).toHaveLength(500)
  expect(buildMarkdownOutline(`${'\n'.repeat(19_999)}# A\n# B`)).toHaveLength(1)
})
