// "85,000" finds "85 000", and the other way round, letter by letter.

const GROUPED = /(?<!\d)[1-9]\d{0,2}(?:(?:,\d{3})+|(?:[^\S\n]\d{3})+)(?!\d)/g
// The last sign that parts thousands. Those behind it may not be typed yet.
const LAST_MARK = /^.*\d(,|[^\S\n])(?:\d{0,2}$|\d{3}(?!\d))/s

// Writes thousands in a text as they are parted in what is sought there. Each place stays the same.
export function partedLike(sought: string): (text: string) => string {
  const mark = LAST_MARK.exec(sought)?.[1]
  if (!mark) return text => text
  return text => text.replace(GROUPED, number => number.replace(/\D/g, mark))
}

export function holdsSought(text: string, sought: string): boolean {
  const parted = partedLike(sought)
  return text.includes(sought) || parted(text).includes(parted(sought))
}
