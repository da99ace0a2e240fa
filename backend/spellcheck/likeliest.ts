// The dictionary offers words by its own rules, and "Ревет" before "Привет" for "Превет".
// People mix up letters that sound alike, write one letter for two, and swap neighbours:
// what differs only by that comes first. Of equals the dictionary's order stays.
export function likeliestFirst(word: string, suggestions: readonly string[]): string[] {
  return suggestions
    .map(suggestion => ({
      suggestion,
      cost: costOf(word.toLowerCase(), suggestion.toLowerCase()),
    }))
    .sort((a, b) => a.cost - b.cost)
    .map(({ suggestion }) => suggestion)
}

const LIKELY = 0.5

const ALIKE = new Set(
  'оа еи ея её эе иы яа юу ёо дт бп гк вг зс жш вф цс щш щч ъь ae ei ai oa ou cs ck sz'.split(' '),
)

// The cheapest way from one word to the other, letter by letter.
function costOf(from: string, to: string): number {
  const rows = [Array.from({ length: to.length + 1 }, (_, length) => length)]
  for (let i = 1; i <= from.length; i++) {
    const row = [i]
    for (let j = 1; j <= to.length; j++) {
      const [a = '', b = ''] = [from[i - 1], to[j - 1]]
      const above = rows[i - 1] ?? []
      const isSwapped = i > 1 && j > 1 && a === to[j - 2] && b === from[i - 2]
      row[j] = Math.min(
        (above[j - 1] ?? 0) + replacing(a, b),
        (above[j] ?? 0) + (a === from[i - 2] ? LIKELY : 1),
        (row[j - 1] ?? 0) + (b === to[j - 2] ? LIKELY : 1),
        isSwapped ? (rows[i - 2]?.[j - 2] ?? 0) + LIKELY : Number.POSITIVE_INFINITY,
      )
    }
    rows.push(row)
  }
  return rows[from.length]?.[to.length] ?? 0
}

function replacing(a: string, b: string): number {
  if (a === b) return 0
  return ALIKE.has(a + b) || ALIKE.has(b + a) ? LIKELY : 1
}
