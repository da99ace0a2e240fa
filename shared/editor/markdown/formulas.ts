// What stands between dollars, or in "\(…\)" and "\[…\]", is a formula: no sign in it is one of
// Markdown's. While Markdown is read or written, letters that no text may hold stand for them.

const SIGNS = '!"#$%&\'()*+,-./:;<=>?@[\\]^_`{|}~'
const FIRST_HIDDEN = 0xfdd0
const HIDDEN = /[\ufdd0-\ufdef]/g

const hidden = (sign: string) => String.fromCharCode(FIRST_HIDDEN + SIGNS.indexOf(sign))
const HIDDEN_DOLLARS = hidden('$').repeat(2)
export const HIDDEN_BAR = hidden('|')

// Neither prices ("$5 today, $10 later") nor what code and links hold. A table writes "\|" as "\\\|".
const PART = '(?:(?!\\]\\(|\\\\\\\\\\|)(?:\\\\[^`]|[^\\\\$`\\n]))+'
// An address can hold a dollar alone.
const START = '(?<![\\\\$\\p{L}\\p{N}?&])\\$(?<!(?:\\]\\(|://)[^\\s()]{0,999}\\$)'
const PRICE = '(?=\\d[^\\\\^_={$]*\\$)\\d(?:[\\d.,]*\\s|[^$]*[а-яё]{2})'
// Before a word or a bracket it may as well begin another price or name ("**$a** and **$b**").
const END = "(?<!\\s|[^\\p{L}\\p{N})\\]}'!|](?=\\$[\\p{L}(]))\\$(?![\\d$])"
const FORMULA = new RegExp(
  `${START}(?:(?![\\s$]|${PRICE})${PART}${END}|\\$${PART}\\$\\$(?!\\$))`,
  'gu',
)

// Several lines between two dollars each, also in a quote or an item.
const LINES =
  /^([ \t>]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+(?=.*\r?\n[ \t]{2}))?)(\$\$(?!\$)(?:(?!\n[ \t>]*\r?\n)(?:\\.|[^\\$`]))+\$\$)(?=[ \t]*\r?$)/gm

// Most brackets behind a backslash are text. A formula has powers or names of its own, and "\[" stands
// alone in its line: before a line break of text there would be blanks.
const IN_BRACKETS =
  /(?<![\\\p{L}\p{N}_/])\\\((?=(?:(?!\\\)).){0,999}(?:\\\p{L}|[\^=]|(?<![\p{L}\p{N}]{2})_))(?:(?!\\[()])[^`\n]){1,999}\\\)/gu
const BRACKET_LINES =
  /^([ \t>]*)(\\\[\r?\n(?![ \t>]*\r?\n)(?:(?!\n[ \t>]*\r?\n|\\\])[^`]){1,9999}\\\])(?=[ \t]*\r?$)/gm

function hideSigns(text: string): string {
  return text.replace(/[!-/:-@[-`{-~]/g, hidden)
}

export function showSigns(text: string, write = (sign: string) => sign): string {
  return text.replace(HIDDEN, letter => write(SIGNS.charAt(letter.charCodeAt(0) - FIRST_HIDDEN)))
}

type Test = (formula: string, start: number) => boolean

export function hideFormulas(text: string, isMeant: Test = () => true): string {
  const hide = (formula: string, start: number) =>
    isMeant(formula, start) ? hideSigns(formula) : formula
  const rest = text.includes('$') ? text.replace(FORMULA, hide) : text
  return rest.includes('\\(') ? rest.replace(IN_BRACKETS, hide) : rest
}

export function hideFormulaLines(text: string, isMeant: Test = () => true): string {
  const hide = (whole: string, before: string, formula: string, start: number) => {
    if (!isMeant(formula, start + before.length)) return whole
    const lines = hideSigns(formula)
    return before + (before.includes('>') ? lines.replace(QUOTED, '>') : lines)
  }
  const rest = text.includes('$$') ? text.replace(LINES, hide) : text
  return rest.includes('\\[') ? rest.replace(BRACKET_LINES, hide) : rest
}
const QUOTED = new RegExp(`(?<=\\n[ \\t${hidden('>')}]*)${hidden('>')}`, 'g')

// Of written lines: in a formula they end and begin without signs.
export function plainFormulaLines(text: string): string {
  return text.replace(WRITTEN_LINES, lines =>
    lines
      .replace(/ {2}\n/g, '\n')
      .replaceAll('&#32;', ' ')
      .replaceAll('&#9;', '\t'),
  )
}
const WRITTEN_LINES = new RegExp(
  `${HIDDEN_DOLLARS}[^${hidden('$')}]+${HIDDEN_DOLLARS}|` +
    `${hidden('\\')}${hidden('[')}[^${hidden(']')}]+${hidden(']')}`,
  'g',
)

// Dollars that would be read as those of a formula. In code a backslash would be one.
export function escapeDollars(text: string): string {
  if (!text.includes('$')) return text
  const escaped = text
    .replace(LINES, '$1\\$2')
    .replace(CODE_OR_FORMULA, (found, ticks) => (ticks ? found : `\\${found}`))
  return escaped === text ? text : escapeDollars(escaped)
}
const CODE_OR_FORMULA = new RegExp(
  `(?<![\\\\\`])(\`+)(?!\`).*?(?<!\`)\\1(?!\`)|${FORMULA.source}`,
  'gu',
)
