// As Russian contracts count: without the letters that are taken for others.
export const RUSSIAN_LETTERS = 'абвгдежзиклмнопрстуфхцчшщэюя'
const LATIN_LETTERS = 'abcdefghijklmnopqrstuvwxyz'

// A box to tick, for where only text goes.
export function boxSign(isTicked: boolean): string {
  return isTicked ? '[x]' : '[ ]'
}

// What the page shows before an entry of a numbered list, for where only text goes. `letters`: by what
// the list counts, null by numbers.
export function numberSign(number: number, letters: string | null | undefined): string {
  const kind = letters?.[0] ?? '1'
  const small = kind.toLowerCase()
  const sign = number > 0 ? countedBy(small, number) : String(number)
  const end = small === 'а' || letters?.endsWith(')') ? ')' : '.'
  return (kind === small ? sign : sign.toUpperCase()) + end
}

function countedBy(kind: string, number: number): string {
  if (kind === 'i') return romanNumber(number)
  if (kind === 'a') return inLetters(LATIN_LETTERS, number)
  return kind === 'а' ? inLetters(RUSSIAN_LETTERS, number) : String(number)
}

// Behind "z" comes "aa", then "ab".
function inLetters(alphabet: string, number: number): string {
  const before = Math.floor((number - 1) / alphabet.length)
  const last = alphabet.charAt((number - 1) % alphabet.length)
  return before > 0 ? inLetters(alphabet, before) + last : last
}

const ROMAN: Record<string, number> = {
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
}

function romanNumber(number: number): string {
  if (number >= 4000) return String(number)
  let [sign, left] = ['', number]
  for (const [letters, value] of Object.entries(ROMAN)) {
    sign += letters.repeat(left / value)
    left %= value
  }
  return sign
}
