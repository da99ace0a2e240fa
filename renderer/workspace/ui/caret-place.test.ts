/*
 * Checks placeBehind, which takes the shown text and the source before the caret, and answers with
 * an offset in that text and the whitespace missing from it.
 */
import { expect, it } from 'vitest'
import { placeBehind } from './caret-place'

// The caret stands at "|" in both forms.
it.each([
  ['inside of a word', 'Сме|та', 'Сме|та'],
  ['behind a sign', 'Раз.| Два', 'Раз.| Два'],
  ['in a heading and a list', '# Глава\n\n- раз\n- два|', 'Глава\nраз\nдва|'],
  ['on an empty line', 'раз\n|\nдва', 'раз\n|\nдва'],
  ['behind a space that must not break', 'раз\u00a0|два', 'раз |два'],
  ['before all words', '|# Глава', '|Глава'],
])('finds the same place %s', (_name, former, marked) => {
  const [before = ''] = former.split('|')
  // Nothing stands before the sign but text, so its index is also the offset once it is removed.
  const place = marked.indexOf('|')
  expect(placeBehind(marked.replace('|', ''), before)).toEqual({ place, lost: '' })
})

it.each([
  ['раз\n\n', 'раз', '\n\n'],
  ['раз\nдва ', 'раз\nдва', ' '],
  ['раз ', 'раз\nдва', ' '],
  ['раз\n\n', 'раз\nдва', ''],
])('tells what is missing where %j went on', (before, text, lost) => {
  expect(placeBehind(text, before).lost).toBe(lost)
})
