import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Context } from '../context'
import { collectFiles } from '../files/collect'
import { packVersions } from '../versions/pack'
import { collectBlobs } from './collect'

// Gives the disk back what nothing needs any more: attached files, stored contents, and the room
// that deleted pages and unpacked versions had in the database.
export class Cleaner {
  private last: Promise<void> = Promise.resolve()
  private isWaiting = false
  private isClosed = false

  constructor(private readonly context: Pick<Context, 'store' | 'blobs' | 'now' | 'log'>) {}

  // Asked for during a run, it runs once more.
  run(): void {
    if (this.isWaiting) return
    this.isWaiting = true
    this.last = this.last
      .then(() => {
        this.isWaiting = false
        return this.clean()
      })
      .catch(error => {
        // The store can close under it, which harms nothing.
        if (!this.isClosed) this.context.log.error('cleaning', error)
      })
  }

  open(): void {
    this.isClosed = false
  }

  close(): void {
    this.isClosed = true
  }

  private async clean(): Promise<void> {
    if (this.isClosed) return
    await collectFiles(this.context)
    await collectBlobs(this.context)
    await packVersions(this.context.store)
    while (!this.isClosed && this.context.store.giveBack()) await nextTurn()
  }
}
