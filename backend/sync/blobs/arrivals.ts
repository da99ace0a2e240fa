import type { Basis } from '../../basis'
import type { BlobFiles } from '../../blobs/blob-files'
import { goneForGood } from '../../blobs/destroyed-blobs'
import type { Exchange } from '../fleet'
import { noteUnreadableBlob } from '../log/unreadable'
import { bringBlob } from './bring'
import { Lanes } from './lanes'
import { allNamedBlobs } from './named'
import { BlobMissing, BlobUnreadable, PART_BYTES } from './parts'

const FIRST_WAIT_MS = 10_000
const LONGEST_WAIT_MS = 60 * 60 * 1000

interface Missing {
  hash: string
  size: number
}

// Brings the attachments that the records here name: what a page asks for first, then the small
// ones. One that isn't there yet is looked for again, ever more rarely.
export class BlobArrivals {
  private readonly asked = new Set<string>()
  private readonly waits = new Map<string, { until: number; ms: number }>()
  private readonly coming = new Map<string, Missing>()
  // By their hashes, the small ones first. Null: records came since they were looked for.
  private missing: Map<string, Missing> | null = null
  private readonly lanes: Lanes<Missing>

  constructor(
    private readonly exchange: Exchange,
    private readonly context: Pick<Basis, 'emit' | 'store'> & { blobs: BlobFiles },
  ) {
    this.lanes = new Lanes(
      () => this.next(),
      missing => this.fetch(missing),
    )
  }

  get failure(): unknown {
    return this.lanes.failure
  }

  get isBusy(): boolean {
    return this.lanes.isBusy
  }

  start(): void {
    this.lanes.start()
  }

  // Those that came or changed may name others.
  noteRecords(): void {
    this.missing = null
  }

  // Somebody wants to see it now. False: it isn't on its way.
  ask(hash: string): boolean {
    // Of what is named since then nobody has told.
    const isNamed = this.context.store.get('SELECT 1 FROM named_blobs WHERE hash = ?', hash)
    if (!this.missing?.has(hash) && isNamed) this.missing = this.findMissing()
    if (!this.missing?.has(hash)) return false
    this.asked.add(hash)
    this.waits.delete(hash)
    this.start()
    return true
  }

  pause(): void {
    this.lanes.pause()
  }

  close(): Promise<void> {
    return this.lanes.close()
  }

  private next(): Missing | undefined {
    this.missing ??= this.findMissing()
    const isLarge = ({ size }: Missing) => size > PART_BYTES
    // A large one never takes the places of the small ones.
    const isLargeComing = [...this.coming.values()].some(isLarge)
    const isDue = (missing: Missing | undefined): missing is Missing =>
      missing !== undefined &&
      !this.coming.has(missing.hash) &&
      (this.waits.get(missing.hash)?.until ?? 0) <= performance.now() &&
      !(isLargeComing && isLarge(missing))
    const asked = [...this.asked].map(hash => this.missing?.get(hash))
    for (const next of [...asked, ...this.missing.values()]) {
      if (!isDue(next)) continue
      this.coming.set(next.hash, next)
      return next
    }
    return undefined
  }

  private findMissing(): Map<string, Missing> {
    const { store } = this.context
    const blobs = store.all<{ hash: string }>('SELECT hash FROM blobs')
    const unwanted = new Set([...blobs.map(({ hash }) => hash), ...goneForGood(store)])
    const files = store.all<Missing>('SELECT hash, size FROM files WHERE hash IS NOT NULL')
    const sizes = new Map(files.map(({ hash, size }) => [hash, size]))
    const missing = [...allNamedBlobs(store)]
      .filter(hash => !unwanted.has(hash))
      .map(hash => ({ hash, size: sizes.get(hash) ?? 0 }))
      .sort((one, other) => one.size - other.size)
    return new Map(missing.map(each => [each.hash, each]))
  }

  private async fetch({ hash }: Missing): Promise<void> {
    try {
      await bringBlob(this.exchange, this.context.blobs, hash)
      this.missing?.delete(hash)
      this.waits.delete(hash)
      this.tell(hash)
    } catch (error) {
      if (!(error instanceof BlobMissing)) throw error
      if (error instanceof BlobUnreadable) noteUnreadableBlob(this.exchange, hash)
      const ms = Math.min((this.waits.get(hash)?.ms ?? FIRST_WAIT_MS / 2) * 2, LONGEST_WAIT_MS)
      this.waits.set(hash, { until: performance.now() + ms, ms })
    } finally {
      this.coming.delete(hash)
    }
  }

  private tell(hash: string): void {
    const { emit, store } = this.context
    if (this.asked.delete(hash)) emit('attachments:arrived', { hash })
    const items = store.all<{ itemId: string }>(
      'SELECT DISTINCT item_id AS itemId FROM files WHERE hash = ? AND item_id IS NOT NULL',
      hash,
    )
    for (const { itemId } of items) emit('files:changed', { itemId })
  }
}
