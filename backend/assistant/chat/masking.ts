import type { EventName, Events } from '../../../shared/channels/index'
import type { Basis } from '../../basis'
import type { EventQueue } from '../../events'
import type { StoreFollower } from '../../store/follower'
import type { Store } from '../../store/store'

type Mask = 'locked' | 'missing'

export type HiddenSources = ReadonlyMap<string, Mask>

// Pages with a lock and items that are gone, as far as answers rest on them. The lock counts, not
// whether the page was opened in this run.
export function hiddenSources(store: Store): HiddenSources {
  // Jumps from item to item: as a rule many answers rest on the same.
  const rows = store.all<{ id: string; locked: number }>(
    `WITH RECURSIVE source (id) AS (
       SELECT MIN(item_id) FROM chat_sources
       UNION ALL
       SELECT (SELECT MIN(item_id) FROM chat_sources WHERE item_id > id)
       FROM source WHERE id IS NOT NULL
     )
     SELECT source.id, COALESCE(locked, 0) AS locked
     FROM source LEFT JOIN items ON items.id = source.id
     WHERE source.id IS NOT NULL AND (items.id IS NULL OR deleted_at IS NOT NULL OR locked = 1)`,
  )
  return new Map(rows.map(({ id, locked }) => [id, locked ? 'locked' : 'missing']))
}

// Of an answer that rests on these items.
export function maskOf(sources: readonly string[], hidden: HiddenSources): Mask | undefined {
  const masks = sources.map(id => hidden.get(id))
  return masks.includes('locked') ? 'locked' : masks.find(mask => mask !== undefined)
}

// Tells the pages when answers rest on other hidden items than before. Each such event empties the shown
// chat, so it must not come for anything else.
export class Masking implements StoreFollower {
  private known: string | null = null

  constructor(
    private readonly context: Pick<Basis, 'store' | 'emit'>,
    events: EventQueue,
  ) {
    events.listen((name, payload) => {
      if (name !== ('items:changed' satisfies EventName) || context.store.isLocked) return
      // A lock or a deletion reaches more than the fields of single items.
      if (!(payload as Events['items:changed']).items) this.check()
    })
  }

  storeOpened(): void {
    this.remember()
  }

  storeReplaced(): void {
    this.remember()
  }

  storeLocked(): void {
    this.known = null
  }

  // Messages came or went.
  remember(): void {
    this.known = this.read()
  }

  // Items changed.
  check(): void {
    const before = this.known
    this.remember()
    if (before !== null && before !== this.known) {
      this.context.emit('chat:masking-changed', undefined)
    }
  }

  private read(): string {
    return JSON.stringify([...hiddenSources(this.context.store)])
  }
}
