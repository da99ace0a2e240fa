/*
 * Checks `holdsText` on pairs of HTML pages: each row gives a name, the whole, the part and
 * whether the whole holds it.
 */
import { expect, it } from 'vitest'
import { holdsText } from './holds-text'

// For "прив всем" in "приветствие всем", "всем" is found from the end, which leaves one gap where
// "приветствие" begins with "прив": true. With "прив все" neither word matches exactly, and only
// one may be half typed: false. "50" fails against "500" because a half word must consist of
// letters.
it.each([
  ['the beginning', '<p>купить хлеб</p><p>и сыр</p>', '<p>купить</p>', true],
  ['an empty paragraph', '<p>купить</p>', '<p>купить</p><p><br></p>', true],
  [
    'a word that was half typed, with more behind it',
    '<p>приветствие всем</p>',
    '<p>прив всем</p>',
    true,
  ],
  ['a number', '<p>цена 500</p>', '<p>цена 50</p>', false],
  ['two half words', '<p>приветствие всем</p>', '<p>прив все</p>', false],
  ['a word that is gone', '<p>купить сыр</p>', '<p>купить хлеб</p>', false],
  ['another order', '<p>хлеб и сыр</p>', '<p>сыр и хлеб</p>', false],
  ['a picture', '<p>море</p>', '<p>море</p><img src="zelkora://a">', false],
  ['the same picture', '<img src="zelkora://a"><p>море</p>', '<img src="zelkora://a">', true],
  ['a link', '<p>наш сайт</p>', '<p>наш <a href="https://a.b">сайт</a></p>', false],
  ['bold letters', '<p><b>наш</b> сайт</p>', '<p>наш <b>сайт</b></p>', false],
  [
    'a tick',
    '<ul><li data-checked="false"><p>хлеб</p></li></ul>',
    '<ul><li data-checked="true"><p>хлеб</p></li></ul>',
    false,
  ],
  [
    'code that somebody has written on',
    '<div data-source="a = &quot;1&quot;\nb"><span class="note-code">a = "1"\nb</span></div>',
    '<div data-source="a = &quot;1&quot;"><span class="note-code">a = "1"</span></div>',
    true,
  ],
  ['an embedded page', '<p>а</p>', '<div data-page="n_1"></div><p>а</p>', false],
])('knows whether a page holds %s', (_name, whole, part, expected) => {
  expect(holdsText(whole, part, 'html')).toBe(expected)
})
