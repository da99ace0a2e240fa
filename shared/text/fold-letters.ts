// The letter that people type for one with marks: "Zoe Muller" finds "Zoë Müller", "елка" finds "ёлка".
// й is a letter of its own. Each stays one letter, so that places in a text are the same.
const PLAIN_LETTERS: ReadonlyMap<string, string> = new Map([
  ...latinLetters(0xc0, 0x24f),
  ...latinLetters(0x1e00, 0x1eff),
  ...pairs('ёЁøØłŁđĐı', 'еЕoOlLdDi'),
])

const MARKED = /[ёЁ\u00c0-\u024f\u1e00-\u1eff]/g
const MAY_BE_MARKED = new RegExp(MARKED, '')

export function foldLetters(text: string): string {
  // Looking for a letter is much quicker than replacing none.
  if (!MAY_BE_MARKED.test(text)) return text
  return text.replace(MARKED, letter => PLAIN_LETTERS.get(letter) ?? letter)
}

// Raised and lowered figures, which nobody can type: "H2SO4" finds "H₂SO₄". Not for replacing: "m²" has no 2.
export function foldFigures(text: string): string {
  if (!SMALL_FIGURE.test(text)) return text
  return text.replace(new RegExp(SMALL_FIGURE, 'g'), figure => figure.normalize('NFKC'))
}

const SMALL_FIGURE = /[²³¹⁰⁴-⁹₀-₉]/

// For comparing.
export function foldCase(text: string): string {
  return foldFigures(foldLetters(text)).toLowerCase()
}

// What `foldCase` makes this letter or figure of, besides its capital.
export function markedForms(folded: string): string {
  return MARKED_FORMS.get(folded) ?? ''
}

const MARKED_FORMS = new Map<string, string>()
for (const sign of [...PLAIN_LETTERS.keys(), ...'⁰¹²³⁴⁵⁶⁷⁸⁹₀₁₂₃₄₅₆₇₈₉']) {
  MARKED_FORMS.set(foldCase(sign), markedForms(foldCase(sign)) + sign)
}

function latinLetters(from: number, to: number): [string, string][] {
  return Array.from({ length: to - from + 1 }, (_, place): [string, string] => {
    const letter = String.fromCharCode(from + place)
    return [letter, letter.normalize('NFD').charAt(0)]
  }).filter(([letter, plain]) => letter !== plain)
}

function pairs(letters: string, plain: string): [string, string][] {
  return Array.from(letters, (letter, place) => [letter, plain.charAt(place)])
}
