import { getSearchQuery, SearchQuery } from '@codemirror/search'
import type { EditorState } from '@codemirror/state'

type Sought = ConstructorParameters<typeof SearchQuery>[0]

const BREVE = '\u0306'
const endsInBreve = (text: string) => text.normalize('NFKD').endsWith(BREVE)

// й is и with a mark to the library, and two signs in what some programs copy. Still "мои" doesn't stand
// in "мой".
export function textQuery(config: Sought): SearchQuery {
  if (config.regexp || endsInBreve(config.search)) return new SearchQuery(config)
  return new SearchQuery({
    ...config,
    test: (found, { doc }, _from, to) =>
      !endsInBreve(found) && !/\p{M}/u.test(doc.sliceString(to, to + 1)),
  })
}

// What stands there as it is typed, like a path with backslashes, is sought so until it is edited. Only
// else `\n` is a line break and `\t` a tab, and then also in what replaces it.
export function typedQuery(state: EditorState, typed: Sought): SearchQuery {
  if (typed.regexp) return textQuery(typed)
  const now = getSearchQuery(state)
  const asTyped = textQuery({ ...typed, literal: true })
  const isAsTyped =
    !typed.search.includes('\\') ||
    (now.literal && now.search === typed.search) ||
    !asTyped.getCursor(state).next().done
  return isAsTyped ? asTyped : textQuery(typed)
}
