import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { namedBlobs } from '../blobs/blob-refs'
import { followDestroyed, isDestroyed } from '../blobs/destroyed-blobs'
import { agreedTime, latestTime } from '../store/agreed-time'
import type { Store } from '../store/store'

const KEPT_DAYS = 7

// Removes the blobs that nothing has named for a week: until then an undo in an open page
// can still bring a picture back.
export async function collectBlobs(
  context: Pick<Basis, 'store' | 'now'> & { blobs: BlobFiles },
): Promise<void> {
  const { store, blobs, now } = context
  await enterStrays(context)
  for (const hash of followDestroyed(store, now())) blobs.remove(hash)
  const time = now().toISOString()
  const oldest = new Date(agreedTime(store, now()) - KEPT_DAYS * 24 * 60 * 60 * 1000).toISOString()

  const due = store.write(() => {
    store.run(
      `UPDATE blobs SET unnamed_since = NULL
       WHERE unnamed_since IS NOT NULL AND hash IN (SELECT hash FROM named_blobs)`,
    )
    store.run(
      `UPDATE blobs SET unnamed_since = ?
       WHERE unnamed_since IS NULL AND hash NOT IN (SELECT hash FROM named_blobs)`,
      time,
    )
    // By a clock that was ahead: it would stay for years.
    const latest = new Date(latestTime(store, now())).toISOString()
    store.run('UPDATE blobs SET unnamed_since = :latest WHERE unnamed_since > :latest', { latest })
    return store.all<{ hash: string }>('SELECT hash FROM blobs WHERE unnamed_since <= ?', oldest)
  })
  if (due.length === 0) return

  const named = await namedInOtherTexts(store)
  for (const { hash } of due) {
    if (named.has(hash)) {
      // Looked for again in a week: these texts are many.
      store.write(() => store.run('UPDATE blobs SET unnamed_since = ? WHERE hash = ?', time, hash))
    } else {
      // Saved again or put into a page in the meantime, it stays.
      const isGone = store.write(() =>
        store.run(
          `DELETE FROM blobs WHERE hash = ? AND unnamed_since <= ?
           AND hash NOT IN (SELECT hash FROM named_blobs)`,
          hash,
          oldest,
        ),
      )
      if (isGone) blobs.remove(hash)
    }
    await nextTurn()
  }
}

// Files that the store does not know: it was put back from a backup, or the program ended
// just before it wrote them down. They get their week too.
async function enterStrays({
  store,
  blobs,
  now,
}: Pick<Basis, 'store' | 'now'> & { blobs: BlobFiles }): Promise<void> {
  const files = await blobs.list()
  const hashes = store.all<{ hash: string }>('SELECT hash FROM blobs').map(({ hash }) => hash)
  const known = new Set(hashes)
  const strays: string[] = []
  for (const hash of files) {
    if (known.has(hash)) continue
    // Another program can have held the file when it was to go.
    if (isDestroyed(store, hash)) blobs.remove(hash)
    else strays.push(hash)
  }
  if (strays.length === 0) return
  store.write(() => {
    for (const hash of strays) enterBlob(store, hash, now())
  })
}

// Its week begins anew each time it is saved.
export function enterBlob(store: Store, hash: string, now: Date): void {
  store.run('DELETE FROM destroyed_blobs WHERE id = ?', hash)
  store.run(
    'INSERT OR REPLACE INTO blobs (hash, unnamed_since) VALUES (?, ?)',
    hash,
    now.toISOString(),
  )
}

async function namedInOtherTexts(store: Store): Promise<Set<string>> {
  const named = new Set<string>()
  for await (const text of otherTexts(store)) for (const hash of namedBlobs(text)) named.add(hash)
  return named
}

// What can bring pictures and chips back into a page: templates, and the undo histories.
export async function* otherTexts(store: Store): AsyncGenerator<string> {
  const texts = store.all<{ text: string }>(
    'SELECT body AS text FROM templates UNION ALL SELECT body FROM projects WHERE body IS NOT NULL',
  )
  for (const { text } of texts) yield text

  // One at a time: the undo histories are the largest texts of all.
  let last = ''
  for (;;) {
    const history = store.get<{ item_id: string; state: string }>(
      'SELECT item_id, state FROM editor_history WHERE item_id > ? ORDER BY item_id LIMIT 1',
      last,
    )
    if (!history) return
    yield history.state
    last = history.item_id
    await nextTurn()
  }
}
