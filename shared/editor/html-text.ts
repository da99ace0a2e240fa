// Text and attribute values as they stand in stored HTML. The parser gives both back
// unchanged; what it or the store would drop or rewrite (NUL, carriage returns, a lone
// half of a character) is settled here, so that a stored page reads as it was written.

const replacements: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\u00a0': '&nbsp;',
  '\r': '\n',
  '\r\n': '\n',
  '\0': '',
}

const TEXT =
  /[&<>\u00a0\0]|\r\n?|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g
const ATTRIBUTE = new RegExp(`"|${TEXT.source}`, 'g')

export function escapeText(text: string): string {
  return text.replace(TEXT, settled)
}

export function escapeAttribute(text: string): string {
  return text.replace(ATTRIBUTE, settled)
}

function settled(found: string): string {
  return replacements[found] ?? '\ufffd'
}
