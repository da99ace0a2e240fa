// JSON that anybody may have made. Undefined: it is none, or takes too long. `maxSigns`: outside of
// its texts.
export function parseSimpleJson(text: string, maxSigns: number): unknown {
  if (!isSimpleJson(text, maxSigns)) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

// Millions of brackets take seconds to be parsed, and nobody could save meanwhile. Texts in quotes
// may be long.
export function isSimpleJson(text: string, maxSigns: number): boolean {
  let signs = 0
  for (let at = 0; at < text.length; ) {
    const start = text.indexOf('"', at)
    signs += (start < 0 ? text.length : start + 1) - at
    if (signs > maxSigns) return false
    if (start < 0) return true
    at = endOfString(text, start + 1)
  }
  return true
}

function endOfString(text: string, start: number): number {
  for (let at = start; ; ) {
    const end = text.indexOf('"', at)
    if (end < 0) return text.length
    let before = end
    while (before > at && text[before - 1] === '\\') before -= 1
    if ((end - before) % 2 === 0) return end + 1
    at = end + 1
  }
}
