import type { SearchQuery } from '@codemirror/search'
import type { EditorState } from '@codemirror/state'
import { SEARCH_COUNT_CAP } from '../../../shared/limits'
import { readCachedLocale, translateCached as t } from '../../ui'

// Counting the matches of a search, and the texts that tell of it. Every search field of the
// program shares them.

export interface SearchMatchCount {
  total: number
  // The place of the selected match among all of them, from 0 on; −1 when none is selected.
  current: number
  // There are more than were counted.
  capped: boolean
  // The expression finds empty places alone.
  emptyOnly: boolean
}

export function countSearchMatches(state: EditorState, query: SearchQuery): SearchMatchCount {
  const selected = state.selection.main
  const cursor = query.getCursor(state)
  let total = 0
  let current = -1
  let hasEmpty = false
  for (let hit = cursor.next(); !hit.done; hit = cursor.next()) {
    const { from, to } = hit.value
    if (from === to) {
      hasEmpty = true
      continue
    }
    if (total === SEARCH_COUNT_CAP) return { total, current, capped: true, emptyOnly: false }
    if (from === selected.from && to === selected.to) current = total
    total += 1
  }
  return { total, current, capped: false, emptyOnly: total === 0 && hasEmpty }
}

export function formatLiveSearchCounter({
  total,
  current,
  capped,
}: Pick<SearchMatchCount, 'total' | 'current' | 'capped'>): string {
  if (total === 0) return t('codeSearch.nothingFound')
  if (capped) return current >= 0 ? `${current + 1} / ${total}+` : `${total}+`
  if (current >= 0) return t('codeSearch.counter', { current: current + 1, total })
  return formatSearchMatchTotal(total)
}

export function formatSearchMatchTotal(total: number): string {
  return t('noteSearch.totalOnly', { total })
}

export function formatSearchCapHint(): string {
  const cap = SEARCH_COUNT_CAP.toLocaleString(readCachedLocale() === 'en' ? 'en-US' : 'ru')
  return t('codeSearch.cappedHint', { cap })
}
