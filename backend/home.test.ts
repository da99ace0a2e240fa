/*
 * Checks that shownFolder shortens a path inside the home folder, but not a neighbour's that
 * merely begins alike.
 */
import { homedir } from 'node:os'
import { expect, it } from 'vitest'
import { shownFolder } from './home'

it.each([
  ['what the user has as his own', `${homedir()}/Zelkora`, '~/Zelkora'],
  ['a neighbour of his folder', `${homedir()}-2/Zelkora`, `${homedir()}-2/Zelkora`],
])('names %s', (_name, path, expected) => {
  expect(shownFolder(path)).toBe(expected)
})
