import { decodeHtmlEntities } from '../../shared/items/links'
import { parseDiagramItemBody } from '../../shared/pages/diagram-body'

// What a reader sees of a body.
export function bodyText(type: string, bodyFormat: string, body: string): string {
  if (type === 'diagram') return diagramText(body)
  return bodyFormat === 'text' ? body : textOfHtml(body)
}

// As the index holds it: people write ё and е for the same word, and some programs write й as
// two signs.
export function foldLetters(text: string): string {
  // Looking for a letter is much quicker than replacing none.
  const whole = /[\u0300-\u036f]/.test(text) ? text.normalize() : text
  return /[ёЁ]/.test(whole) ? whole.replaceAll('ё', 'е').replaceAll('Ё', 'Е') : whole
}

// Tags that can stand inside a word.
const INLINE = new Set(
  'a abbr b big code del em font i ins kbd mark s small span strike strong sub sup u'.split(' '),
)

// One pass without patterns over the whole: bodies are megabytes long, and a tag
// that never ends must not cost more than its length.
export function textOfHtml(html: string): string {
  const parts: string[] = []
  let at = 0
  while (at < html.length) {
    const open = html.indexOf('<', at)
    if (open < 0) break
    if (open > at) parts.push(html.slice(at, open))
    const end = endOfTag(html, open)
    if (end < 0) {
      at = open
      break
    }
    const name = /^<\/?([a-z][a-z0-9]*)/i.exec(html.slice(open, open + 12))?.[1]?.toLowerCase()
    if ((!name || !INLINE.has(name)) && parts.at(-1) !== '\n') parts.push('\n')
    at = end
  }
  parts.push(html.slice(at))
  return decodeHtmlEntities(parts.join('')).trim()
}

// Behind the tag that begins at `open`; a ">" inside quotes doesn't end it.
function endOfTag(html: string, open: number): number {
  if (html.startsWith('<!--', open)) {
    const close = html.indexOf('-->', open + 4)
    return close < 0 ? -1 : close + 3
  }
  let quote = ''
  for (let at = open + 1; at < html.length; at++) {
    const letter = html[at] as string
    if (quote) {
      if (letter === quote) quote = ''
    } else if (letter === '>') return at + 1
    else if (letter === '"' || letter === "'") quote = letter
  }
  return -1
}

function diagramText(body: string): string {
  const scene = parseDiagramItemBody(body)
  if (scene.kind === 'legacy') return scene.source
  const texts: string[] = []
  for (const element of scene.payload.elements) {
    if (typeof element !== 'object' || element === null) continue
    if ('isDeleted' in element && element.isDeleted === true) continue
    if ('text' in element && typeof element.text === 'string') texts.push(element.text)
  }
  return texts.join('\n')
}
