import type { Basis } from '../../basis'
import type { Emit } from '../../events'
import { unreadConflicts } from '../conflicts'
import type { Exchange } from '../fleet'

// What merging works with in this store.
export interface Local extends Pick<Basis, 'store' | 'now' | 'protection'> {
  news: News
}

export function localOf({
  store,
  now,
  protection,
}: Pick<Exchange, 'store' | 'now' | 'protection'>): Local {
  return { store, protection, now: () => new Date(now()), news: new News(store) }
}

// What the pages have to learn. They read everything again each time: many records are one piece
// of news.
class News {
  private hasItems = false
  private hasConflicts = false
  private readonly itemsWithFiles = new Set<string>()

  constructor(private readonly store: Basis['store']) {}

  items(): void {
    this.hasItems = true
  }

  files(itemId: string): void {
    this.itemsWithFiles.add(itemId)
  }

  conflicts(): void {
    this.hasConflicts = true
  }

  tell(emit: Emit): void {
    if (this.hasItems) emit('items:changed', {})
    for (const itemId of this.itemsWithFiles) emit('files:changed', { itemId })
    if (this.hasConflicts) emit('sync:conflicts', { conflicts: unreadConflicts(this.store) })
    this.hasItems = false
    this.hasConflicts = false
    this.itemsWithFiles.clear()
  }
}
