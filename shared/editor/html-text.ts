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

// Most texts have nothing to replace, and this finds out in half the time.
const SPECIAL = /[&<>\u00a0\0\r\ud800-\udfff]/

export function escapeText(text: string): string {
  return SPECIAL.test(text) ? text.replace(TEXT, settled) : text
}

export function escapeAttribute(text: string): string {
  return text.replace(ATTRIBUTE, settled)
}

function settled(found: string): string {
  return replacements[found] ?? '\ufffd'
}
