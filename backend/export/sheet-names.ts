const MAX_LENGTH = 31

// As spreadsheets allow them: short, without some signs, and no two alike. "History" is their own.
export function sheetNames(wanted: readonly string[]): string[] {
  const taken = new Set(['history'])
  return wanted.map(title => {
    const bare = title.replace(/[\\/?*[\]:\p{Cc}]+/gu, ' ')
    const base = trimmed(bare) || 'Таблица'
    for (let count = 1; ; count++) {
      const ending = count === 1 ? '' : ` (${count})`
      const name = trimmed(cut(base, MAX_LENGTH - ending.length)) + ending
      if (taken.has(name.toLowerCase())) continue
      taken.add(name.toLowerCase())
      return name
    }
  })
}

function trimmed(name: string): string {
  return name.replace(/^[\s']+|[\s']+$/g, '')
}

// Half of an emoji is no letter.
function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '')
}
