import { expect, it } from 'vitest'
import { randomOf } from '../../editor/testing'
import { t } from '../../translate'
import { joinXmlParts, splitXmlDocumentPrefix } from './xml-prolog'
import { tokenizeXml } from './xml-tokens'
import { formatXml, locateXmlError, minifyXml } from './xml-tools'

it.each([
  ['nesting', '<a><b>1</b> <c/><d></d></a>', '<a>\n  <b>1</b>\n  <c/>\n  <d></d>\n</a>'],
  [
    'a comment of several lines',
    '<a><!-- 1\n 2 --><b/></a>',
    '<a>\n  <!-- 1\n 2 -->\n  <b/>\n</a>',
  ],
  [
    'a document type with brackets',
    '<!DOCTYPE a [<!-- ]> --><!ENTITY b "]>">]><a/>',
    '<!DOCTYPE a [<!-- ]> --><!ENTITY b "]>">]>\n<a/>',
  ],
  ['a sign in quotes', `<a b=">" c='"/>'>\n 1 </a>`, `<a b=">" c='"/>'>1</a>`],
  [
    'words beside tags',
    '<a><p>one<b>1</b>, <i>2</i></p> <p/></a>',
    '<a>\n  <p>one<b>1</b>, <i>2</i></p>\n  <p/>\n</a>',
  ],
  ['raw data', '<a><b><![CDATA[ 1 ]]></b></a>', '<a>\n  <b><![CDATA[ 1 ]]></b>\n</a>'],
  [
    'white space that was asked for',
    '<a><b xml:space="preserve"> <c/> </b></a>',
    '<a>\n  <b xml:space="preserve"> <c/> </b>\n</a>',
  ],
  ['a no-break space', '<a>\u00a0</a>', '<a>\u00a0</a>'],
  ['broken markup', '</b><a>1', '</b>\n<a>\n  1'],
  ['nothing', ' \n', ''],
])('formats %s', (_name, text, formatted) => {
  expect(formatXml(text)).toBe(formatted)
  expect(formatXml(formatted)).toBe(formatted)
})

const partsOf = (text: string) => tokenizeXml(text).map(({ raw }) => raw.trim())

it('keeps every tag and word of any text, broken or not', () => {
  const parts = [
    '<a>',
    '</a>',
    '<b c="> ">',
    '</b>',
    '<d/>',
    'слово',
    '\u00a0',
    ' ',
    '\n  ',
    '&lt;',
  ]
  const others = ['<!-- > -->', '<![CDATA[ < ]]>', '<?e f?>', '<', '>', '"', '<!G', ']', '-->']
  for (let seed = 1; seed <= 3000; seed++) {
    const random = randomOf(seed)
    const pick = (from: string[]) => from[Math.floor(random() * from.length)]
    const text = Array.from({ length: 12 }, () => pick(random() < 0.8 ? parts : others)).join('')
    const tokens = partsOf(text)
    for (const tool of [formatXml, minifyXml]) {
      const result = tool(text)
      expect([text, partsOf(result)]).toEqual([text, tokens])
    }
  }
})

it.each([
  [' <a>\n  <b> 1 </b>\n  <c> </c>\n</a>\n', '<a><b> 1 </b><c></c></a>'],
  ['<a> <![CDATA[> <]]> <!-- > < --> </a>', '<a> <![CDATA[> <]]> <!-- > < --> </a>'],
  ['<!-- > < --> <a> 1 > <b/> </a>', '<!-- > < --><a> 1 > <b/> </a>'],
  [' \n', ''],
])('minifies %j', (text, minified) => expect(minifyXml(text)).toBe(minified))

it.each([
  ['<a><!-- </b> --><b/><c>1</c></a>', null],
  ['<a></a></b><c>', 'лишний закрывающий тег </b>: </b>'],
  ['<a><b></B></a>', 'ожидался </b>, найден </B>: </B>'],
  ['<a><b x="1">', 'незакрытый тег <b>: <b x="1">'],
])('tells what does not nest in %j', (text, expected) => {
  const error = locateXmlError(text, (key, params) => t('ru', key, params))
  expect(error && `${error.message}: ${text.slice(error.from, error.to)}`).toBe(expected)
})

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
  expect(joinXmlParts(' \n', ' <a/> ')).toBe('<a/>')
})
