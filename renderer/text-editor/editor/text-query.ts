import { SearchQuery } from '@codemirror/search'

const BREVE = '\u0306'
const endsInBreve = (text: string) => text.normalize('NFKD').endsWith(BREVE)

// й is и with a mark to the library, and two signs in what some programs copy. Still "мои" doesn't stand
// in "мой".
export function textQuery(config: ConstructorParameters<typeof SearchQuery>[0]): SearchQuery {
  if (config.regexp || endsInBreve(config.search)) return new SearchQuery(config)
  return new SearchQuery({
    ...config,
    test: (found, { doc }, _from, to) =>
      !endsInBreve(found) && !/\p{M}/u.test(doc.sliceString(to, to + 1)),
  })
}
