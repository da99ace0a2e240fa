/*
 * Checks that a text is split right before its root element and joined again, and how attribute
 * values are escaped.
 */
import { expect, it } from 'vitest'
import { escapeAttr, joinXmlParts, splitXmlDocumentPrefix } from './xml-helpers'

// In the last row a "<" before a blank starts no element, so even the declaration stays in the
// body.
it.each([
  ['a declaration and a comment', '<?xml version="1.0"?>\n<!-- x -->\n', '<root a="1"/>'],
  ['a tag inside a comment', '<!-- <b>x</b> -->', '<root></root>'],
  ['tags inside a document type', '<!DOCTYPE a [<!ENTITY b "<i>x</i>">]>\n', '<a>&b;</a>'],
  ['a Cyrillic root', '<?xml version="1.0"?>', '<Файл.1><item/></Файл.1>'],
  ['no element', '', '<?xml version="1.0"?> a < b'],
])('splits what stands before the root: %s', (_name, prefix, body) =>
  expect(splitXmlDocumentPrefix(prefix + body)).toEqual({ prefix, body }),
)

it('joins the parts again', () => {
  expect(joinXmlParts('<?xml?> \n\n', ' <a/>\n')).toBe('<?xml?>\n<a/>')
  // A prefix of nothing but blanks is dropped, and no line break is left for it.
  expect(joinXmlParts(' \n', ' <a/> ')).toBe('<a/>')
})

it('keeps quotes and line breaks of an attribute', () => {
  expect(escapeAttr('a "b" & <c>\r\n\td')).toBe('a &quot;b&quot; &amp; &lt;c>&#13;&#10;&#9;d')
})
