// XML as a row of tokens: works for broken XML too, where there is no tree.

export interface XmlToken {
  kind: 'text' | 'comment' | 'cdata' | 'pi' | 'decl' | 'open' | 'close' | 'selfclose'
  // As it stands in the source; a text without the blanks around it.
  raw: string
  // The tag's.
  name: string
  start: number
}

// What never ends runs to the end of the text. A ">" in quotes ends no tag, and one within
// the brackets of a document type does not end that.
const TOKEN = new RegExp(
  [
    String.raw`(?<comment><!--[\s\S]*?(?:-->|$))`,
    String.raw`(?<cdata><!\[CDATA\[[\s\S]*?(?:\]\]>|$))`,
    String.raw`(?<pi><\?[\s\S]*?(?:\?>|$))`,
    String.raw`(?<decl><!(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|\[[\s\S]*?(?:\]\s*(?=>)|$)|[^>"'[]+)*>?)`,
    `(?<tag><(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^>"']+)*>?)`,
    '(?<text>[^<]+)',
  ].join('|'),
  'g',
)

export function tokenizeXml(text: string): XmlToken[] {
  const tokens: XmlToken[] = []
  for (const { 0: raw, index, groups } of text.matchAll(TOKEN)) {
    const kind = Object.keys(groups ?? {}).find(name => groups?.[name] !== undefined)
    if (kind === 'text') {
      const trimmed = raw.trim()
      const start = index + raw.indexOf(trimmed)
      if (trimmed) tokens.push({ kind, raw: trimmed, name: '', start })
    } else if (kind === 'tag') {
      const name = /^<\/?\s*([^\s/>]*)/.exec(raw)?.[1] ?? ''
      tokens.push({ kind: tagKind(raw), raw, name, start: index })
    } else {
      tokens.push({ kind: kind as XmlToken['kind'], raw, name: '', start: index })
    }
  }
  return tokens
}

function tagKind(raw: string): 'open' | 'close' | 'selfclose' {
  if (raw.startsWith('</')) return 'close'
  return raw.endsWith('/>') ? 'selfclose' : 'open'
}

// One token a line, indented by its depth; an element with nothing but text in one line.
export function formatXml(text: string): string {
  const tokens = tokenizeXml(text)
  const lines: string[] = []
  let depth = 0
  for (let at = 0; at < tokens.length; at++) {
    const { kind, name, raw } = tokens[at] as XmlToken
    if (kind === 'close') depth = Math.max(0, depth - 1)
    const indent = '  '.repeat(depth)
    const textLength = tokens[at + 1]?.kind === 'text' ? 1 : 0
    const end = tokens[at + 1 + textLength]
    if (kind === 'open' && end?.kind === 'close' && end.name === name) {
      lines.push(indent + raw + (textLength ? tokens[at + 1]?.raw : '') + end.raw)
      at += 1 + textLength
      continue
    }
    lines.push(indent + raw)
    if (kind === 'open') depth += 1
  }
  return lines.join('\n')
}
