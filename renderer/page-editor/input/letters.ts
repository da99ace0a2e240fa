// A letter, or a picture among letters, can take many places in a text; a part of it is none. Empty for an
// empty text.

// What joins nothing. Asking the browser takes a noticeable time when it is first done.
const PLAIN_RE = /^[\s\p{L}\p{N}\p{P}]*$/u
const PICTURE_RE = /\p{Extended_Pictographic}|\p{RI}|\u20e3/u

export function firstLetter(text: string): string {
  return PLAIN_RE.test(text.slice(0, 2)) ? text.slice(0, 1) : letterAt(text, 0)
}

export function lastLetter(text: string): string {
  return PLAIN_RE.test(text.slice(-2)) ? text.slice(-1) : letterAt(text, text.length - 1)
}

// As browsers delete backwards: an accent goes before its letter, a picture at once.
export function lastTyped(text: string): string {
  const letter = lastLetter(text)
  return PICTURE_RE.test(letter) ? letter : ([...letter].at(-1) ?? '')
}

function letterAt(text: string, place: number): string {
  return new Intl.Segmenter().segment(text).containing(place)?.segment ?? ''
}
