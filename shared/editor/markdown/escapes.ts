import { decodeHTMLStrict } from 'entities'
import { escapeDollars } from './formulas'

// Text as Markdown reads it back: whatever would be taken for a sign is marked as text.

export function escapeMdText(text: string): string {
  return text.replace(/[\\`*_~[\]<]/g, '\\$&')
}

// "&copy;" would be read as a sign. Mail addresses stay as they are, for people copy them: read again,
// they are links. Web addresses that were typed and never became links are written as such, too.
export function plainText(text: string, isInLink: boolean): string {
  const escaped = text
    .split(MAIL_ADDRESS)
    .map((part, index) => (index % 2 === 0 ? withLinks(part, isInLink) : part))
    .join('')
  return escapeDollars(escaped)
}

function withLinks(text: string, isInLink: boolean): string {
  if (isInLink) return escapedText(text, true)
  const link = (address: string) => `[${escapedText(address, true)}](${webTarget(address)})`
  const written = text
    .split(WEB_ADDRESS)
    .map((part, index) => (index % 2 === 0 ? escapedText(part, false) : link(part)))
  // "!" before a link would make a picture of it.
  return written.join('').replaceAll('![', '\\![')
}
// Brackets belong to it in pairs, as in ".../Mercury_(planet)". A "_" at its end does, too, unless another
// stands before it. Behind the name of a site alone a sign is text.
const WEB_ADDRESS =
  /((?<![a-z\d])https?:\/\/[a-z\d](?:[^\s\\<>()[\]`"'«»]|[([][^\s\\<>()[\]`"'«»]*[)\]])*(?:(?<=[)\]])|[\p{L}\p{N}/]|(?:[=+-]|_(?<!_http\S{0,999}))(?<!:\/\/[^/?#]{0,253})))/iu
const MAIL_ADDRESS = /((?<![\w.+-])[a-z\d](?:[\w.+-]*[a-z\d])?@(?:[a-z\d-]+\.)+[a-z]{2,}(?![\w-]))/i

export function isMailLink(href: string, text: string): boolean {
  return href === `mailto:${text}` && text.split(MAIL_ADDRESS).join('|') === `|${text}|`
}

function escapedText(text: string, isInLink: boolean): string {
  const escaped = escapeMdText(text)
    .replace(/&#?\w+;/g, name => (decodeHTMLStrict(name) === name ? name : `\\${name}`))
    .replace(HIGHLIGHT_START, '\\$&')
  return isInLink ? escaped : escaped.replace(FOOTNOTE, '[$1]').replace(ADDRESS, '\\$&')
}
// "[^1]" leads to its note in other programs, unless it begins a link.
const FOOTNOTE = /\\\[(\^[\p{L}\p{N}-]+)\\\](?![([]|\\\[)/gu
// Some programs highlight "==so==".
const HIGHLIGHT_START = /(?<![\p{L}\p{N}=])==(?=[^\s=]|$)/gu
const ADDRESS =
  /(?<=https?|ftp):(?=\/\/[a-z\d])|(?<=(?<![a-z\d])www)\.(?=[a-z\d-])|(?<=[\w.+-])@(?=[\w-]+\.)/gi

// The lines of a paragraph, none of which begins another block. Where its signs only turn
// one whole paragraph into what it looks like, they stay as they were typed.
export function plainLines(text: string, isAlone: boolean): string {
  if (isAlone && LOOKS_LIKE_BLOCK.test(text)) return text
  const lines = text.split('\n').map((line, index) => {
    if (/^\d{1,9}[.)](?:\s|$)/.test(line)) return line.replace(/(?=[.)])/, '\\')
    const isSign = BLOCK_START.test(line) || (index > 0 && UNDERLINE.test(line))
    return isSign ? `\\${line}` : line
  })
  return lines.join('\n')
}
const BLOCK_START = /^(?:#{1,6}(?:\s|$)|[-+](?:\s|$)|>|(?:- *){3,}$)/
const UNDERLINE = /^(?:=+|[-:|][-:| ]*) *$/
const LOOKS_LIKE_BLOCK = /^(?:---|(?:#{1,3}|>|-|(?!0\d)\d{1,9}\.) (?![-+#>]|&#|\d+[.)])\S.*(?<!#))$/

export function inOneLine(text: string): string {
  return text.replace(/ *\n(?:\\\n)*/g, ' ')
}

export function codeSpan(text: string): string {
  if (!text.includes('`')) return `\`${text}\``
  const fence = '`'.repeat(longestTicks(text) + 1)
  return `${fence} ${text} ${fence}`
}

export function fenceFor(source: string): string {
  return '`'.repeat(Math.max(2, longestTicks(source)) + 1)
}

function longestTicks(text: string): number {
  return (text.match(/`+/g) ?? []).reduce((longest, run) => Math.max(longest, run.length), 0)
}

export function encodeMdTarget(target: string): string {
  return target.replaceAll(' ', '%20').replaceAll('(', '%28').replaceAll(')', '%29')
}

// An address stays as it is, unless Markdown would cut it off.
export function webTarget(href: string): string {
  let depth = 0
  let isBalanced = true
  for (const letter of href) {
    if (letter === '(') depth += 1
    if (letter === ')') depth -= 1
    if (depth < 0) isBalanced = false
  }
  const target = withPlainNames(href.replaceAll('\\', '\\\\')).replace(/\s/g, encodeURIComponent)
  return isBalanced && depth === 0 ? target : encodeMdTarget(target)
}

export function linkTitle(title: string): string {
  return `"${withPlainNames(title.replace(/["\\]/g, '\\$&')).replace(/\n/g, '&#10;')}"`
}

function withPlainNames(text: string): string {
  return text.replace(/&(?=#?\w+;)/g, '&amp;')
}
