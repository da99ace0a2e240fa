// The size of a text in UTF-8, counted without making a second copy of it. Half a
// surrogate pair is written as the replacement character, three bytes long.
export function utf8ByteLength(text: string): number {
  let bytes = 0
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code < 0x80) bytes += 1
    else if (code < 0x800) bytes += 2
    else if (isPairAt(text, at, code)) {
      bytes += 4
      at += 1
    } else bytes += 3
  }
  return bytes
}

function isPairAt(text: string, at: number, code: number): boolean {
  if (code < 0xd800 || code > 0xdbff) return false
  const next = text.charCodeAt(at + 1)
  return next >= 0xdc00 && next <= 0xdfff
}
