import { getSearchQuery, searchPanelOpen, setSearchQuery } from '@codemirror/search'
import type { EditorState, Extension } from '@codemirror/state'
import { type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view'
import { PREVIEW_SEARCH_CAP } from '../../../shared/pages/preview-messages'
import type { PreviewSource } from './preview-session'

// What a preview follows in the editor beside it. Nobody follows: the editor does no more work
// than without it.
//
// All places count a line break as one character, whatever the stored text has.

export interface EditorFollower {
  // At each key press: the text itself is to be read when there is time.
  onText?(): void
  onScroll?(topOffset: number): void
  // Null: nothing is sought.
  onSearch?(search: SearchSync | null): void
}

export interface SearchSync {
  query: string
  caseSensitive: boolean
  regexp: boolean
  wholeWord: boolean
  // The selected match, and its number from 0 on. Null when none is, or too many come before it.
  activeOffset: number | null
  activeOrdinal: number | null
}

const SEARCH_REST_MS = 150

export class EditorFeed implements PreviewSource {
  readonly extension: Extension = ViewPlugin.define(view => this.connect(view))

  private view: EditorView | null = null
  private readonly followers = new Set<EditorFollower>()

  // Answers how to stop.
  follow(follower: EditorFollower): () => void {
    this.followers.add(follower)
    return () => void this.followers.delete(follower)
  }

  text(): string {
    return this.view?.state.doc.toString() ?? ''
  }

  length(): number {
    return this.view?.state.doc.length ?? 0
  }

  onChange(onText: () => void): () => void {
    return this.follow({ onText })
  }

  topOffset(): number | null {
    return this.view && codeTopOffset(this.view)
  }

  search(): SearchSync | null {
    return this.view && computeSearchSync(this.view.state)
  }

  private hasFollower(wish: keyof EditorFollower): boolean {
    return [...this.followers].some(follower => follower[wish])
  }

  private connect(view: EditorView) {
    this.view = view
    let frame = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    let told: SearchSync | null = null

    const tellSearch = () => {
      clearTimeout(timer)
      told = computeSearchSync(view.state)
      for (const { onSearch } of this.followers) onSearch?.(told)
    }
    const tellScroll = () => {
      frame = 0
      // With a match selected, that is what the preview shows.
      if (told && told.activeOffset !== null) return
      for (const { onScroll } of this.followers) onScroll?.(codeTopOffset(view))
    }
    const scheduleScroll = () => {
      if (this.hasFollower('onScroll')) frame ||= requestAnimationFrame(tellScroll)
    }
    view.scrollDOM.addEventListener('scroll', scheduleScroll, { passive: true })

    return {
      update: (update: ViewUpdate) => {
        if (update.docChanged) for (const { onText } of this.followers) onText?.()
        if (!this.hasFollower('onSearch')) return
        const isOpen = searchPanelOpen(update.state)
        if (isOpen !== searchPanelOpen(update.startState) && !isOpen) tellSearch()
        if (!isOpen || !changesSearch(update)) return
        clearTimeout(timer)
        timer = setTimeout(tellSearch, SEARCH_REST_MS)
      },
      destroy: () => {
        clearTimeout(timer)
        cancelAnimationFrame(frame)
        view.scrollDOM.removeEventListener('scroll', scheduleScroll)
        if (told) for (const { onSearch } of this.followers) onSearch?.(null)
      },
    }
  }
}

function changesSearch({ docChanged, selectionSet, state, startState, transactions }: ViewUpdate) {
  return (
    docChanged ||
    selectionSet ||
    searchPanelOpen(state) !== searchPanelOpen(startState) ||
    transactions.some(({ effects }) => effects.some(effect => effect.is(setSearchQuery)))
  )
}

function computeSearchSync(state: EditorState): SearchSync | null {
  const query = getSearchQuery(state)
  if (!searchPanelOpen(state) || !query.search || !query.valid) return null
  const { search, caseSensitive, regexp, wholeWord } = query
  const { from, to } = state.selection.main
  const found = { query: search, caseSensitive, regexp, wholeWord }
  const matches = query.getCursor(state)
  for (let ordinal = 0; ordinal < PREVIEW_SEARCH_CAP; ordinal++) {
    const match = matches.next()
    if (match.done || match.value.from > from) break
    if (match.value.from === from && match.value.to === to) {
      return { ...found, activeOffset: from, activeOrdinal: ordinal }
    }
  }
  return { ...found, activeOffset: null, activeOrdinal: null }
}

// Goes through a long paragraph as evenly as one scrolls.
function codeTopOffset(view: EditorView): number {
  const height = view.scrollDOM.scrollTop - view.documentPadding.top
  if (height <= 0) return 0
  const block = view.lineBlockAtHeight(height)
  return block.from + Math.floor((block.length * (height - block.top)) / block.height)
}
