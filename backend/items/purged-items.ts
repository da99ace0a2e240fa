import type { Basis } from '../basis'

// Which window has deleted an item for good, as long as the item is gone. The database itself notes
// when it comes back: another device can bring it.
export class PurgedItems {
  constructor(private readonly context: Pick<Basis, 'store'>) {}

  note(itemId: string, windowId: string): void {
    this.prepare()
    this.context.store.run(
      'INSERT OR REPLACE INTO purged_items (id, window) VALUES (?, ?)',
      ...[itemId, windowId],
    )
  }

  isBy(itemId: string, windowId: string): boolean {
    this.prepare()
    const sql = 'SELECT 1 FROM purged_items WHERE id = ? AND window = ?'
    return this.context.store.get(sql, itemId, windowId) !== undefined
  }

  // The notes live as long as the connection.
  private prepare(): void {
    for (const statement of NOTES) this.context.store.run(statement)
  }
}

const NOTES = [
  'CREATE TEMP TABLE IF NOT EXISTS purged_items (id TEXT PRIMARY KEY, window TEXT) WITHOUT ROWID',
  `CREATE TEMP TRIGGER IF NOT EXISTS note_return AFTER INSERT ON main.items BEGIN
     DELETE FROM purged_items WHERE id = NEW.id;
   END`,
]
