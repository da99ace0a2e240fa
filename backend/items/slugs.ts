import { readableId } from '../ids'
import type { Store } from '../store/store'

// The part of an item's address that comes from its title. Made once: a new title
// doesn't change it.
export function slugOfTitle(title: string): string {
  return readableId(title, SLUG_MAX) || 'page'
}

// Gives the item an address in the project: the wanted one, or the next free one.
// A pair once given stays with its item, also after a move.
export function claimSlug(store: Store, projectId: string, wanted: string, itemId: string): string {
  const { isOwn, slug } = freeSlug(store, projectId, wanted, itemId)
  if (!isOwn) keepSlug(store, projectId, slug, itemId)
  return slug
}

// The address that an item would get. One that it ever had is its own already.
export function freeSlug(
  store: Store,
  projectId: string,
  wanted: string,
  itemId: string,
): { slug: string; isOwn: boolean } {
  const owner = 'SELECT item_id FROM item_slugs WHERE project_id = ? AND slug = ?'
  for (let number = 1; ; number++) {
    const slug = number === 1 ? wanted : `${wanted}-${number}`
    const taken = store.get<{ item_id: string }>(owner, projectId, slug)
    if (!taken || taken.item_id === itemId) return { slug, isOwn: taken !== undefined }
    // Thousands of equal titles: don't try each number in turn.
    if (number === 20) {
      const next = `${wanted}-${freeNumber(store, projectId, wanted)}`
      return freeSlug(store, projectId, next, itemId)
    }
  }
}

export function keepSlug(store: Store, projectId: string, slug: string, itemId: string): void {
  store.run(
    'INSERT INTO item_slugs (project_id, slug, item_id) VALUES (?, ?, ?)',
    projectId,
    slug,
    itemId,
  )
}

function freeNumber(store: Store, projectId: string, wanted: string): number {
  const { highest } = store.get<{ highest: number | null }>(
    `SELECT MAX(CAST(SUBSTR(slug, :length) AS INTEGER)) AS highest FROM item_slugs
     WHERE project_id = :projectId AND slug > :prefix AND slug < :end`,
    {
      projectId,
      prefix: `${wanted}-`,
      end: `${wanted}.`,
      length: wanted.length + 2,
    },
  ) ?? { highest: 0 }
  return (highest ?? 0) + 1
}

const SLUG_MAX = 56
