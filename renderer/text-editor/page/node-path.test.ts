/*
 * Checks nodePathAt against small JSON and XML texts with a marked caret, and against one text
 * that is over the size cap.
 */
import { json } from '@codemirror/lang-json'
import { xml } from '@codemirror/lang-xml'
import { ensureSyntaxTree } from '@codemirror/language'
import { EditorState } from '@codemirror/state'
import { expect, it } from 'vitest'
import { NODE_PATH_MAX_CHARS, nodePathAt } from './node-path'

// "|" is the caret.
function pathAt(marked: string, language: 'json' | 'xml') {
  const position = marked.indexOf('|')
  const doc = marked.replace('|', '')
  const state = EditorState.create({ doc, extensions: { json, xml }[language]() })
  // However busy the machine is.
  ensureSyntaxTree(state, doc.length, 60_000)
  return nodePathAt(state, position, language)?.copy ?? null
}

// The first case has a single segment, `.a`, and so no path. The others reach two or more, with
// keys that need brackets, escapes or decoding.
it.each([
  ['{"a": |1}', null],
  ['{"a": {"b": [1, |2]}}', '$.a.b[1]'],
  ['[{"name": "а|б"}]', '$[0].name'],
  ['{"my key": {"x": 1|}}', "$['my key'].x"],
  ['{"a": {"it\'s": 1|}}', "$.a['it\\'s']"],
  ['{"a": {"": 1|}}', "$.a['']"],
  ['{"a": {"\\u0431": 1|}}', '$.a.б'],
  ['{"a": {"b"|: 1}}', '$.a.b'],
])('%s lies at %s', (text, path) => expect(pathAt(text, 'json')).toBe(path))

// A number is expected where a namesake stands before or after the element, and none for a lone
// `name`.
it.each([
  ['<a|></a>', null],
  ['<c><item/><item>т|</item><name>и</name></c>', '/c/item[2]'],
  ['<c><item>т|</item><item/></c>', '/c/item[1]'],
  ['<c><item/><name>и|</name></c>', '/c/name'],
])('%s lies at %s', (text, path) => expect(pathAt(text, 'xml')).toBe(path))

it('leaves very long texts alone', () => {
  // The run of x alone is as long as the cap, so the quotes and braces put the text over it. A
  // shorter one would give `$.a.b`.
  const long = `{"a": {"b": |"${'x'.repeat(NODE_PATH_MAX_CHARS)}"}}`
  expect(pathAt(long, 'json')).toBeNull()
})
