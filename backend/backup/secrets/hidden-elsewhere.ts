import { basename, dirname, join } from 'node:path'
import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises'
import type { EventName } from '../../../shared/channels/index'
import type { Basis } from '../../basis'
import { copyFile, existsSync, filesNamed, mkdir, rename, rm } from '../../disk/own-files'
import { syncFolder } from '../../disk/replace-file'
import type { EventQueue } from '../../events'
import { randomId } from '../../ids'
import { formerName, isEncrypted } from '../../keys/key-file'
import type { StoreFollower } from '../../store/follower'
import { openStore } from '../../store/open'
import type { Store } from '../../store/store'
import { timesHidden } from '../../sync/records/hidden-texts'
import { isPartlyOpen, isSealedPage } from '../../sync/records/locked-pages'
import { checkDatabase, unpackFiles } from '../archive-work'
import type { Backups } from '../backups'
import { BLOB_NAME, DATABASE, type OpenBackup, openBackup } from '../manifest'
import { rewriteArchive } from './rewrite-archive'

// Rule L4 of docs/sync.md: what another device locks goes on nobody's disk here in the clear, when this
// store has no password. The page itself is sealed as it comes; here follow the log of the database,
// copies of its file and the backups. These leave the page out: should one be restored, the others
// bring it again.

// Changes come in bursts.
const DELAY_MS = 3000
const RETRY_MS = 60 * 60 * 1000
const LOG_PAUSE_MS = 100
const LOG_TRIES = 50
const CLEARED = 'sealed-texts-cleared'
// Beside the folders of backups: the database itself, with its copies in the home.
const DATABASE_ITSELF = ''

export class HiddenElsewhere implements StoreFollower {
  private timer: NodeJS.Timeout | undefined
  private isOpen = false
  private running: Promise<void> | null = null

  constructor(
    private readonly context: Basis & { backups: Backups },
    events: EventQueue,
  ) {
    events.listen(name => {
      if (name === ('items:changed' satisfies EventName)) this.wake(DELAY_MS)
    })
  }

  storeOpened(): void {
    this.isOpen = true
    this.wake(DELAY_MS)
  }

  async storeCloses(): Promise<void> {
    this.isOpen = false
    clearTimeout(this.timer)
    this.timer = undefined
    await this.running
  }

  private wake(delayMs: number): void {
    if (!this.isOpen) return
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      // What has changed since it began is for the next one.
      if (this.running) return this.wake(DELAY_MS)
      this.running = this.look().finally(() => {
        this.running = null
      })
    }, delayMs).unref()
  }

  private async look(): Promise<void> {
    const { backups, log, protection, store } = this.context
    try {
      if (protection.isProtected()) return
      const times = timesHidden(store)
      const places = [DATABASE_ITSELF, ...backups.folders.all]
      const due = places.filter(place => timesCleared(store, place) !== times)
      if (due.length === 0) return
      const pages = this.hiddenPages()
      let areAll = true
      for (const place of due) {
        const isDone = await (place ? this.leaveOutIn(place, pages) : this.leaveOut(pages))
        if (isDone) noteCleared(store, place, times)
        else areAll = false
      }
      if (!areAll) this.retry()
    } catch (error) {
      // It goes on when the store is opened next.
      if (!this.isOpen || backups.isBreakingOff) return
      log.error('pages locked elsewhere', error)
      this.retry()
    }
  }

  private retry(): void {
    setTimeout(() => this.wake(0), RETRY_MS).unref()
  }

  private hiddenPages(): string[] {
    const { store } = this.context
    const locked = store.all<{ id: string }>('SELECT id FROM items WHERE locked')
    return locked.map(({ id }) => id).filter(id => isSealedPage(store, id))
  }

  // Of the store's file and of its copies beside it. False: some of it is out of reach now.
  private async leaveOut(pages: readonly string[]): Promise<boolean> {
    const { backups, home, store } = this.context
    while (store.giveBack()) await nextTurn()
    await store.takeInLog()
    let isLogEmpty = store.emptyLog()
    // Whoever reads from it now is done in a moment.
    for (let tries = 0; !isLogEmpty && tries < LOG_TRIES; tries++) {
      await sleep(LOG_PAUSE_MS)
      if (!this.isOpen) return false
      isLogEmpty = store.emptyLog()
    }
    // The way back from an update.
    const copies = filesNamed(home.root, `${basename(home.database)}.version-`)
    for (const path of copies) await rm(path)
    // Those that a backup took the place of.
    const formers = filesNamed(home.root, formerName(home)).filter(path => /\d$/.test(path))
    for (const path of formers) {
      await backups.alone(() => leaveOutOfFormer(path, pages, join(backups.workshop, randomId(12))))
    }
    return isLogEmpty
  }

  // The same for the backups in a folder.
  private async leaveOutIn(folder: string, pages: readonly string[]): Promise<boolean> {
    const { backups } = this.context
    if (await backups.folders.isAway(folder)) return false
    await backups.alone(() => backups.packFormerStores())
    for (const { archive } of await backups.alone(() => backups.folders.find(folder))) {
      if (!this.isOpen) return false
      await backups.alone(async () => {
        if (!archive || !existsSync(archive)) return
        const backup = await openBackup(archive)
        if (backup) await leaveOutOf(backup, pages, backups.workshop)
      })
    }
    return true
  }
}

// How many of the times that something was hidden have been followed up in a place.
function timesCleared(store: Store, place: string): number {
  return clearedAt(store)[place] ?? 0
}

function clearedAt(store: Store): Record<string, number> {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', CLEARED)
  // Nothing but `noteCleared` writes it.
  return row ? (JSON.parse(row.value) as Record<string, number>) : {}
}

function noteCleared(store: Store, place: string, times: number): void {
  const text = JSON.stringify({ ...clearedAt(store), [place]: times })
  store.run('REPLACE INTO meta (key, value) VALUES (?, ?)', CLEARED, text)
}

// A damaged one stays as it is: it may hold the only form of what somebody has written.
async function leaveOutOfFormer(
  path: string,
  pages: readonly string[],
  work: string,
): Promise<void> {
  if (!existsSync(path) || isEncrypted(path)) return
  const copy = join(work, DATABASE)
  const next = join(work, 'without.db')
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    for (const end of ['', '-wal']) {
      if (existsSync(path + end)) await copyFile(path + end, copy + end)
    }
    if (!(await isSound(copy)) || !copyWithout(copy, next, pages)) return
    // Takes in its log, which the new one would take for its own.
    if (existsSync(`${path}-wal`)) await checkDatabase({ path, key: null })
    await rename(next, path)
    syncFolder(dirname(path))
  } finally {
    await rm(work, { recursive: true, force: true })
  }
}

function isSound(path: string): Promise<boolean> {
  return checkDatabase({ path, key: null }).then(
    () => true,
    error => {
      if (error.code === 'ENDED') throw error
      return false
    },
  )
}

function leaveOutOf(backup: OpenBackup, pages: readonly string[], workshop: string): Promise<void> {
  const { archive, manifest } = backup
  return rewriteArchive(backup, workshop, async work => {
    if (manifest.format !== 'zelkora-image' || manifest.keys) return null
    await unpackFiles(backup, work, [DATABASE])
    const next = join(work, 'without.db')
    if (!copyWithout(join(work, DATABASE), next, pages)) return null
    const blobs = archive.names.filter(name => BLOB_NAME.test(name))
    await unpackFiles(backup, work, blobs)
    const packed = blobs.map(name => ({ name, path: join(work, basename(name)), isPacked: true }))
    return { files: [{ name: DATABASE, path: next }, ...packed], manifest }
  })
}

// For the other devices they aren't deleted: here nobody has ever known them. Answers whether there
// was anything that could be read.
function copyWithout(path: string, next: string, pages: readonly string[]): boolean {
  const store = openStore(path)
  try {
    const readable = pages.filter(
      id => store.get('SELECT 1 FROM items WHERE id = ?', id) && isPartlyOpen(store, id),
    )
    // Copied before its unused pages were cleared, it has them too.
    const times = timesHidden(store)
    if (readable.length === 0 && times === timesCleared(store, DATABASE_ITSELF)) return false
    store.write(() => {
      noteCleared(store, DATABASE_ITSELF, times)
      for (const id of readable) {
        const record = `item/${id}`
        store.run('DELETE FROM search_index WHERE rowid = (SELECT row FROM items WHERE id = ?)', id)
        store.run('DELETE FROM sync_conflicts WHERE item_id = ?', id)
        store.run('DELETE FROM items WHERE id = ?', id)
        store.run('DELETE FROM sync_records WHERE id = :record OR lost_from = :record', { record })
        store.run('DELETE FROM sync_changes WHERE record = ?', record)
      }
    })
    store.copyTo(next)
    return true
  } finally {
    store.close()
  }
}
