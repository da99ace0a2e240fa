import type { AttachmentsEncryptionOutcome } from '../../shared/channels/storage'
import type { Basis } from '../basis'
import { agreedTime } from '../store/agreed-time'
import type { StoreFollower } from '../store/follower'
import type { Followers } from '../store/followers'
import type { BlobFile, BlobFiles } from './blob-files'
import { DamagedContent, keyIdOf } from './sealed'

const PROGRESS_MS = 250
const ALL_SEALED = 'attachments-sealed'
const FOREIGN_SINCE = 'attachments-foreign-since'
const FOREIGN_KEPT_MS = 30 * 24 * 60 * 60 * 1000

// Seals the attachments that lay in the store before it got its password, one after the other,
// while the program goes on. A run that was cut off goes on when the store is opened next.
export class AttachmentEncryption implements StoreFollower {
  private last: AttachmentsEncryptionOutcome | undefined
  private running: { stop: AbortController; ended: Promise<void> } | null = null

  constructor(private readonly context: Basis & { blobs: BlobFiles; followers: Followers }) {}

  storeOpened(): void {
    this.wake()
  }

  storeRecoded(): void {
    this.wake()
  }

  // Resolves when the key isn't needed any more.
  async storeCloses(): Promise<void> {
    this.running?.stop.abort()
    await this.running?.ended
  }

  get isAtWork(): boolean {
    return this.running !== null
  }

  get outcome(): AttachmentsEncryptionOutcome | undefined {
    return this.running ? { status: 'busy', failed: 0 } : this.last
  }

  private wake(): void {
    const { blobs, log, protection, store } = this.context
    if (this.running || blobs.isUnsealing || !protection.isProtected()) return
    const key = protection.key('attachments')
    if (!key) {
      this.finish({ status: 'no-key', failed: 0 })
      return
    }
    blobs.isAllSealed = store.get('SELECT 1 FROM meta WHERE key = ?', ALL_SEALED) !== undefined
    blobs.isSealing = true
    const stop = new AbortController()
    const ended = this.sealAll(key, stop.signal)
      .catch((error): AttachmentsEncryptionOutcome => {
        log.error('attachments', error)
        return { status: 'scan-failed', failed: 0 }
      })
      .then(outcome => {
        this.running = null
        blobs.isSealing = false
        if (!outcome) return
        this.finish(outcome)
        this.context.followers.tell('storeSealed')
      })
    this.running = { stop, ended }
  }

  // Gives all of them back, and then has the password taken off. When either fails the store stays
  // as protected as it was.
  async decryptAll(takeOff: () => Promise<void>): Promise<void> {
    await this.storeCloses()
    const { blobs, log, protection } = this.context
    const key = protection.key('attachments')
    if (!key) throw new Error('The attachments have no key')
    this.remember(false)
    blobs.isUnsealing = true
    try {
      await blobs.settle()
      const sealed = (await blobs.files()).filter(({ keyId }) => keyId === keyIdOf(key))
      for (const { hash } of sealed) {
        await blobs.convert(hash, key, null).catch(error => {
          // Nothing could read it before either.
          if (!(error instanceof DamagedContent)) throw error
          log.error('attachments', error)
        })
      }
      await takeOff()
      this.last = undefined
    } finally {
      blobs.isUnsealing = false
      this.wake()
    }
  }

  // Null: it was stopped.
  private async sealAll(
    key: Uint8Array,
    signal: AbortSignal,
  ): Promise<AttachmentsEncryptionOutcome | null> {
    const { blobs, emit, log } = this.context
    await blobs.settle()
    const files = await blobs.files()
    this.removeForeign(files.filter(({ keyId }) => keyId && keyId !== keyIdOf(key)))
    const open = files.filter(({ keyId }) => !keyId)
    let failed = 0
    let toldAt = 0
    for (const [done, { hash }] of open.entries()) {
      if (performance.now() - toldAt >= PROGRESS_MS) {
        toldAt = performance.now()
        emit('storage:attachments-progress', { done, total: open.length, failed })
      }
      try {
        await blobs.convert(hash, null, key, signal)
      } catch (error) {
        if (signal.aborted) return null
        log.error('attachments', error)
        // One that somebody exchanged is none of the store's.
        if (!(error instanceof DamagedContent)) failed += 1
      }
    }
    if (signal.aborted) return null
    if (failed === 0) this.remember(true)
    return { status: 'done', failed }
  }

  // What a store had that a restored one replaced. It goes after a month: until then somebody may
  // put the former database back by hand.
  private removeForeign(files: readonly BlobFile[]): void {
    const { blobs, now, store } = this.context
    const since = store.get<{ value: string }>(
      'SELECT value FROM meta WHERE key = ?',
      FOREIGN_SINCE,
    )
    if (files.length > 0 && !since) {
      store.run('INSERT INTO meta (key, value) VALUES (?, ?)', FOREIGN_SINCE, now().toISOString())
    }
    if (!since || agreedTime(store, now()) - Date.parse(since.value) < FOREIGN_KEPT_MS) return
    for (const file of files) blobs.removeFile(file)
    store.run('DELETE FROM meta WHERE key = ?', FOREIGN_SINCE)
  }

  private remember(isAllSealed: boolean): void {
    const { blobs, store } = this.context
    blobs.isAllSealed = isAllSealed
    store.run('DELETE FROM meta WHERE key = ?', ALL_SEALED)
    if (isAllSealed) store.run("INSERT INTO meta (key, value) VALUES (?, 'yes')", ALL_SEALED)
  }

  private finish(outcome: AttachmentsEncryptionOutcome): void {
    this.last = outcome
    this.context.emit('storage:attachments-outcome', outcome)
  }
}
