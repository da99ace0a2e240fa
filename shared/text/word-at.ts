// The word around a place in a text, as a range; null between words.
export function wordAt(text: string, offset: number): { start: number; end: number } | null {
  let start = offset
  let end = offset
  while (isPart(text[start - 1])) start--
  while (isPart(text[end])) end++
  // Inside a word they belong to it, around it they are quotes and dashes.
  while (start < end && isJoint(text[start])) start++
  while (end > start && isJoint(text[end - 1])) end--
  return start < end && offset >= start && offset <= end ? { start, end } : null
}

// Accents and soft hyphens stand inside words too.
function isPart(letter: string | undefined): boolean {
  return letter !== undefined && /[\p{L}\p{M}\p{N}\u00AD'’-]/u.test(letter)
}

function isJoint(letter: string | undefined): boolean {
  return letter !== undefined && /['’-]/.test(letter)
}
