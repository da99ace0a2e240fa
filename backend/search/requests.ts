import type { SearchFileMatch, SearchHit } from '../../shared/channels/search'
import type { Store } from '../store/store'
import type { Criteria } from './criteria'
import { findFiles } from './file-matches'
import { findItems } from './find'

export interface SearchAnswers {
  items: SearchHit[]
  files: SearchFileMatch[]
}

export type SearchRequest =
  { kind: 'items'; criteria: Criteria } | { kind: 'files'; itemId: string; words: string[] }

export function answerSearch(
  store: Store,
  request: SearchRequest,
): SearchAnswers[SearchRequest['kind']] {
  return request.kind === 'items'
    ? findItems(store, request.criteria)
    : findFiles(store, request.itemId, request.words)
}
