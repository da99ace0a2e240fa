// Is there JSON in a text? Looser than a parser: copied JSON comes with typographic
// quotes, no-break spaces and words around it. For changing a text see the JSON tools.

export interface Parsed {
  value: unknown
}

export function parsesAsJson(text: string): boolean {
  return parse(text) !== null
}

// Null when nothing parsed, which differs from the value null. A text that is JSON as it
// stands is taken so: “ ” and no-break spaces may well belong to its values.
export function parseJsonCandidate(text: string): Parsed | null {
  const own = parse(text)
  if (own) return own
  const normalized = normalizeJsonInput(text).trim()
  if (normalized === '') return null
  const whole = normalized === text ? null : parse(normalized)
  if (whole) return whole
  const candidate = findCandidate(normalized)
  return candidate === null ? null : parse(candidate)
}

export function isValidJson(text: string): boolean {
  return parseJsonCandidate(text) !== null
}

export function normalizeJsonInput(text: string): string {
  return text
    .replace(/^\ufeff/, '')
    .replaceAll('\u00a0', ' ')
    .replaceAll('\t', '  ')
    .replace(/\\([[\]])/g, '$1')
    .replace(/[\u201c\u201d]/g, '"')
    .replace(/[\u2018\u2019]/g, "'")
}

// The first object in the text that parses, else the first array.
export function extractJsonCandidate(text: string): string | null {
  return findCandidate(normalizeJsonInput(text).trim())
}

function findCandidate(text: string): string | null {
  for (const pair of ['{}', '[]'] as const) {
    const span = balancedSpan(text, pair)
    if (span !== null && parse(span)) return span
  }
  return null
}

// Brackets inside strings do not count.
function balancedSpan(text: string, pair: '{}' | '[]'): string | null {
  const [open, close] = pair
  const start = text.indexOf(pair.charAt(0))
  if (start < 0) return null
  let depth = 0
  let isInString = false
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (isInString && char === '\\') at++
    else if (char === '"') isInString = !isInString
    else if (isInString) continue
    else if (char === open) depth++
    else if (char === close && --depth === 0) return text.slice(start, at + 1)
  }
  return null
}

function parse(text: string): Parsed | null {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return null
  }
}
