/*
 * Runs extractPasteImageUrls over small pieces of HTML and compares the whole list, so the order
 * of first appearance counts too.
 */
import { expect, it } from 'vitest'
import { extractPasteImageUrls } from './paste-grant'

// The ">" in `alt` stands before `src`: a pattern that ended the tag there would lose the second
// address.
it.each([
  [
    'each address once',
    '<img src="https://a.b/1"><p><IMG alt=x src=\'https://a.b/1\'>',
    ['https://a.b/1'],
  ],
  ['decoded', '<img src="http://a.b/?x=1&amp;y=%20&#38;z">', ['http://a.b/?x=1&y=%20&z']],
  [
    'the real source of a picture that loads late',
    '<img data-src="https://a.b/late" alt="1 > 0" src="https://a.b/now">',
    ['https://a.b/late', 'https://a.b/now'],
  ],
  [
    'no local, inline or unquoted ones',
    '<img src="/a"><img src="data:image/png,x"><img src=http://a.b>',
    [],
  ],
  ['no other tags', '<a src="https://a.b"><imgx src="https://a.b">https://a.b', []],
])('takes %s', (_, html, urls) => {
  expect(extractPasteImageUrls(html)).toEqual(urls)
})
