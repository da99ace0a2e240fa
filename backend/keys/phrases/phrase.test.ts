/*
 * Checks that both word lists give each word its full randomness, and that habits of typing do not
 * change what a phrase means.
 */
import { expect, test } from 'vitest'
import { ENGLISH_WORDS } from './english-words'
import { makePhrase, phraseText } from './phrase'
import { RUSSIAN_WORDS } from './russian-words'

test.each([
  ['ru', RUSSIAN_WORDS],
  ['en', ENGLISH_WORDS],
] as const)('a phrase in %s has 11 random bits a word', (locale, words) => {
  // 2048 is 2 ** 11. Counting after phraseText also catches two words that differ in the list but
  // mean the same once typed.
  expect(new Set(words.map(phraseText)).size).toBe(2048)
  const phrase = makePhrase(12, locale).split(' ')
  expect(phrase).toHaveLength(12)
  expect(words).toEqual(expect.arrayContaining(phrase))
})

test.each([
  '  Ёлка\nдом\t  ЛЁД ',
  'Ёлка, дом, лёд.',
  '1. елка\n2. дом\n3. лед',
  '1)елка 2)дом 3)лед',
])('a phrase is the same typed as "%s"', typed => expect(phraseText(typed)).toBe('елка дом лед'))
