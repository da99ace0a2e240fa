import type { Store } from '../store/store'
import { isShownElsewhere } from './blob-refs'
import { madeFrom, sourcesOf } from './blob-sources'

// Pictures that the user destroyed for what they show, here or on another device: no copy from
// elsewhere brings them back.

// Inside a write. Their files go after it.
export function noteDestroyed(store: Store, hash: string, now: Date): void {
  store.run('DELETE FROM blobs WHERE hash = ?', hash)
  store.run(
    'INSERT OR IGNORE INTO destroyed_blobs (id, destroyed_at) VALUES (?, ?)',
    hash,
    now.toISOString(),
  )
}

// One that somebody destroyed elsewhere stays as long as something here shows it.
export function isDestroyed(store: Store, hash: string): boolean {
  const sql = `SELECT 1 FROM destroyed_blobs
    WHERE id = :hash AND NOT EXISTS (SELECT 1 FROM blobs WHERE hash = :hash)`
  return store.get(sql, { hash }) !== undefined
}

// What such a picture was made from, and what else came of that: where it was cut and that taken back,
// the piece shows the same. Only what nothing shows.
export function unseenRelatives(store: Store, hash: string): string[] {
  const sources = sourcesOf(store, hash)
  return [...sources, ...madeFrom(store, [hash, ...sources])].filter(
    each => each !== hash && !isShownElsewhere(store, each, null),
  )
}

// Lets go of what was destroyed elsewhere and isn't shown here any more. Answers whose files can go.
export function followDestroyed(store: Store, now: Date): string[] {
  return store
    .all<{ hash: string }>('SELECT hash FROM blobs JOIN destroyed_blobs ON id = hash')
    .flatMap(({ hash }) =>
      store.write(() => {
        if (isShownElsewhere(store, hash, null)) return []
        // Only the device on which it was cut knows them.
        const gone = [hash, ...unseenRelatives(store, hash)]
        for (const each of gone) noteDestroyed(store, each, now)
        return gone
      }),
    )
}

// Of which nothing is left here, and that nothing shows.
export function goneForGood(store: Store): string[] {
  return store
    .all<{ id: string }>('SELECT id FROM destroyed_blobs WHERE id NOT IN (SELECT hash FROM blobs)')
    .map(({ id }) => id)
    .filter(id => !isShownElsewhere(store, id, null))
}
