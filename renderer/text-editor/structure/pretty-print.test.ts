// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { formatXml, minifyXml } from '../../../shared/code/structured/xml-tools'
import { randomOf } from '../../../shared/editor/testing'
import { prettyPrintStructured } from './pretty-print'

/**
 * A failed print comes back as an object, which can never equal an expected string, and its
 * message shows up in the report.
 */
const print = (text: string) => {
  const result = prettyPrintStructured(text, 'xml')
  return result.ok ? result.text : { error: result.error }
}

// The fragment has two roots and parses only inside a root put around it. The broken markup parses
// in neither way, since `x=1` has no quotes, so it gets the printer that leaves `<c></c>` as
// written, where the document type case turns it into `<c />`.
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

it('formatting and minifying XML change no name, no value and no word', () => {
  for (let seed = 1; seed <= 400; seed++) {
    const text = randomXml(randomOf(seed))
    const content = contentOf(text)
    for (const result of [print(text), formatXml(text), minifyXml(text)]) {
      // The source stands on both sides, so a failure shows the document that caused it. An error
      // object from `print` becomes "[object Object]", which is no XML and fails in `contentOf`.
      expect([text, contentOf(String(result))]).toEqual([text, content])
    }
  }
})

function randomXml(random: () => number): string {
  const pick = <T>(of: readonly T[]): T => of[Math.floor(random() * of.length)]!
  const some = (most: number, make: () => string) =>
    Array.from({ length: Math.floor(random() * (most + 1)) }, make).join('')
  // A raw tab in an attribute is read as a space while `&#10;` stays a line break, so a printer
  // may not swap a reference for its character.
  const value = () => some(3, () => pick(['а', ' ', '&lt;', '&amp;', '&#10;', '>', '&quot;', '\t']))
  // Each value ends in the quote that does not enclose it: whoever changes the enclosing quotes
  // must escape this one.
  const attribute = (name: string) => pick([` ${name}="${value()}'"`, `\n ${name} = '${value()}"'`])
  const element = (depth: number): string => {
    const name = pick(['a', 'b:c', 'имя.1'])
    const space = random() < 0.1 ? ' xml:space="preserve"' : ''
    const head = name + pick(['', attribute('x'), attribute('x') + attribute('y')]) + space
    // Elements at depth 4 get content only, which ends the recursion.
    const inner = some(4, () => (depth < 4 && random() < 0.5 ? element(depth + 1) : content()))
    return pick([`<${head}/>`, `<${head}>${inner}</${name} >`, `<${head}>${inner}</${name}>`])
  }
  // Markup inside a comment or CDATA must stay text, and a no-break space is no blank to XML.
  const content = () =>
    pick([
      ...['слово', ' ', '\n  ', ' два слова ', '\u00a0', '&amp;', '&#160;', '1 > 0', '"'],
      ...['<!-- > <b> -->', '<![CDATA[ <b> ]]>', '<![CDATA[]]>', '<?p a="?" ?>'],
    ])
  const around = () => pick(['', '\n', '<!-- а -->', '<?p?>'])
  // The XML declaration may stand only at the very start, so everything else follows it. `xmlns:b`
  // binds the prefix of `b:c`, without which the parser would refuse the text.
  return `${pick(['', '<?xml version="1.0"?>'])}${around()}<r xmlns:b="u">${some(4, () => element(0))}</r>${around()}`
}

// All that a reader gets to see. Blanks count only among words.
function contentOf(text: string): unknown {
  const tree = new DOMParser().parseFromString(text, 'text/xml')
  // The parser does not throw on broken XML but returns a tree with a `parsererror` element in it.
  expect([text, tree.getElementsByTagName('parsererror')]).toHaveProperty('1.length', 0)
  return partsOf(tree)
}

function partsOf(node: Node): unknown[] {
  const children = [...node.childNodes]
  const isText = (each: Node | undefined) => each?.nodeType === Node.TEXT_NODE
  // The class lists XML's four blanks, as `\s` would take a no-break space for one too.
  const hasWords = children.some(each => isText(each) && /[^ \t\r\n]/.test(each.nodeValue ?? ''))
  // In `<a> <b/> </a>` both blanks are dropped, as no text beside them has words. In `<a>x
  // <b/></a>` the text stays "x ", since only the outer ends of the children are trimmed.
  return children.flatMap((each, at): unknown[] => {
    if (isText(each)) {
      let words = each.nodeValue ?? ''
      if (at === 0) words = words.replace(/^[ \t\r\n]+/, '')
      if (at === children.length - 1) words = words.replace(/[ \t\r\n]+$/, '')
      return hasWords && words ? [words] : []
    }
    const attributes =
      each instanceof Element ? [...each.attributes].map(({ name, value }) => [name, value]) : []
    return [[each.nodeName, each.nodeValue, attributes, partsOf(each)]]
  })
}
