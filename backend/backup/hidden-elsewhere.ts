import { basename, dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { EventName } from '../../shared/channels/index'
import type { Basis } from '../basis'
import { existsSync, filesNamed, mkdir, rename, rm } from '../disk/own-files'
import { syncFolder } from '../disk/replace-file'
import type { EventQueue } from '../events'
import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'
import { openStore } from '../store/open'
import type { Store } from '../store/store'
import { isSealedPage } from '../sync/records/locked-pages'
import { packArchive, unpackFiles } from './archive-work'
import type { Backups } from './backups'
import { BLOB_NAME, DATABASE, type OpenBackup, openBackup } from './manifest'

// L4: what another device locks goes on nobody's disk here in the clear, when this store has no
// password. The page itself is sealed as it comes; here follow the log of the database, copies of its
// file and the backups. These leave the page out: should one be restored, the others bring it again.

// Changes come in bursts.
const DELAY_MS = 3000
const RETRY_MS = 60 * 60 * 1000
const LEFT_OUT = 'pages-left-out'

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
    if (!this.isOpen || this.running) return
    this.timer ??= setTimeout(() => {
      this.timer = undefined
      this.running = this.look().finally(() => {
        this.running = null
      })
    }, delayMs).unref()
  }

  private async look(): Promise<void> {
    const { log, store } = this.context
    try {
      const pages = this.hiddenPages()
      const known = leftOut(store)
      // One that was free meanwhile lies open in the backups of then.
      const still = known.filter(id => pages.includes(id))
      if (still.length < known.length) remember(store, still)
      const news = pages.filter(id => !still.includes(id))
      if (news.length === 0) return
      if (await this.leaveOut(news)) remember(store, pages)
      else this.retry()
    } catch (error) {
      if (!this.isOpen) return
      log.error('pages locked elsewhere', error)
      this.retry()
    }
  }

  private retry(): void {
    setTimeout(() => this.wake(0), RETRY_MS).unref()
  }

  private hiddenPages(): string[] {
    const { protection, store } = this.context
    if (protection.isProtected() || !store.get('SELECT 1 FROM sync_self')) return []
    const locked = store.all<{ id: string }>('SELECT id FROM items WHERE locked')
    return locked.map(({ id }) => id).filter(id => isSealedPage(store, id))
  }

  // False: some of it is out of reach now.
  private async leaveOut(pages: readonly string[]): Promise<boolean> {
    const { backups, home, store } = this.context
    while (store.giveBack()) await nextTurn()
    await store.takeInLog()
    const isLogEmpty = store.emptyLog()
    const { images, areAll } = await backups.images()
    for (const { archive } of images) {
      if (!this.isOpen) return false
      await backups.alone(async () => {
        if (!archive || !existsSync(archive)) return
        const backup = await openBackup(archive)
        if (backup) await leaveOutOf(backup, pages, join(backups.workshop, randomId(12)))
      })
    }
    // The way back from an update.
    const copies = filesNamed(home.root, `${basename(home.database)}.version-`)
    for (const path of copies) await rm(path)
    return isLogEmpty && areAll
  }
}

function leftOut(store: Store): string[] {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', LEFT_OUT)
  // Nothing but `remember` writes it.
  return row ? (JSON.parse(row.value) as string[]) : []
}

function remember(store: Store, pages: readonly string[]): void {
  store.run('REPLACE INTO meta (key, value) VALUES (?, ?)', LEFT_OUT, JSON.stringify(pages))
}

// Until the one rename the old one is there, whole.
async function leaveOutOf(
  backup: OpenBackup,
  pages: readonly string[],
  work: string,
): Promise<void> {
  const { archive, manifest, path } = backup
  const part = `${path}.part`
  try {
    if (manifest.format !== 'zelkora-image' || manifest.keys) return
    await mkdir(work, { recursive: true, mode: 0o700 })
    await unpackFiles(backup, work, [DATABASE])
    const next = join(work, 'without.db')
    if (!copyWithout(join(work, DATABASE), next, pages)) return
    const blobs = archive.names.filter(name => BLOB_NAME.test(name))
    await unpackFiles(backup, work, blobs)
    const packed = blobs.map(name => ({ name, path: join(work, basename(name)), isPacked: true }))
    await rm(part, { force: true })
    await packArchive(part, [{ name: DATABASE, path: next }, ...packed], manifest)
    await rename(part, path)
    syncFolder(dirname(path))
  } finally {
    archive.close()
    await rm(part, { force: true })
    await rm(work, { recursive: true, force: true })
  }
}

// For the other devices they aren't deleted: here nobody has ever known them. Answers whether there
// were any that could be read.
function copyWithout(path: string, next: string, pages: readonly string[]): boolean {
  const store = openStore(path)
  try {
    const readable = pages.filter(
      id => store.get('SELECT 1 FROM items WHERE id = ?', id) && !isSealedPage(store, id),
    )
    if (readable.length === 0) return false
    store.write(() => {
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
