import { freeSlug, slugOfTitle } from '../items/slugs'
import type { Store } from '../store/store'

// Links to pages that are still to come have their addresses from the start. Those of the same name are
// counted in the order of the source, so that an import that was stopped goes on with what it promised.
export class PlannedSlugs {
  private readonly counts = new Map<string, number>()
  private readonly given = new Set<string>()

  constructor(
    private readonly store: Store,
    private readonly projectId: string,
  ) {}

  next(fileName: string, itemId: string): string {
    const wanted = slugOfTitle(fileName.replace(/\.(?:md|markdown|csv|excalidraw)$/i, ''))
    for (let number = (this.counts.get(wanted) ?? 0) + 1; ; number++) {
      this.counts.set(wanted, number)
      const slug = number === 1 ? wanted : `${wanted}-${number}`
      const isFree = freeSlug(this.store, this.projectId, slug, itemId).slug === slug
      if (!isFree || this.given.has(slug)) continue
      this.given.add(slug)
      return slug
    }
  }
}
