// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { linkTarget } from './canvas-links'

// The fragment of an item's address is dropped, outer blanks are cut off and an inner one becomes
// %20. The last address is refused for its length.
it.each([
  ['zelkora://p1/note/plan#abcd', { kind: 'item', uri: 'zelkora://p1/note/plan' }],
  [' https://example.org/a b ', { kind: 'web', url: 'https://example.org/a%20b' }],
  ['javascript:alert(1)', null],
  ['file:///etc/passwd', null],
  ['//example.org', null],
  [`https://example.org/${'a'.repeat(2048)}`, null],
  [null, null],
])('%s', (link, target) => expect(linkTarget(link)).toEqual(target))
