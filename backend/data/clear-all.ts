import { basename, join } from 'node:path'
import { chipFileIds } from '../../shared/attachments/chips'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import { exchangeStore } from '../backup/restoring/restore-image'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { namedBlobs } from '../blobs/blob-refs'
import { filesNamed, mkdir, rm, rmSync } from '../disk/own-files'
import { randomId } from '../ids'
import type { Search } from '../search/search'
import type { SessionTabs } from '../session/tabs'
import type { Followers } from '../store/followers'
import { openStore } from '../store/open'
import type { Store } from '../store/store'

export type ClearNeeds = Basis & {
  backups: Backups
  blobs: BlobFiles
  exitFlush: ExitFlush
  followers: Followers
  search: Search
  sessionTabs: SessionTabs
}

// An empty database takes the place of the present one in a single step. It holds from the start
// what outlives the clearing, and nothing of the old pages stays behind in its file. Answers the
// folder of attachments when not all of them could be removed.
export async function clearAll(context: ClearNeeds): Promise<string | null> {
  const { backups, emit, exitFlush, home, search, store } = context
  // Settings outlive it, also those that are being typed. What can't be saved holds nothing up.
  await exitFlush.saveForLock()
  const work = join(backups.workshop, randomId(12))
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    const path = join(work, 'next.db')
    const next = openStore(path, store.key)
    try {
      next.write(() => copyKept(store, next))
    } finally {
      next.close()
    }
    await search.close()
    exchangeStore(context, path, join(work, 'former.db'))
  } finally {
    await rm(work, { recursive: true, force: true })
  }
  removeCopies(context)
  emit('data:cleared', undefined)
  emit('items:changed', {})
  return (await removeAttachments(context)) ? null : home.attachments
}

// Settings, templates with what they show, and what must never come back: ids and pictures.
function copyKept(from: Store, to: Store): void {
  const bodies = from.all<{ body: string }>('SELECT body FROM templates').map(({ body }) => body)
  const fileIds = JSON.stringify(bodies.flatMap(body => [...chipFileIds(body)]))
  const hashes = JSON.stringify(bodies.flatMap(body => [...namedBlobs(body)]))
  const copy = (table: string, condition = 'TRUE', ...values: unknown[]) => {
    for (const row of from.all<object>(`SELECT * FROM ${table} WHERE ${condition}`, ...values)) {
      // The page that a file was attached to is gone.
      if ('item_id' in row) row.item_id = null
      const columns = Object.keys(row)
      to.run(
        `INSERT INTO ${table} (${columns.join(', ')})
         VALUES (${columns.map(column => `:${column}`).join(', ')})`,
        row,
      )
    }
  }
  copy('store_settings')
  copy('templates')
  copy('destroyed_blobs')
  copy('used_ids')
  to.run(
    'INSERT OR IGNORE INTO used_ids SELECT value FROM json_each(?)',
    JSON.stringify(
      from
        .all<{ id: string }>('SELECT id FROM projects UNION SELECT id FROM folders')
        .map(({ id }) => id),
    ),
  )
  copy('files', 'id IN (SELECT value FROM json_each(?))', fileIds)
  copy('file_bindings', 'file_id IN (SELECT value FROM json_each(?))', fileIds)
  copy(
    'blobs',
    `hash IN (SELECT value FROM json_each(?))
     OR hash IN (SELECT hash FROM files WHERE id IN (SELECT value FROM json_each(?)))`,
    hashes,
    fileIds,
  )
}

// Older forms of the database and the layout of the tabs.
function removeCopies({ home, log, sessionTabs }: ClearNeeds): void {
  try {
    for (const kind of ['version', 'former']) {
      const copies = filesNamed(home.root, `${basename(home.database)}.${kind}-`)
      for (const path of copies) rmSync(path)
    }
    sessionTabs.clear()
  } catch (error) {
    log.error('clear', error)
  }
}

async function removeAttachments({
  blobs,
  log,
  store,
}: Basis & { blobs: BlobFiles }): Promise<boolean> {
  let isDone = true
  for (const hash of await blobs.list()) {
    if (store.get('SELECT 1 FROM blobs WHERE hash = ?', hash)) continue
    try {
      blobs.remove(hash)
    } catch (error) {
      log.error('clear', error)
      isDone = false
    }
  }
  return isDone
}
