import type { StreamParser } from '@codemirror/language'
import { simpleMode } from '@codemirror/legacy-modes/mode/simple-mode'

// Colours command scripts of Windows, line by line.

const KEYWORDS =
  'if else for in do exit set setlocal endlocal shift pushd popd echo defined not errorlevel ' +
  'exist equ neq lss leq gtr geq start cd chdir copy xcopy robocopy del erase move ren rename ' +
  'md mkdir rd rmdir dir type find findstr cls color title prompt pause ver verify assoc ftype ' +
  'attrib chcp timeout tasklist taskkill where net sc reg'

// A loop variable, an argument with modifiers, all arguments, one of them, a variable of the
// environment, and one that is read late.
const SUBSTITUTION = /%%[a-z]|%~[a-z$:]*\d|%\*|%\d|%[a-z_][\w()]*%|!\w+!/i

const LABEL = String.raw`[A-Za-z_][\w.-]*`

const lines = simpleMode({
  start: [
    { sol: true, regex: /[ \t]*rem(?:[ \t].*)?/i, token: 'comment' },
    { sol: true, regex: /[ \t]*::.*/, token: 'comment' },
    { sol: true, regex: `[ \\t]*:${LABEL}`, token: 'labelName' },
    { regex: /[ \t]+/ },
    { regex: /@/, token: 'meta' },
    { regex: /(?:goto|call)\b/i, token: 'keyword', next: 'target' },
    { regex: SUBSTITUTION, token: 'variable' },
    { regex: /"/, token: 'string', push: 'string' },
    { regex: new RegExp(`(?:${KEYWORDS.replaceAll(' ', '|')})\\b`, 'i'), token: 'keyword' },
    { regex: /\d+\b/, token: 'number' },
    { regex: /\|\||&&|[|&<>^=]/, token: 'operator' },
    // A path keeps the colon of its drive: what follows it is no label.
    { regex: /[^\s%!"|&<>^=:][^\s%!"|&<>^=]*/ },
  ],
  target: [
    { regex: /[ \t]+/ },
    { regex: `:?${LABEL}`, token: 'labelName', next: 'start' },
    { regex: /\S+/, next: 'start' },
  ],
  string: [
    { regex: SUBSTITUTION, token: 'variable' },
    { regex: /"/, token: 'string', pop: true },
    { regex: /[^"%!]+/, token: 'string' },
    { regex: /[%!]/, token: 'string' },
  ],
  languageData: { name: 'batch', commentTokens: { line: 'REM' } },
})

export const batchMode: StreamParser<unknown> = {
  ...lines,
  token(stream, state) {
    // An open quote, or a jump without a target, ends with its line.
    if (stream.sol()) Object.assign(state as object, { state: 'start', stack: null, pending: null })
    return lines.token(stream, state)
  },
}
