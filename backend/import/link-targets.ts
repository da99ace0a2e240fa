import type { ItemTarget } from '../../shared/editor'
import { uriOfItem } from '../../shared/items/uri'
import { slugOfTitle } from '../items/slugs'
import type { FoundEntry, ReadJob } from './source'

// Where a link to an imported page leads. Its id counts; the address is what the page most
// likely gets, for whoever copies the link elsewhere.
export function linkTarget(
  { itemIds, projectId }: ReadJob,
  { kind, name, path }: Pick<FoundEntry, 'kind' | 'name' | 'path'>,
): ItemTarget | null {
  const itemId = itemIds.get(path)
  if (!itemId) return null
  const title = name.replace(/\.(?:md|markdown|excalidraw)$/i, '')
  const type = kind === 'diagram' ? 'diagram' : 'note'
  return { itemId, href: uriOfItem({ project_id: projectId, type, slug: slugOfTitle(title) }) }
}
