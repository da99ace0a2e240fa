const WORDS = /[\p{L}\p{N}]+/gu

// The place in a text behind what stood before the caret in another form of it. The words are the
// same there, while lists, headings and empty lines may be written otherwise.
export function placeBehind(text: string, before: string): number {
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
  for (const sign of before.slice(wordsEnd).replaceAll('\u00a0', ' ')) {
    if (text[place]?.replace('\u00a0', ' ') !== sign) break
    place += 1
  }
  return place
}
