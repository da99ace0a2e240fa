/*
 * Checks the icon catalogue's own consistency, then its search, its reading of stored names and
 * its labels.
 */
import { expect, it } from 'vitest'
import {
  ALL_ICON_NAMES,
  formatIconLabel,
  ICON_KEYWORDS,
  ICON_NAME_SET,
  normalizeIconName,
  searchIcons,
} from './icon-catalog'

it('holds each icon once, and search words only for icons it has', () => {
  // A set drops repeats, so the sizes agree only if no name is listed twice.
  expect(ICON_NAME_SET.size).toBe(ALL_ICON_NAMES.length)
  expect(Object.keys(ICON_KEYWORDS).filter(name => !ICON_NAME_SET.has(name))).toEqual([])
})

it.each([
  ['ZAP', { status: ['Zap'] }],
  // By its words alone.
  [' работа ', { status: ['LoaderCircle'], people: ['Briefcase'] }],
  ['ничего такого', {}],
])('finds icons for %j', (query, found) => {
  const groups = searchIcons(query).map(group => [group.id, group.icons])
  // Compared as an object, so the order of groups is not tested, but a group without hits must be
  // absent.
  expect(Object.fromEntries(groups)).toEqual(found)
})

it('takes a stored name only as it is spelled', () => {
  expect([' Flag ', 'flag', '', null].map(normalizeIconName)).toEqual([
    'Flag',
    undefined,
    undefined,
    undefined,
  ])
})

// A digit starts no new word.
it('reads names aloud', () => {
  expect(['CircleCheckBig', 'BarChart2', 'Grid2x2'].map(formatIconLabel)).toEqual([
    'Circle Check Big',
    'Bar Chart2',
    'Grid2x2',
  ])
})
