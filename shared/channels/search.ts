import { z } from 'zod'
import { SEARCH_LIMIT_MAX } from '../search/query'
import { request } from './channel'

const SearchScopeSchema = z.enum(['space', 'project', 'all'])
export type SearchScope = z.infer<typeof SearchScopeSchema>

const SearchSortSchema = z.enum(['relevance', 'recency', 'oldest', 'title', 'created'])
export type SearchSort = z.infer<typeof SearchSortSchema>

export interface SearchHit {
  kind: 'item' | 'project'
  id: string
  title: string
  // Of an item; "project" for a project.
  type: string
  status?: string | null
  project_id?: string | null
  project_name?: string | null
  // Around the first match in the body, each match between "[[" and "]]". Null: only the title
  // or a file matched.
  excerpt?: string | null
  // All words stand in the title: no place in the text was looked for.
  isInTitle?: boolean
}

// An attached file whose name or text matches.
export interface SearchFileMatch {
  fileId: string
  name: string
  mime: string | null
  // Marked like an excerpt; empty when only the name matches.
  snippet: string
  kind: 'copy' | 'link'
  isSpreadsheet: boolean
  hasText: boolean
}

const id = z.string().max(128)
const query = z.string()

export const searchChannels = {
  // At most `limit` items, fewer only when there are no more; projects stand above them.
  'search:query': request(
    z.object({
      query,
      projectId: id.optional(),
      scope: SearchScopeSchema,
      // Absent: the active space.
      spaceId: id.optional(),
      sort: SearchSortSchema,
      limit: z.number().int().min(1).max(SEARCH_LIMIT_MAX),
    }),
  ).answers<SearchHit[]>(),
  'search:file-matches': request(z.object({ itemId: id, query })).answers<{
    files: SearchFileMatch[]
  }>(),
  // The page where a block stands by now that a link led to in this one.
  'search:anchor': request(z.object({ itemId: id, anchorId: id })).answers<string | null>(),
}
