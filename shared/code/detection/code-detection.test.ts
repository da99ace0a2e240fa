/*
 * Pins down which language is told for bare texts, for pages with a title and for code blocks with
 * a declared language, then checks that huge repetitive input stays cheap. Detection takes the
 * first sign that fits, so many rows hold texts that fit several signs. Moving a sign in the list
 * may break a row that looks unrelated.
 */
import { describe, expect, it } from 'vitest'
import { cpuTimeOf } from '../../../tests/cpu-time'
import { detectCodeLanguage, detectNoteCodeLanguageFromBody, resolveNoteCodeLanguage } from '.'
import { looksLikeBatch } from './windows-scripts'

describe('the language of a text', () => {
  // Rows that depend on order or on an exception: `#include` is tested before HTML, so the first
  // text is C++ despite its tags. "from os import path" must not pass for a Dockerfile, and "type:
  // string" in a YAML schema must not pass for TypeScript. JSON after a line of prose is accepted
  // only once all the signs have failed.
  it.each([
    ['cpp', '// <div></div>\n#include <vector>\nint main() {}'],
    ['mermaid', 'sequenceDiagram\n  A->>B: INFO hello'],
    ['html', '<table><tr><td>1</td></tr></table>'],
    ['xml', '<project><version>1</version></project>\n{"a": 1}'],
    ['json', '[{"id": 1}]'],
    ['json', 'Ответ\n{"id": 1}'],
    ['json', '"settings": {"id": 1}'],
    ['php', 'intro\n<?php echo 1;'],
    ['dockerfile', 'FROM node:20\nWORKDIR /app\nRUN npm ci'],
    ['go', 'package main\n\nfunc main() {}'],
    ['rust', 'fn main() {\n  let mut x = 1;\n}'],
    ['cpp', 'auto x = std::move(y);'],
    ['java', 'public static void main(String[] args) {}'],
    ['ruby', "require 'json'\nputs 1"],
    ['ruby', 'list.each do |x|\n  x\nend'],
    ['sql', 'select * from users where id = 1'],
    ['bash', '#!/usr/bin/env bash\nset -e'],
    ['bash', 'export PATH=/bin:$PATH'],
    ['batch', '@echo off\r\ncd build'],
    ['powershell', 'Get-ChildItem -Recurse'],
    ['powershell', 'ls |\n  Where-Object Length'],
    ['python', 'import os\nprint(os.name)'],
    ['python', 'from os import path\n\ndef main():\n    pass\n\nrun = 1'],
    ['python', 'class Note:\n    pass'],
    ['typescript', 'export interface Note { id: string }'],
    ['javascript', "import { a } from './a'\n\nexport const b = a"],
    ['javascript', 'list.map(x => ({ x }))'],
    ['css', '.note {\n  color: red;\n}'],
    ['toml', '[package]\nname = "x"'],
    ['ini', '[server]\nhost = localhost'],
    ['markdown', '- молоко\n- хлеб'],
    ['markdown', '---\ntitle: x\n---\n# План\nСделать всё сразу'],
    ['markdown', '# План'],
    ['yaml', '- name: x\n  run: y\n  with: z'],
    ['yaml', 'type: object\r\nproperties:\r\n  id:\r\n    type: string'],
    [null, 'Купить молоко и select для кухни'],
    [null, '  '],
  ])('%s: %j', (language, text) => expect(detectNoteCodeLanguageFromBody(text)).toBe(language))
})

it('counts a jump and its own target as one sign of a batch file', () => {
  // The label differs from the target only in case and still counts as the same name, so one sign
  // remains, which is not enough. A label that no jump names, or a further command, adds the
  // second.
  expect(looksLikeBatch('goto end\n:END')).toBe(false)
  expect(looksLikeBatch('goto end\n:start')).toBe(true)
  expect(looksLikeBatch('goto end\n:end\ndel %TEMP%')).toBe(true)
})

// A known extension beats the body, so "server.log" stays a log although it holds JSON. "dev" is
// no known extension, so there the body decides. An HTML body without a named language gives
// markdown, and the diagram repeats INFO to resemble a log.
it.each([
  ['server.log', '{"a": 1}', 'log'],
  ['picture.svg', '', 'html'],
  ['fix.patch', '', 'diff'],
  ['a.text', '', 'plain'],
  ['DOCKERFILE', '', 'dockerfile'],
  ['v2.dev', '{"a": 1}', 'json'],
  ['page', '<!doctype html><p>x</p>', 'markdown'],
  ['page.html', '<!doctype html><p>x</p>', 'html'],
  ['a', '```yml\na: 1\n```', 'yaml'],
  ['a', '10:00:01 a\n10:00:02 b\n10:00:03 c', 'log'],
  ['a', 'sequenceDiagram\n A->>B: INFO\n A->>B: INFO\n A->>B: INFO', 'mermaid'],
  ['notes', '', null],
])('a page "%s" with %j', (title, body, language) =>
  expect(detectCodeLanguage(title, body)).toBe(language),
)

describe('the language of a code block', () => {
  const json = '{"a": 1}'
  // When both options are set, keeping the declared language is checked first, so "go" survives
  // even though the source is certain JSON.
  it.each([
    ['an empty one keeps its own', { source: ' {} ', declaredLang: 'go' }, {}, 'go'],
    ['an empty one without any', { declaredLang: 'log' }, {}, 'plaintext'],
    ['the text wins', { source: json, declaredLang: 'go' }, {}, 'json'],
    ['the user wins', { source: json, declaredLang: 'go', userPinned: true }, {}, 'go'],
    [
      'JSON wins over the user on edit',
      { source: json, declaredLang: 'go', userPinned: true },
      { inferStructuredOnSave: true },
      'json',
    ],
    [
      'a known one stays',
      { source: json, declaredLang: 'go' },
      { keepValidDeclared: true, inferStructuredOnSave: true },
      'go',
    ],
    ['escaped markup', { source: '&lt;div&gt;x&lt;/div&gt;' }, {}, 'html'],
    ['nothing found', { source: 'слово', declaredLang: 'go' }, {}, 'go'],
  ])('%s', (_name, block, options, language) =>
    expect(resolveNoteCodeLanguage(block, options)).toBe(language),
  )
})

// A pattern that goes over the same stretch again and again takes minutes on these.
it.each([
  'a',
  ' ',
  '\n',
  '\r',
  '"',
  '[',
  '{',
  '<a ',
  '<!--',
  '# ',
  '=> ',
  'set ',
  '| ',
  '[](',
  '**a',
  '`',
  'fn a ',
  'do | ',
  ': ',
  '{a-',
  "='",
  'word:\n',
  '- a\n',
])('megabytes of %j are told quickly', part => {
  // The "x" at each end keeps `trim` from emptying the runs of spaces and line breaks, which would
  // end detection at once. For "<a " the part is repeated 666,667 times.
  const text = `x${part.repeat(Math.ceil(2_000_000 / part.length))}x`
  // The empty title and the missing declared language rule out the early returns that would skip
  // reading the text.
  const cost = cpuTimeOf(() => {
    detectCodeLanguage('', text)
    resolveNoteCodeLanguage({ source: text })
  })
  // A pattern that rescans from each position would need around 10^12 steps on two million
  // characters, so the limit can be generous and still catch it.
  expect(cost).toBeLessThan(10_000)
})
