/*
 * Checks the sniffers from both sides: texts they must recognise, and near misses such as prose
 * that begins with a diagram's keyword. Many rows go through detectContent, so they also depend on
 * the order in which it asks; the rest call one sniffer directly to see the exact span, level or
 * answer.
 */
import { describe, expect, it } from 'vitest'
import { detectContent, extractJsonCandidate, isHtmlNoteBody, looksLikeMermaid } from '.'
import { parseJsonCandidate } from './json'
import { analyzeLogLine } from './log'

/**
 * The fixed parts take 21 characters, 12 before the name and 9 after it, so the line is exactly as
 * long as asked: 512 is the longest that still counts as a frame, 513 is too long.
 */
const frame = (length: number) => `    at run (${'a'.repeat(length - 21)}.js:10:2)`

describe('detectContent', () => {
  // Rows sit close to the thresholds: a log needs three marked lines, a trace two frames, or one
  // frame beside a word like "TypeError:". The long frames follow a line of words because trimming
  // the text would strip the first line's indentation, without which it is no frame.
  it.each([
    ['nothing in blanks', ' \n\t ', null],
    ['prose', 'Завтра созвон в 10:00', null],
    ['an object', '{"a": [1, 2]}', 'json'],
    ['an object with words after it', '{"a": 1} is what came back', 'json'],
    ['typographic quotes inside a value', '{"say": "“да”"}', 'json'],
    ['typographic quotes as quotes', '{“say”: 1}', 'json'],
    ['a bare null', 'null', null],
    ['a fragment of HTML', '<div><p>Текст</p></div>', 'html'],
    ['a page', '<!DOCTYPE html><title>x', 'html'],
    ['XML', '<config><item id="1"/></config>', 'xml'],
    ['XML with Cyrillic names', '<?xml version="1.0"?><Файл><Дата>1</Дата></Файл>', 'xml'],
    ['a tag that is never closed', '<config>', null],
    ['YAML with a marker', '---\nname: x', 'yaml'],
    ['YAML of two keys', 'on:\r\n  push:\r\n    branches: [main]\r\n', 'yaml'],
    ['a key and a level', 'name: x\nERROR: disk full', null],
    ['lines with the time', '10:00:01 up\n10:00:02 down\n10:00:03 up', 'log'],
    ['lines with a level', 'a INFO b\nc INFO d\ne INFO f', 'log'],
    ['mixed case is no level', 'a Info b\nc Error d\ne Info f', null],
    ['a trace', 'TypeError: x is null\n    at run (app.js:10:2)', 'stacktrace'],
    ['Python’s trace', '  File "a.py", line 3, in f\n    x()', 'stacktrace'],
    ['.NET', 'x\n   at A.B() in C:\\a.cs:line 7\n   at A.C()', 'stacktrace'],
    ['one frame alone', '    at run (app.js:10:2)', null],
    ['long frames', `some words\n${frame(512)}\n${frame(512)}`, 'stacktrace'],
    ['too long frames', `some words\n${frame(513)}\n${frame(513)}`, null],
  ])('%s', (_name, text, kind) => expect(detectContent(text)).toBe(kind))
})

// In the last row "{ y }" is the first balanced span and does not parse. The search does not go on
// to the next brace, so the good object after it stays unfound.
it.each([
  ['an object before an array that begins earlier', 'list: [{"a": "}"}]', '{"a": "}"}'],
  ['an array', 'list: [1, [2]] and more', '[1, [2]]'],
  ['only the first braces are tried', 'if (x) { y } else {"a": 1}', null],
])('finds JSON among words: %s', (_name, text, found) =>
  expect(extractJsonCandidate(text)).toBe(found),
)

// The wrapper object makes the difference: a parsed null is still a truthy result.
it('tells null from nothing', () => {
  expect(parseJsonCandidate('null')).toEqual({ value: null })
  expect(parseJsonCandidate('nil')).toBeNull()
})

// The bracket before the first stamp stays outside its range, which is [1, 24]. "INFORMATION" has
// no level, since INFO must end at a word boundary.
it.each([
  ['[2026-01-02 03:04:05,678] WARNING disk', 'warn', 'WARNING', '2026-01-02 03:04:05,678'],
  ['Jan  2 03:04:05 host sshd: SEVERE', 'error', 'SEVERE', 'Jan  2 03:04:05'],
  ['INFORMATION', null, undefined, undefined],
])('reads the log line %s', (line, level, word, stamp) => {
  const found = analyzeLogLine(line)
  const text = (range: readonly [number, number] | null) => range && line.slice(...range)
  expect(found.level).toBe(level)
  expect(text(found.levelRange)).toBe(word ?? null)
  expect(text(found.timestampRange)).toBe(stamp ?? null)
})

it.each([
  ['\n graph TD\n a-->b', true],
  ['graph of a function', false],
  ['gitGraph LR:', true],
  ['gantt chart for May', false],
  ['pie showData\n  title Pets', true],
  ['pie is good', false],
])('Mermaid or not: %j', (text, answer) => expect(looksLikeMermaid(text)).toBe(answer))

// A hyphen is a word boundary, so "my-note-table" counts as well.
it('knows the body of a document by its tags and blocks', () => {
  expect(isHtmlNoteBody('x = "<span>"')).toBe(true)
  expect(isHtmlNoteBody('class="note-table-wide"')).toBe(true)
  expect(isHtmlNoteBody('a < b, my-note-table')).toBe(true)
  expect(isHtmlNoteBody('a < b')).toBe(false)
})
