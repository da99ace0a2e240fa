import type { Context } from '../context'
import type { Store } from '../store/store'

type Mask = 'locked' | 'missing'

// The answers that rest on a page with a lock or on an item that is gone, by their row. The lock
// counts, not whether the page was opened in this run.
export function hiddenAnswers(store: Store): Map<number, Mask> {
  const rows = store.all<{ message: number; locked: number }>(
    `WITH hidden AS MATERIALIZED (
       SELECT item_id, COALESCE(locked, 0) AS locked
       FROM (SELECT DISTINCT item_id FROM chat_sources) LEFT JOIN items ON items.id = item_id
       WHERE items.id IS NULL OR deleted_at IS NOT NULL OR locked = 1
     )
     SELECT message, MAX(locked) AS locked FROM hidden JOIN chat_sources USING (item_id)
     GROUP BY message ORDER BY message`,
  )
  return new Map(rows.map(({ message, locked }) => [message, locked ? 'locked' : 'missing']))
}

// Tells the pages when other answers are hidden than before. Each such event empties the shown
// chat, so it must not come for anything else.
export class Masking {
  private known: string | null = null

  constructor(private readonly context: Pick<Context, 'store' | 'emit'>) {}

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
    return JSON.stringify([...hiddenAnswers(this.context.store)])
  }
}
