// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { prettyPrintStructured } from './pretty-print'

const print = (text: string) => {
  const result = prettyPrintStructured(text, 'xml')
  return result.ok ? result.text : { error: result.error }
}

it.each([
  [
    'a document with all that surrounds its root',
    '<?xml version="1.0"?><!-- а --><а б="1&#10;2" в = \'"\'><в/><г> д > &amp; </г></а><!-- ё -->',
    '<?xml version="1.0"?><!-- а -->\n<а б="1&#10;2" в="&quot;">\n  <в />\n  <г>д &gt; &amp;</г>\n</а>\n<!-- ё -->',
  ],
  [
    'names that the document type gives',
    '<!DOCTYPE a [<!ENTITY b "x">]><a><c></c><d>&b;&#160;</d></a>',
    '<!DOCTYPE a [<!ENTITY b "x">]>\n<a>\n  <c />\n  <d>&b;&#160;</d>\n</a>',
  ],
  ['a fragment', '<a>1</a><b><c/></b>', '<a>1</a>\n<b>\n  <c />\n</b>'],
  [
    'broken markup, without a change to it',
    '<a x=1><b>т > "</b><c></c><br></a>',
    '<a x=1>\n  <b>т > "</b>\n  <c></c>\n  <br>\n  </a>',
  ],
])('prints %s', (_name, text, printed) => expect(print(text)).toBe(printed))

it('says what is wrong with a text that is none', () => {
  expect(print('просто текст')).toEqual({ error: expect.stringMatching(/./) })
})
