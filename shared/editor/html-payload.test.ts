/*
 * Checks the two questions asked of pasted HTML: whether it holds anything, and whether it is one
 * item link and nothing else. Both tables run on a single jsdom parser, since the functions take
 * theirs as an argument.
 */
import { JSDOM } from 'jsdom'
import { expect, it } from 'vitest'
import { hasSignificantContent, parseHtmlPayload, zelkoraRefFromHtmlPayload } from './html-payload'

/**
 * The inner `new` builds the window, the outer one its DOMParser.
 */
const parser = new new JSDOM().window.DOMParser()

// An element outside the neutral wrappers counts even without text, so `<img>` and `<x-y>` give
// true.
it.each([
  ['<div><span>&nbsp; </span><br><o:p></o:p></div>', false],
  ['<div><style>p { color: red }</style><script>a</script></div>', false],
  ['<div><img></div>', true],
  ['<x-y></x-y>', true],
  ['<p>a</p>', true],
])('whether %s holds anything', (html, answer) =>
  expect(hasSignificantContent(parseHtmlPayload(html, parser).body)).toBe(answer),
)

/**
 * The upper-case scheme must match and come back unchanged.
 */
const ref = 'ZELKORA://p/note/s#abcd'
const link = `<a href="${ref}"><b>Страница</b></a>`
it.each([
  [
    'one item link',
    `<meta charset="utf-8"><p><span>${link}</span>&nbsp;</p>`,
    { state: 'ref', ref },
  ],
  ['a web link', '<a href="https://example.org">a &amp; b</a>', { state: 'none' }],
  ['two links', link + link, { state: 'dirty' }],
  ['a picture beside it', `${link}<img>`, { state: 'dirty' }],
  ['words beside it', `см. ${link}`, { state: 'dirty' }],
  ['a picture inside it', `<a href="${ref}">a<img></a>`, { state: 'dirty' }],
  ['a link without words', `<a href="${ref}">&nbsp;</a>`, { state: 'dirty' }],
  ['a broken address', '<a href="zelkora://p/note">a</a>', { state: 'dirty' }],
])('recognises %s', (_name, html, found) =>
  expect(zelkoraRefFromHtmlPayload(html, parser)).toEqual(found),
)
