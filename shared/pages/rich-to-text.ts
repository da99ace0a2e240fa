import { decodeHtmlEntities, withoutComments } from '../items/links'
import { KEPT_BLANKS } from '../text/kept-blanks'

// What becomes of a stored document when it turns into a plain text.

interface HtmlToken {
  kind: 'text' | 'open' | 'close'
  value: string
  tag: string
}

export function* tokenizeHtml(html: string): Generator<HtmlToken> {
  let textStart = 0
  let at = html.indexOf('<')
  while (at >= 0) {
    const isClose = html[at + 1] === '/'
    if (!isClose && !/[a-z]/i.test(html[at + 1] ?? '')) {
      at = html.indexOf('<', at + 1)
      continue
    }
    if (at > textStart) yield { kind: 'text', value: html.slice(textStart, at), tag: '' }
    const end = isClose ? closeEnd(html, at) : openEnd(html, at)
    const value = html.slice(at, end)
    yield isClose
      ? { kind: 'close', value, tag: value.slice(2, -1).trim().toLowerCase() }
      : { kind: 'open', value, tag: (/^<([a-z0-9-]*)/i.exec(value)?.[1] ?? '').toLowerCase() }
    textStart = end
    at = html.indexOf('<', end)
  }
  if (textStart < html.length) yield { kind: 'text', value: html.slice(textStart), tag: '' }
}

function closeEnd(html: string, start: number): number {
  const end = html.indexOf('>', start)
  return end < 0 ? html.length : end + 1
}

// A ">" inside double quotes belongs to a value. Looking for the next quote from each tag
// on would read the rest of the page each time.
function openEnd(html: string, start: number): number {
  const tag = /[^">]*(?:"[^"]*"[^">]*)*>/y
  tag.lastIndex = start
  return tag.test(html) ? tag.lastIndex : html.length
}

function classTokens(openTag: string): string[] {
  const names = /\sclass="([^"]*)"/i.exec(openTag)?.[1] ?? ''
  return names.split(/\s+/).filter(Boolean)
}

const QUICK_SAFE_TAGS = new Set(['p', 'br', 'div', 'span'])

// Whether a text can't keep all of it. Plain paragraphs and a single code block it can.
export function richToTextLosesData(html: string | null | undefined): boolean {
  let codeBlocks = 0
  let hasTextOutside = false
  // Open divs within the code block that is being passed.
  let depth: number | null = null
  for (const { kind, value, tag } of tokenizeHtml(html?.trim() ?? '')) {
    if (depth !== null) {
      if (tag !== 'div') continue
      if (kind === 'open') depth += 1
      else depth = depth === 0 ? null : depth - 1
    } else if (kind === 'text') {
      hasTextOutside ||= value.trim() !== ''
    } else if (kind === 'open') {
      const classes = classTokens(value)
      if (classes.includes('note-code-block')) {
        codeBlocks += 1
        depth = 0
      } else if (
        value !== KEPT_BLANKS &&
        (!QUICK_SAFE_TAGS.has(tag) ||
          classes.length > 0 ||
          /\s(?:style|data-[a-z0-9-]+)="/i.test(value))
      ) {
        return true
      }
    }
  }
  return codeBlocks > 1 || (codeBlocks === 1 && hasTextOutside)
}

export function richToText(html: string | null | undefined): string {
  const body = html?.trim() ?? ''
  if (body === '') return ''
  return onlyCodeSource(body) ?? plainText(body)
}

// A body that is one code block gives its source as it stands, with all its empty lines.
// Those around the block are only there for the caret.
function onlyCodeSource(body: string): string | null {
  let [start, end] = [0, body.length]
  while (body.startsWith(BLANK_LINE, start)) start += BLANK_LINE.length
  while (end > start && body.endsWith(BLANK_LINE, end)) end -= BLANK_LINE.length
  const block = body.slice(start, end)
  if (!/^<div\s/i.test(block) || !/<\/div>$/i.test(block)) return null
  const opening = block.slice(0, openEnd(block, 0))
  const isWhole = /^<span[^>]*>[^<]*<\/span><\/div>$/i.test(block.slice(opening.length))
  if (!isWhole && block.split(/note-code-block/i).length !== 2) return null
  const source = /note-code-block.*\sdata-source="([^"]*)"/is.exec(opening)?.[1]
  return source === undefined ? null : decodeHtmlEntities(source)
}

const BLANK_LINE = '<p><br></p>'
const LINE_END = /^(?:p|div|h[1-6]|li|tr|blockquote|pre)$/

function plainText(body: string): string {
  let text = ''
  for (const { kind, value, tag } of tokenizeHtml(body)) {
    if (kind === 'text') text += value
    else if (tag === 'br' || (kind === 'close' && LINE_END.test(tag))) text += '\n'
  }
  return decodeHtmlEntities(withoutComments(text))
    .replace(/\n{3,}/g, '\n\n')
    .replace(/\n+$/, '')
}
