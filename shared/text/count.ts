// One rule for white space and one way of counting, so that documents and text
// pages count alike. A character beyond the basic plane counts as two.

function isWhitespaceCode(code: number): boolean {
  return (
    code === 0x20 ||
    (code >= 0x09 && code <= 0x0d) ||
    code === 0xa0 ||
    code === 0x1680 ||
    (code >= 0x2000 && code <= 0x200a) ||
    code === 0x2028 ||
    code === 0x2029 ||
    code === 0x202f ||
    code === 0x205f ||
    code === 0x3000 ||
    code === 0xfeff
  )
}

export function countWordsAndNonSpace(text: string): { words: number; charsNoSpaces: number } {
  let words = 0
  let charsNoSpaces = 0
  let isInWord = false
  for (let at = 0; at < text.length; at++) {
    if (isWhitespaceCode(text.charCodeAt(at))) {
      isInWord = false
      continue
    }
    charsNoSpaces += 1
    if (!isInWord) words += 1
    isInWord = true
  }
  return { words, charsNoSpaces }
}

export function readingTimeMinutes(words: number, wpm = 200): number {
  return words <= 0 ? 0 : Math.max(1, Math.ceil(words / wpm))
}
