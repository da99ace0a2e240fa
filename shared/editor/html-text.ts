// Text and attribute values as they stand in stored HTML. The parser gives both back
// unchanged; what it would drop or rewrite (NUL, carriage returns) is settled here, so
// that a stored page reads as it was written.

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

export function escapeText(text: string): string {
  return text.replace(/[&<>\u00a0\0]|\r\n?/g, found => replacements[found] ?? found)
}

export function escapeAttribute(text: string): string {
  return text.replace(/[&<>"\u00a0\0]|\r\n?/g, found => replacements[found] ?? found)
}
