import { withScripts } from './formula'

// "м²" has a letter of its own for its two. Where one has none, as in words, all stay as they are.
export function smallLetters(text: string, isRaised: boolean): string {
  const small = isRaised ? RAISED : LOWERED
  const letters = [...text]
  const isSmall = !/[a-z]{2}/i.test(text) && letters.every(letter => small.has(letter))
  return isSmall ? letters.map(letter => small.get(letter)).join('') : text
}

const SIGNS = '0123456789+-−–=()'
const RAISED = lettersOf(`${SIGNS}ni ,./`, '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁻⁼⁽⁾ⁿⁱ')
const LOWERED = lettersOf(`${SIGNS}aehklmnopstx ,./`, '₀₁₂₃₄₅₆₇₈₉₊₋₋₋₌₍₎ₐₑₕₖₗₘₙₒₚₛₜₓ')

function lettersOf(plain: string, small: string): ReadonlyMap<string, string> {
  const letters = [...small]
  // What stands between numbers looks the same there.
  return new Map([...plain].map((letter, at) => [letter, letters[at] ?? letter]))
}

const TERM = '[\\p{sc=Latin}\\p{sc=Greek}\\p{M}\\d().,]+'
// "−pH", "a+b", "k-1", "x/2", "2x": no ending of a number, mark of a footnote or trademark looks so.
const EXPONENT = new RegExp(
  `^(?:[−–-]${TERM}(?:[−–+·/-]${TERM})*|${TERM}(?:[−+·]${TERM})+|[a-z][–/-]\\d+|\\d+[–/-][a-z]|\\d*[xyz])$`,
  'iu',
)
// A number, a bracket or a single letter.
const BASE = /[\p{N})\]]$|(?<!\p{L})\p{L}$/u
const POWER_OF_E = /^e\^\d*\p{L}/u

// What belongs around raised letters that have no small ones: in the line, "10−pH" would say something
// else than "10^(−pH)". `base` is what they follow.
export function exponentSigns(text: string, base: string): readonly [string, string] {
  const exponent = text.trim().replace(/\s*([−–+·/-])\s*/g, '$1')
  const isExponent =
    BASE.test(base) && (EXPONENT.test(exponent) || POWER_OF_E.test(`${base.at(-1)}^${exponent}`))
  const [start = '', end = ''] = isExponent ? withScripts('', '', exponent).split(exponent) : []
  return [start, end]
}
