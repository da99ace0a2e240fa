import type { Translate } from '../../translate'
import { tokenizeXml, trimXml, type XmlToken } from './xml-tokens'

// Formatting and minifying move the white space between tags and nothing else. They work on
// broken XML too.

// One tag a line, indented by its depth; an element with nothing but text in one line.
export function formatXml(text: string): string {
  return layOut(piecesOf(text))
}

// For sound XML: attributes in double quotes, one blank apart, and empty elements in one tag.
export function formatXmlTidily(text: string): string {
  return layOut(
    piecesOf(text).flatMap((piece, at, pieces) => {
      const { kind, name, raw } = piece
      if (kind === 'text') return { ...piece, raw: raw.replaceAll('>', '&gt;') }
      if (kind === 'close') return pieces[at - 1]?.kind === 'open' ? [] : piece
      if (kind !== 'open' && kind !== 'selfclose') return piece
      const isEmpty = kind === 'selfclose' || pieces[at + 1]?.kind === 'close'
      const start = `<${name}${tidyAttributes(raw.slice(name.length + 1))}`
      return isEmpty
        ? { ...piece, kind: 'selfclose', raw: `${start} />` }
        : { ...piece, raw: `${start}>` }
    }),
  )
}

function tidyAttributes(text: string): string {
  const attributes = text.matchAll(/([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)
  return Array.from(attributes, ([, name, plain, single = '']) => {
    return ` ${name}="${plain ?? single.replaceAll('"', '&quot;')}"`
  }).join('')
}

export function minifyXml(text: string): string {
  let minified = ''
  let end = 0
  for (const { kind, raw, start } of piecesOf(text)) {
    if (kind === 'text') continue
    const between = text.slice(end, start)
    if (trimXml(between)) minified += between
    minified += raw
    end = start + raw.length
  }
  return trimXml(minified + text.slice(end))
}

export interface XmlError {
  message: string
  from: number
  to: number
}

// The first tag that does not nest. Attributes and entities are not checked.
export function locateXmlError(text: string, t: Translate): XmlError | null {
  const open: XmlToken[] = []
  const at = ({ start, raw }: XmlToken, message: string) => ({
    message,
    from: start,
    to: start + raw.length,
  })
  for (const token of tokenizeXml(text)) {
    if (token.kind === 'open') open.push(token)
    if (token.kind !== 'close') continue
    const expected = open.pop()
    const found = `</${token.name}>`
    if (!expected) return at(token, t('codeTools.xmlStrayClose', { tag: found }))
    if (expected.name !== token.name) {
      return at(token, t('codeTools.xmlMismatch', { expected: `</${expected.name}>`, found }))
    }
  }
  const unclosed = open.at(-1)
  return unclosed ? at(unclosed, t('codeTools.xmlUnclosed', { tag: `<${unclosed.name}>` })) : null
}

type Piece = Omit<XmlToken, 'kind'> & { kind: XmlToken['kind'] | 'whole' }

function layOut(pieces: readonly Piece[]): string {
  const lines: string[] = []
  let depth = 0
  for (let at = 0; at < pieces.length; at++) {
    const { kind, name, raw } = pieces[at]!
    if (kind === 'close') depth = Math.max(0, depth - 1)
    const indent = '  '.repeat(depth)
    const words = pieces[at + 1]?.kind === 'text' ? pieces[at + 1] : undefined
    const end = pieces[at + (words ? 2 : 1)]
    if (kind === 'open' && end?.kind === 'close' && end.name === name) {
      lines.push(indent + raw + (words?.raw ?? '') + end.raw)
      at += words ? 2 : 1
    } else {
      lines.push(indent + raw)
      if (kind === 'open') depth += 1
    }
  }
  return lines.join('\n')
}

// White space between words and tags is part of a text: an element where they stand side by
// side is one piece, and so is one that asks for it.
function piecesOf(text: string): Piece[] {
  const pieces: Piece[] = []
  let open: { at: number; hasWords: boolean; hasOthers: boolean }[] = []
  for (const token of tokenizeXml(text)) {
    const { kind, name, raw, start } = token
    const parent = open.at(-1)
    if (parent && kind !== 'close') {
      parent.hasWords ||= kind === 'text' || kind === 'cdata'
      parent.hasOthers ||= kind !== 'text'
    }
    pieces.push(token)
    if (kind === 'open') {
      const isKept = /\sxml:space\s*=\s*["']preserve["']/.test(raw)
      open.push({ at: pieces.length - 1, hasWords: isKept, hasOthers: isKept })
    }
    if (kind !== 'close' || !parent) continue
    open.pop()
    const first = pieces[parent.at]!
    if (first.name !== name) open = []
    else if (parent.hasWords && parent.hasOthers) {
      const whole = text.slice(first.start, start + raw.length)
      pieces.splice(parent.at, Infinity, { kind: 'whole', name, raw: whole, start: first.start })
    }
  }
  return pieces
}
