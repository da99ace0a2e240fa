import { setImmediate as nextTurn } from 'node:timers/promises'
import { Turns } from '../../shared/turns'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { collectFiles } from '../files/collect'
import { purgeExpired } from '../items/trash'
import type { StoreFollower } from '../store/follower'
import { packVersions } from '../versions/pack'
import { collectBlobs } from './collect'

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS

// Gives the disk back what nothing needs any more: attached files, stored contents, and the room
// that deleted pages and unpacked versions had in the database.
export class Cleaner implements StoreFollower {
  private readonly turns = new Turns()
  private isWaiting = false
  private isClosed = false
  private firstRun: NodeJS.Timeout | undefined
  private rounds: NodeJS.Timeout | undefined

  constructor(private readonly context: Basis & { blobs: BlobFiles }) {}

  storeOpened(): void {
    this.isClosed = false
    this.emptyTrash()
    // What the last run left. Not while the first pages open.
    this.firstRun = setTimeout(() => this.run(), MINUTE_MS).unref()
    this.rounds = setInterval(() => {
      this.emptyTrash()
      this.run()
    }, HOUR_MS).unref()
  }

  storeCloses(): void {
    this.isClosed = true
    clearTimeout(this.firstRun)
    clearInterval(this.rounds)
  }

  // Asked for during a run, it runs once more.
  run(): void {
    if (this.isWaiting) return
    this.isWaiting = true
    this.turns
      .take(() => {
        this.isWaiting = false
        return this.clean()
      })
      .catch(error => {
        // The store can close under it, which harms nothing.
        if (!this.isClosed) this.context.log.error('cleaning', error)
      })
  }

  // On a full disk that has to wait, and the store opens all the same.
  private emptyTrash(): void {
    purgeExpired(this.context).catch(error => {
      if (!this.isClosed) this.context.log.error('trash', error)
    })
  }

  private async clean(): Promise<void> {
    if (this.isClosed) return
    await collectFiles(this.context)
    await collectBlobs(this.context)
    await packVersions(this.context.store)
    while (!this.isClosed && this.context.store.giveBack()) await nextTurn()
  }
}
