// The query as a text: what it asks for, and the filters that the chips put into it.

// What stands behind a leading ">", which asks for commands. Null: it is a search.
export function extractCommandQuery(raw: string): string | null {
  return raw.startsWith('>') ? raw.slice(1).trim() : null
}

export function hasQueryToken(query: string, token: string): boolean {
  return tokensIn(query).includes(token)
}

export function toggleQueryToken(query: string, token: string): string {
  const words = tokensIn(query)
  const place = words.indexOf(token)
  return (place < 0 ? [...words, token] : words.toSpliced(place, 1)).join(' ')
}

export function activeTypeToken(query: string): string | null {
  return tokensIn(query).findLast(isTypeToken)?.toLowerCase() ?? null
}

// Null: of all types.
export function setExclusiveTypeFacet(query: string, token: string | null): string {
  const others = tokensIn(query).filter(word => !isTypeToken(word))
  return (token === null ? others : [...others, token]).join(' ')
}

// The filters stand behind what one has written.
export function endOfOwnWords(query: string): number {
  return query.search(/(?:(?:^|\s+)(?:type:\S+|is:locked))*$/i)
}

function tokensIn(query: string): string[] {
  return query.split(/\s+/).filter(word => word !== '')
}

function isTypeToken(word: string): boolean {
  return /^type:/i.test(word)
}
