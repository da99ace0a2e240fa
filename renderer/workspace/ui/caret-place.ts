const WORDS = /[\p{L}\p{N}]+/gu

// The place in a text behind what stood before the caret in another form of it. The words are the
// same there, while lists, headings and empty lines may be written otherwise. `lost`: the blank or
// the line breaks before the caret that got lost at the end of the line or text.
export function placeBehind(text: string, before: string): { place: number; lost: string } {
  let lettersLeft = 0
  let wordsEnd = 0
  for (const { 0: word, index } of before.matchAll(WORDS)) {
    lettersLeft += word.length
    wordsEnd = index + word.length
  }
  let place = 0
  if (lettersLeft > 0) {
    for (const { 0: word, index } of text.matchAll(WORDS)) {
      place = index + Math.min(lettersLeft, word.length)
      lettersLeft -= word.length
      if (lettersLeft <= 0) break
    }
  }
  const signs = before.slice(wordsEnd).replaceAll('\u00a0', ' ')
  let known = 0
  while (known < signs.length && text[place]?.replace('\u00a0', ' ') === signs[known]) {
    place += 1
    known += 1
  }
  const rest = signs.slice(known)
  const isAtEnd = place === text.length || (text[place] === '\n' && !rest.includes('\n'))
  return { place, lost: text && isAtEnd && !rest.trim() ? rest : '' }
}
