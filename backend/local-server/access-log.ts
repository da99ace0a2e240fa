/*
 * Keeps a short history of requests in one table that the servers share, each row marked with its
 * server. Every query filters by that mark, so one server's log neither shows, trims nor clears
 * the other's. Adding a row also trims, so the log needs no separate cleanup.
 */
import type { Basis } from '../basis'
import type { Store } from '../store/store'

const KEPT_ROWS = 1000

export type Logged<Entry> = Entry & { id: string; ts: string }

// Who did what through one of the local servers, the newest rows alone.
export class AccessLog<Entry extends object> {
  constructor(private readonly server: 'capture' | 'mcp') {}

  add({ now, store }: Pick<Basis, 'now' | 'store'>, entry: Entry): void {
    store.write(() => {
      store.run(
        'INSERT INTO access_log (server, ts, entry) VALUES (?, ?, ?)',
        ...[this.server, now().toISOString(), JSON.stringify(entry)],
      )
      // The offset skips the 1000 newest rows, so the subquery finds the 1001st, and it goes with
      // all older ones. With 1000 rows or fewer it yields NULL, and nothing is deleted.
      store.run(
        `DELETE FROM access_log WHERE server = :server AND id <= (
           SELECT id FROM access_log WHERE server = :server ORDER BY id DESC LIMIT 1 OFFSET :kept)`,
        { server: this.server, kept: KEPT_ROWS },
      )
    })
  }

  list(store: Store, limit: number): Logged<Entry>[] {
    // Newest first. The row's own id and ts are spread last, so they win over fields of the same
    // name in the entry.
    return store
      .all<{ id: number; ts: string; entry: string }>(
        'SELECT id, ts, entry FROM access_log WHERE server = ? ORDER BY id DESC LIMIT ?',
        ...[this.server, limit],
      )
      .map(({ entry, id, ts }) => ({ ...(JSON.parse(entry) as Entry), id: String(id), ts }))
  }

  clear(store: Store): void {
    store.run('DELETE FROM access_log WHERE server = ?', this.server)
  }
}
