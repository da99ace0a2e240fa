import type { BlobFiles } from '../../blobs/blob-files'
import { DamagedContent } from '../../blobs/sealed'
import type { Exchange } from '../fleet'
import { Lanes } from './lanes'
import { blobNamer, PART_BYTES, partCount, writePart } from './parts'

interface Wanted {
  hash: string
  size: number | null
  // Parts that are still to go up, the last ones first.
  parts_left: number | null
}

// Brings up what records wait for, a part at a time and the smallest first: a large attachment
// lets the small ones pass. What was cut off goes on with its next part.
export class BlobUploads {
  private readonly busy = new Set<string>()
  private readonly lanes: Lanes<Wanted>

  constructor(
    private readonly exchange: Exchange,
    private readonly blobs: BlobFiles,
    // The records that name a content can go up now.
    private readonly onUploaded: () => void,
  ) {
    this.lanes = new Lanes(
      () => this.next(),
      wanted => this.goOn(wanted),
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

  outcome(): Promise<unknown> {
    return this.lanes.outcome()
  }

  pause(): void {
    this.lanes.pause()
  }

  close(): Promise<void> {
    return this.lanes.close()
  }

  private next(): Wanted | undefined {
    const wanted = this.exchange.store.get<Wanted>(
      `SELECT hash, size, parts_left FROM sync_blobs
       WHERE state IN ('wanted', 'spoiled') AND hash NOT IN (SELECT value FROM json_each(?))
       ORDER BY size LIMIT 1`,
      JSON.stringify([...this.busy]),
    )
    if (wanted) this.busy.add(wanted.hash)
    return wanted
  }

  private async goOn(wanted: Wanted): Promise<void> {
    try {
      if (await this.isDone(wanted)) this.onUploaded()
    } catch (error) {
      if (!(error instanceof DamagedContent)) throw error
      this.giveUp(wanted.hash)
    } finally {
      this.busy.delete(wanted.hash)
    }
  }

  // Whether a content has gone up whole.
  private async isDone({ hash, size, parts_left }: Wanted): Promise<boolean> {
    const { store } = this.exchange
    const content = await this.blobs.open(hash)
    if (!content) {
      this.giveUp(hash)
      return false
    }
    try {
      if (size === null || parts_left === null) {
        const { size } = content
        const sql = 'UPDATE sync_blobs SET size = ?, parts_left = ? WHERE hash = ?'
        store.run(sql, size, partCount(size), hash)
        return false
      }
      const part = parts_left - 1
      const bytes = await content.read(part * PART_BYTES, (part + 1) * PART_BYTES)
      await writePart(this.exchange, blobNamer(store)(hash), part, size, bytes)
      store.run(
        `UPDATE sync_blobs SET parts_left = :part, state = iif(:part = 0, 'stored', state)
         WHERE hash = :hash`,
        { part, hash },
      )
      return part === 0
    } finally {
      await content.close()
    }
  }

  // Nothing has to wait for what nobody can read here.
  private giveUp(hash: string): void {
    this.exchange.store.run("UPDATE sync_blobs SET state = 'missing' WHERE hash = ?", hash)
    this.onUploaded()
  }
}
