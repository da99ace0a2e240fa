/*
 * Compares the program's search with a direct query on the same database. The library is filled
 * before the program starts; then the program and a second, read-only connection answer the same
 * eight queries in turn, and each side's figure is the average time of a query.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { startProgram } from '../program'
import { fillLibrary } from './library'
import { compare, type Row } from './measure'

// As they come while somebody types: from what stands in every page to what is nowhere.
const QUERIES = ['по', 'про', 'прод', 'продавец', 'зимн', 'зимний по', 'абракадабра', 'нигдетакого']

export const searchRows: Row[] = [
  {
    name: 'a search over 100,000 items with 200 MB of text, from request to answer',
    against: 'the bare full-text query for the best 30 rows',
    aim: 2,
    async measure() {
      const home = mkdtempSync(join(tmpdir(), 'zelkora-bench-'))
      fillLibrary(home)
      const program = await startProgram(home)
      const db = new Database(join(home, 'zelkora.db'), { readonly: true })
      try {
        const bare = db.prepare(
          'SELECT rowid FROM search_index WHERE search_index MATCH ? ORDER BY rank LIMIT 30',
        )
        const options = { scope: 'space', sort: 'relevance', limit: 30 } as const
        // For the bare side each word becomes a quoted prefix: зимний по turns into "зимний" *
        // "по" *, which FTS5 reads as both having to occur.
        return await compare(
          () => averageOf(query => program.invoke('search:query', { query, ...options })),
          () => averageOf(query => bare.all(query.replace(/\S+/g, '"$&" *'))),
        )
      } finally {
        db.close()
        await program.kill()
        rmSync(home, { recursive: true, force: true })
      }
    },
  },
]

async function averageOf(search: (query: string) => unknown): Promise<number> {
  const start = performance.now()
  // One at a time, so the queries don't delay each other.
  for (const query of QUERIES) await search(query)
  return (performance.now() - start) / QUERIES.length
}
