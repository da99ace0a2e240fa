// What stands before a line of a list, where that is text.

// Most programs leave out some of the letters.
const ALPHABET = 'абвгдеёжзийклмнопрстуфхцчшщъыьэюя'
const CYRILLIC = [/[ёйъыь]/g, /ё/, /$/].map(omitted => ALPHABET.replace(omitted, ''))
const ROMAN: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100, d: 500, m: 1000 }

// Of "1.2.3." the last part counts. Letters have a sign behind them; alone they are bullets
// in the type of Wingdings.
export function numbersOf(mark: string): number[] | null {
  const digits = /^\(?(?:\d{1,3}\.)*(\d{1,3})[.)]?$/.exec(mark)?.[1]
  if (digits) return [Number(digits)]
  const letters = /^\(?([a-z]+|[а-яё])[.)]$/i.exec(mark)?.[1]?.toLowerCase() ?? ''
  const numbers = /^[ivxlcdm]+$/.test(letters) ? [romanNumber(letters)] : []
  // Behind "z" comes "aa", then "bb".
  if (/^([a-z])\1*$/.test(letters)) {
    numbers.push(letters.charCodeAt(0) - 96 + 26 * (letters.length - 1))
  }
  if (/^[а-яё]$/.test(letters)) {
    numbers.push(...CYRILLIC.map(alphabet => alphabet.indexOf(letters) + 1).filter(Boolean))
  }
  return numbers.length > 0 ? numbers : null
}

export function lettersOf(mark: string, numbers: number[] | null): string | null {
  if (!numbers) return null
  const bracket = mark.endsWith(')') ? ')' : ''
  const [letters] = /[a-zа-яё]+/i.exec(mark) ?? []
  if (!letters) return bracket && `1${bracket}`
  const small = letters.toLowerCase()
  const isRoman = /^[ivxlcdm]+$/.test(small) && romanNumber(small) === Math.min(...numbers)
  // Russian letters have their bracket anyway.
  const kind = /[а-яё]/.test(small) ? 'а' : `${isRoman ? 'i' : 'a'}${bracket}`
  return letters === small ? kind : kind.toUpperCase()
}

function romanNumber(letters: string): number {
  const values = [...letters].map(letter => ROMAN[letter] ?? 0)
  return values.reduce(
    (sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value),
    0,
  )
}
