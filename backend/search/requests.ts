/*
 * Hands a search request to the function for its kind and passes that function's result back
 * unchanged. A new kind needs a member in the request union, an entry in the answers and a case in
 * the switch.
 */
import type { SearchFileMatch, SearchHit } from '../../shared/channels/search'
import type { Store } from '../store/store'
import { type AnchorRequest, pageWithAnchor } from './anchor'
import type { Criteria } from './criteria'
import { findFiles } from './file-matches'
import { findItems } from './find'
import { type RelatedRequest, relatedItems } from './related'

export interface SearchAnswers {
  items: SearchHit[]
  files: SearchFileMatch[]
  // Ids.
  related: string[]
  anchor: string | null
}

export type SearchRequest =
  | { kind: 'items'; criteria: Criteria }
  | { kind: 'files'; itemId: string; words: string[] }
  | RelatedRequest
  | AnchorRequest

/**
 * The compiler checks that a case returns one of the answer types, not the one that belongs to its
 * kind.
 */
export function answerSearch(
  store: Store,
  request: SearchRequest,
): SearchAnswers[SearchRequest['kind']] {
  switch (request.kind) {
    case 'items':
      return findItems(store, request.criteria)
    case 'files':
      return findFiles(store, request.itemId, request.words)
    case 'related':
      return relatedItems(store, request)
    case 'anchor':
      return pageWithAnchor(store, request)
  }
}
