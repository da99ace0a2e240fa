/*
 * Runs batchMode over short texts, line by line and token by token, and flattens the outcome into
 * one string that is compared with the expected one in the table.
 */
import { StringStream } from '@codemirror/language'
import { expect, it } from 'vitest'
import { batchMode } from './batch-grammar'

// "keyword:echo comment:rem" for what is coloured, words alone for the rest.
function coloured(text: string): string {
  // One state serves all lines of a text, so the cases with a line break also show what carries
  // over: after an unclosed quote, setlocal on the next line is a keyword again.
  const state = batchMode.startState?.(2)
  const parts = text.split('\n').flatMap(line => {
    const stream = new StringStream(line, 2, 2)
    const tokens: string[] = []
    while (!stream.eol()) {
      // current() reads from start to pos, so without this each token would include all those
      // before it on the line.
      stream.start = stream.pos
      const token = batchMode.token(stream, state)
      if (stream.current().trim()) tokens.push((token ? `${token}:` : '') + stream.current())
    }
    return tokens
  })
  return parts.join(' ')
}

it.each([
  ['@echo off', 'meta:@ keyword:echo off'],
  ['  REM a b', 'comment:  REM a b'],
  ['dir rem a', 'keyword:dir rem a'],
  ['remark', 'comment:rem ark'],
  [':: a', 'comment::: a'],
  [':build.1', 'labelName::build.1'],
  ['goto :eof', 'keyword:goto labelName::eof'],
  ['call :build 1 set', 'keyword:call labelName::build number:1 keyword:set'],
  ['goto\ncd C:\\dir', 'keyword:goto keyword:cd C:\\dir'],
  ['pushd "%ROOT%"', 'keyword:pushd string:" variable:%ROOT% string:"'],
  ['"100%\nsetlocal', 'string:" string:100 string:% keyword:setlocal'],
  [
    '%%a %~dp$PATH:1 %* %1 %ProgramFiles(x86)% !a! %',
    'variable:%%a variable:%~dp$PATH:1 variable:%* variable:%1 variable:%ProgramFiles(x86)% variable:!a! %',
  ],
  [
    'echo. && a=1 || b>c',
    'keyword:echo . operator:&& a operator:= number:1 operator:|| b operator:> c',
  ],
])('colours %j', (text, expected) => expect(coloured(text)).toBe(expected))
