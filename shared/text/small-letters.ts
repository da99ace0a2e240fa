// "м²" has a letter of its own for its two. Where one has none, as in words, all stay as they are.
export function smallLetters(text: string, isRaised: boolean): string {
  const small = isRaised ? RAISED : LOWERED
  const letters = [...text]
  const isSmall = !/[a-z]{2}/i.test(text) && letters.every(letter => small.has(letter))
  return isSmall ? letters.map(letter => small.get(letter)).join('') : text
}

const SIGNS = '0123456789+-−=()'
const RAISED = lettersOf(`${SIGNS}ni ,./`, '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁼⁽⁾ⁿⁱ')
const LOWERED = lettersOf(`${SIGNS}aehklmnopstx ,./`, '₀₁₂₃₄₅₆₇₈₉₊₋₋₌₍₎ₐₑₕₖₗₘₙₒₚₛₜₓ')

function lettersOf(plain: string, small: string): ReadonlyMap<string, string> {
  const letters = [...small]
  // What stands between numbers looks the same there.
  return new Map([...plain].map((letter, at) => [letter, letters[at] ?? letter]))
}
