/*
 * Answers the search requests of a window. What was typed is split into words and filters here;
 * items, files and anchors are then asked of context.search, while projects are matched by name on
 * the spot. Project hits stand before item hits.
 */
import type { SearchHit, searchChannels } from '../../shared/channels/search'
import type { Project } from '../../shared/records'
import { parseSearchQuery } from '../../shared/search/query'
import { foldCase } from '../../shared/text/fold-letters'
import type { Basis, HandlersOf } from '../basis'
import type { WindowSettings } from '../session/window-settings'
import { asTyped } from '../texts/body-text'
import { criteriaOf, searchedProjects } from './criteria'
import { findWord } from './excerpt'
import type { Search } from './search'
import { hasForm } from './word-forms'
import { searchedWords, tellingWords } from './words'

const MAX_PROJECTS = 5

type Needs = Basis & { search: Search; windowSettings: WindowSettings }

export const searchHandlers: HandlersOf<typeof searchChannels, Needs> = {
  'search:query': async (query, context, sender) => {
    const { text, ...filters } = parseSearchQuery(query.query)
    const hasFilters = Object.keys(filters).length > 0
    const words = searchedWords(text)
    // Filters without words are a search of their own; only when both are lacking is there nothing
    // to look for.
    if (words.length === 0 && !hasFilters) return []
    const projects = searchedProjects(
      context,
      query,
      context.windowSettings.of(sender).activeSpaceId,
    )
    const items = await context.search.ask({
      kind: 'items',
      criteria: criteriaOf(context, query, projects),
    })
    // Without filters there is at least one word here, because of the early return above.
    // projectHits relies on it: with no words, every project would pass its test.
    const isForProjects = !hasFilters && query.scope !== 'project'
    return isForProjects ? [...projectHits(projects, words), ...items] : items
  },

  'search:file-matches': async ({ itemId, query }, context) => {
    // Filters typed with the words are dropped, and the words are reduced as findItems does it, so
    // that files are looked for by the same words as their item.
    const words = tellingWords(searchedWords(parseSearchQuery(query).text))
    return { files: await context.search.ask({ kind: 'files', itemId, words }) }
  },

  'search:anchor': (place, context) => context.search.ask({ kind: 'anchor', ...place }),
}

// The shortest name is the closest to what was typed.
function projectHits(projects: readonly Project[], words: readonly string[]): SearchHit[] {
  // All words must be in the name, in any order, and the beginning of a word is enough: "bud"
  // finds "Budget". Filtering makes a new array, so sorting leaves the caller's list as it was.
  return projects
    .filter(({ name }) =>
      words.every(word => findWord(foldCase(asTyped(name)), word) || hasForm(name, word)),
    )
    .sort((a, b) => a.name.length - b.name.length)
    .slice(0, MAX_PROJECTS)
    .map(({ id, name }) => ({ kind: 'project', id, title: name, type: 'project' }))
}
