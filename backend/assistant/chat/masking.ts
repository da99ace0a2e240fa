import type { EventName, Events } from '../../../shared/channels/index'
import type { Basis } from '../../basis'
import type { EventQueue } from '../../events'
import type { StoreFollower } from '../../store/follower'
import type { Store } from '../../store/store'

type Mask = 'locked' | 'missing'

// Of answers, by their rows. Pages with a lock hide all that rests on them, items that are gone only
// what was asked about them. The lock counts, not whether the page was opened in this run.
export function hiddenAnswers(store: Store, rows: readonly number[]): ReadonlyMap<number, Mask> {
  const hidden = store.all<{ message: number; mask: Mask }>(
    // "locked" comes before "missing".
    `SELECT message, min(${maskSql('items')}) AS mask
     FROM chat_sources LEFT JOIN items ON items.id = item_id
     WHERE message IN (SELECT value FROM json_each(?)) AND (is_subject OR items.locked)
     GROUP BY message HAVING mask IS NOT NULL`,
    JSON.stringify(rows),
  )
  return new Map(hidden.map(({ mask, message }) => [message, mask]))
}

// Of a row of the items, which may be missing.
function maskSql(row: string): string {
  return `CASE WHEN ${row}.locked THEN 'locked'
    WHEN ${row}.id IS NULL OR ${row}.deleted_at IS NOT NULL THEN 'missing' END`
}

// Tells the pages when answers rest on other hidden items than before. Each such event empties the shown
// chat, so it must not come for anything else. The database notes which items were hidden or
// shown: a year of answers rests on thousands, and few of them change.
export class Masking implements StoreFollower {
  private isOpen = false

  constructor(
    private readonly context: Pick<Basis, 'store' | 'emit'>,
    events: EventQueue,
  ) {
    events.listen((name, payload) => {
      if (name !== ('items:changed' satisfies EventName) || !this.isOpen) return
      // A lock or a deletion reaches more than the fields of single items.
      if (!(payload as Events['items:changed']).items) this.check()
    })
  }

  storeOpened(): void {
    this.isOpen = true
    this.follow()
    // What changed before it was closed for a moment.
    this.check()
  }

  // Events come late, and nobody may write any more.
  storeCloses(): void {
    this.isOpen = false
  }

  // The notes went with the connection.
  storeRecoded(): void {
    this.follow()
  }

  storeReplaced(): void {
    this.follow()
  }

  check(): void {
    const { store, emit } = this.context
    const changed = store.get(
      `SELECT 1 FROM masks_before AS before LEFT JOIN items ON items.id = before.id
       WHERE before.mask IS NOT ${maskSql('items')}
         AND EXISTS (SELECT 1 FROM chat_sources WHERE item_id = before.id
           AND (is_subject OR 'locked' IN (before.mask, ${maskSql('items')})))`,
    )
    store.run('DELETE FROM masks_before')
    if (changed) emit('chat:masking-changed', undefined)
  }

  private follow(): void {
    for (const statement of CHANGE_NOTES) this.context.store.run(statement)
  }
}

// They live as long as the connection, and a write that is taken back takes its notes along. Of
// several changes the first one counts.
const CHANGE_NOTES = [
  'CREATE TEMP TABLE IF NOT EXISTS masks_before (id TEXT PRIMARY KEY, mask TEXT) WITHOUT ROWID',
  ...[
    ['INSERT', 'NEW.id', "'missing'"],
    ['UPDATE OF locked, deleted_at', 'OLD.id', maskSql('OLD')],
    ['DELETE', 'OLD.id', maskSql('OLD')],
  ].map(
    ([event, id, mask], at) =>
      `CREATE TEMP TRIGGER IF NOT EXISTS note_mask_${at} AFTER ${event} ON main.items BEGIN
         INSERT OR IGNORE INTO masks_before (id, mask) VALUES (${id}, ${mask});
       END`,
  ),
]
