import type { Store } from '../store/store'

// Which stored pictures were made of which others, by cutting them or drawing over them.

export function noteSource(store: Store, hash: string, source: string): void {
  const sql = 'INSERT OR IGNORE INTO blob_sources (hash, source) VALUES (?, ?)'
  if (hash !== source) store.write(() => store.run(sql, hash, source))
}

// All that this one was made from.
export function sourcesOf(store: Store, hash: string): string[] {
  return related(store, [hash], { from: 'hash', to: 'source' })
}

// All that was made from one of these.
export function madeFrom(store: Store, hashes: readonly string[]): string[] {
  return related(store, hashes, { from: 'source', to: 'hash' })
}

function related(
  store: Store,
  hashes: readonly string[],
  { from, to }: { from: 'hash' | 'source'; to: 'hash' | 'source' },
): string[] {
  const rows = store.all<{ hash: string }>(
    `WITH RECURSIVE reached (hash) AS (
       SELECT value FROM json_each(:hashes)
       UNION SELECT made.${to} FROM blob_sources AS made JOIN reached ON made.${from} = reached.hash
     )
     SELECT hash FROM reached WHERE hash NOT IN (SELECT value FROM json_each(:hashes))`,
    { hashes: JSON.stringify(hashes) },
  )
  return rows.map(row => row.hash)
}
