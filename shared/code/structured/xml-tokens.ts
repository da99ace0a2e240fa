// XML as a row of tokens: works for broken XML too, where there is no tree.

export interface XmlToken {
  kind: 'text' | 'comment' | 'cdata' | 'pi' | 'decl' | 'open' | 'close' | 'selfclose'
  // As it stands in the source; a text without the white space around it.
  raw: string
  // The tag's.
  name: string
  start: number
}

export function tokenizeXml(text: string): XmlToken[] {
  const tokens: XmlToken[] = []
  for (let at = 0; at < text.length; ) {
    const markup = text.indexOf('<', at)
    const textEnd = markup < 0 ? text.length : markup
    const words = trimXml(text.slice(at, textEnd))
    if (words) tokens.push({ kind: 'text', raw: words, name: '', start: text.indexOf(words, at) })
    if (markup < 0) break
    const token = markupAt(text, markup)
    tokens.push(token)
    at = markup + token.raw.length
  }
  return tokens
}

// Other blanks, like the no-break space, belong to a text.
export function trimXml(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && isBlank(text.charCodeAt(start))) start += 1
  while (end > start && isBlank(text.charCodeAt(end - 1))) end -= 1
  return text.slice(start, end)
}

function isBlank(code: number): boolean {
  return code === 32 || code === 10 || code === 13 || code === 9
}

const ENCLOSED = [
  { kind: 'comment', from: '<!--', to: '-->' },
  { kind: 'cdata', from: '<![CDATA[', to: ']]>' },
  { kind: 'pi', from: '<?', to: '?>' },
] as const

// What never ends runs to the end of the text.
function markupAt(text: string, start: number): XmlToken {
  const enclosed = ENCLOSED.find(({ from }) => text.startsWith(from, start))
  if (enclosed) {
    const { kind, from, to } = enclosed
    return { kind, raw: text.slice(start, endOf(text, to, start + from.length)), name: '', start }
  }
  if (text.startsWith('<!', start)) {
    return {
      kind: 'decl',
      raw: text.slice(start, declarationEnd(text, start + 2)),
      name: '',
      start,
    }
  }
  const raw = text.slice(start, tagEnd(text, start + 1))
  const name = /^<\/?\s*([^\s/>]*)/.exec(raw)?.[1] ?? ''
  const kind = raw.startsWith('</') ? 'close' : raw.endsWith('/>') ? 'selfclose' : 'open'
  return { kind, raw, name, start }
}

function endOf(text: string, mark: string, from: number): number {
  const at = text.indexOf(mark, from)
  return at < 0 ? text.length : at + mark.length
}

// A ">" in quotes ends nothing.
function tagEnd(text: string, from: number): number {
  const stop = /["'>]/g
  stop.lastIndex = from
  for (let found = stop.exec(text); found; found = stop.exec(text)) {
    if (found[0] === '>') return stop.lastIndex
    stop.lastIndex = endOf(text, found[0], stop.lastIndex)
  }
  return text.length
}

// A ">" between the brackets of a document type ends nothing either.
function declarationEnd(text: string, from: number): number {
  let isInBrackets = false
  let at = from
  while (at < text.length) {
    const sign = text.charAt(at)
    if (sign === '>' && !isInBrackets) return at + 1
    if (sign === '[' || sign === ']') isInBrackets = sign === '['
    if (text.startsWith('<!--', at)) at = endOf(text, '-->', at + 4)
    else at = sign === '"' || sign === "'" ? endOf(text, sign, at + 1) : at + 1
  }
  return at
}
