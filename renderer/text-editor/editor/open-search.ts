import { simplifySelection } from '@codemirror/commands'
import {
  closeSearchPanel,
  getSearchQuery,
  openSearchPanel,
  type SearchQuery,
  searchPanelOpen,
  setSearchQuery,
} from '@codemirror/search'
import type { EditorState } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { placeOfWord } from '../../../shared/text/place-of-word'
import { textQuery } from './text-query'

// Ways into the search with a text to find.

const FIND_SEED_MAX_CHARS = 1024

// "" when the selection is too long to be sought, or spans lines. Of a whole line it is the text.
function seedOfSelection({ state }: EditorView): string {
  const { from, to } = state.selection.main
  if (to - from > FIND_SEED_MAX_CHARS) return ''
  const text = state.sliceDoc(from, to).replace(/\r?\n$/, '')
  return text.includes('\n') ? '' : text
}

// Opening can replace the query by one made from the selection: it is set again.
function seedAndOpen(view: EditorView, query: SearchQuery): void {
  view.dispatch({ effects: setSearchQuery.of(query) })
  openSearchPanel(view)
  view.dispatch({ effects: setSearchQuery.of(query) })
}

export function openSearch(view: EditorView): boolean {
  // Opened without a query, it would seek lines that are selected, with their breaks.
  if (seedOfSelection(view) === '') seedAndOpen(view, getSearchQuery(view.state))
  else openSearchWithSelection(view)
  return true
}

export function openSearchWithSelection(view: EditorView): void {
  seedAndOpen(view, queryOfSelection(view))
}

// What is selected is sought as it stands.
function queryOfSelection(view: EditorView): SearchQuery {
  const { caseSensitive, wholeWord, replace } = getSearchQuery(view.state)
  const search = seedOfSelection(view)
  return textQuery({ search, literal: true, caseSensitive, wholeWord, replace })
}

// Whoever meant to seek anew by the key that closes it writes over nothing, and the next one still seeks
// what he had selected.
export function leaveSearch(view: EditorView): boolean {
  const { hasFocus, state } = view
  if (!closeSearchPanel(view)) return false
  if (hasFocus && seedOfSelection(view) !== '' && !isMatchSelected(state)) {
    view.dispatch({ effects: setSearchQuery.of(queryOfSelection(view)) })
  }
  simplifySelection(view)
  return true
}

function isMatchSelected(state: EditorState): boolean {
  const { from, to } = state.selection.main
  const query = getSearchQuery(state)
  const first = query.valid ? query.getCursor(state, from, to).next() : null
  return first?.value?.from === from && first.value.to === to
}

// Shows a search hit. Answers whether the text was found.
export function openSearchAtFirstMatch(view: EditorView, seed: string): boolean {
  if (seed === '' || seed.includes('\n')) return false
  const query = textQuery({ search: seed, literal: true })
  const { doc } = view.state
  const places = { [Symbol.iterator]: () => query.getCursor(doc) }
  const place = placeOfWord(places, ({ from, to }) => [
    doc.sliceString(from - 2, from),
    doc.sliceString(to, to + 2),
  ])
  if (!place) return false
  seedAndOpen(view, query)
  const { from, to } = place
  view.dispatch({
    // Selected, it would give way to the next letter.
    selection: { anchor: to },
    effects: EditorView.scrollIntoView(from, { y: 'center' }),
  })
  view.focus()
  revealed.add(view)
  return true
}

// The search came with the page, and nobody has turned to it since.
export function takeRevealed(view: EditorView): boolean {
  return revealed.delete(view)
}

const revealed = new WeakSet<EditorView>()

// An open search survives the exchange of the whole state by these two.
export function captureSearchState(view: EditorView): SearchQuery | null {
  return searchPanelOpen(view.state) ? getSearchQuery(view.state) : null
}

export function restoreSearchState(view: EditorView, query: SearchQuery | null): void {
  if (query) seedAndOpen(view, query)
}
