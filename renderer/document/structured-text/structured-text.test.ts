// @vitest-environment jsdom
import { describe, expect, it } from 'vitest'
import { prettyPrintStructured } from './index'

/**
 * Reduces a result to one comparable value: the printed string on success, or an object with just
 * the error, so a refusal can't pass for printed text.
 */
const print = (text: string, language: 'json' | 'xml') => {
  const result = prettyPrintStructured(text, language)
  return result.ok ? result.text : { error: result.error }
}

describe('JSON', () => {
  // The long number row holds values that a JavaScript number can't carry: 12345678901234567890
  // would lose digits and 1e400 would become Infinity, so the digits have to come out as written.
  it.each([
    [
      'an order',
      '{"б":[1,{}],"2":null,"1":[]}',
      '{\n  "1": [],\n  "2": null,\n  "б": [\n    1,\n    {}\n  ]\n}',
    ],
    ['a long number', '[12345678901234567890, 1e400]', '[\n  12345678901234567890,\n  1e400\n]'],
    ['signs in a string', '["a, \\"b\\": {’}\\u0041"]', '[\n  "a, \\"b\\": {’}\\u0041"\n]'],
    ['typographic quotes', '{“а”: 1}', '{\n  "а": 1\n}'],
    ['a bare value', ' null ', 'null'],
    ['nothing', ' \n', ''],
  ])('prints %s', (_name, text, printed) => expect(print(text, 'json')).toBe(printed))

  // The second text is two complete values one after the other. Printing just the first would lose
  // the rest, so the whole text is refused.
  it('leaves a text alone of which only a part is JSON', () => {
    expect(print('{"a": [1, 2], oops}', 'json')).toEqual({ error: 'Некорректный JSON' })
    expect(print('{"a": 1}\n{"b": 2}', 'json')).toEqual({ error: 'Некорректный JSON' })
  })
})

describe('XML', () => {
  // The line break in the attribute must stay "&#10;", since a raw one would be read back as a
  // space. The broken row has an unquoted attribute, which no XML parser accepts.
  it.each([
    [
      'a document with all that surrounds its root',
      '<?xml version="1.0"?><!-- а --><а б="1&#10;2"><в/><г> д &amp; </г><![CDATA[ <е> ]]></а><!-- ё -->',
      '<?xml version="1.0"?><!-- а -->\n<а б="1&#10;2">\n  <в />\n  <г>д &amp;</г>\n  <![CDATA[ <е> ]]>\n</а>\n<!-- ё -->',
    ],
    ['a fragment', '<a>1</a><b><c/></b>', '<a>1</a>\n<b>\n  <c />\n</b>'],
    [
      'broken markup, without a change to it',
      '<a x=1><b>т > "</b><c></c><br></a>',
      '<a x=1>\n  <b>т > "</b>\n  <c></c>\n  <br>\n  </a>',
    ],
  ])('prints %s', (_name, text, printed) => expect(print(text, 'xml')).toBe(printed))

  it('says what is wrong with a text that is none', () => {
    expect(print('просто текст', 'xml')).toEqual({ error: expect.stringMatching(/./) })
  })
})
