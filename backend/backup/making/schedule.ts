import type { Basis } from '../../basis'
import type { BlobFiles } from '../../blobs/blob-files'
import type { OwnImages } from './own-images'

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
// After the store was opened. The window stands by then, and many a run ends within half a minute.
const FIRST_MS = 5 * 1000
// The first backup after opening may come at this share of the interval: who opens the store for a
// moment each day does so earlier on some days.
const COMES_EARLIER = 0.9
// After one that failed.
const RETRY_MS = HOUR_MS

export interface Works {
  readonly isBusy: boolean
  // The last backup: a lock or the end of the program has cut it off.
  readonly isUnfinished: boolean
  // Waits for what is under way.
  idle(): Promise<void>
  runDue(): Promise<void>
  keepFormerStores(): void
  readonly areImagesProtected: boolean
  protectImages(): Promise<void>
}
type Work = 'run' | 'keepFormerStores' | 'protectImages'

// When which of them is due. All times are those of the uptime.
export class BackupSchedule {
  private first: NodeJS.Timeout | undefined
  private readonly timer: NodeJS.Timeout
  private madeAt = Number.NEGATIVE_INFINITY
  private readonly failedAt = new Map<Work, number>()
  // A backup fell due while attachments are being sealed.
  private isWaiting = false

  constructor(
    private readonly context: Basis & { blobs: BlobFiles },
    private readonly works: Works,
  ) {
    // Asked each minute: a machine that slept and a changed setting need nothing more.
    this.timer = setInterval(() => this.look(), MINUTE_MS).unref()
  }

  storeOpened(): void {
    clearTimeout(this.first)
    // Behind what is under way: the next look may come too late.
    const look = () => this.works.idle().then(() => this.look(COMES_EARLIER))
    this.first = setTimeout(() => void look().catch(() => {}), FIRST_MS).unref()
  }

  attachmentsSealed(): void {
    if (this.isWaiting) this.look()
  }

  close(): void {
    clearTimeout(this.first)
    clearInterval(this.timer)
  }

  made(): void {
    this.madeAt = this.context.uptime()
    this.failedAt.delete('run')
  }

  failed(work: Work): void {
    this.failedAt.set(work, this.context.uptime())
  }

  // What an earlier run has done.
  recall({ lastBackupAt, lastFailure }: OwnImages['state']): void {
    this.madeAt = this.uptimeAt(lastBackupAt)
    this.failedAt.set('run', this.uptimeAt(lastFailure?.at))
  }

  // What the clock puts into the future was done nobody knows when.
  private uptimeAt(time: string | null | undefined): number {
    const agoMs = time ? this.context.now().getTime() - Date.parse(time) : -1
    return agoMs < 0 ? Number.NEGATIVE_INFINITY : this.context.uptime() - agoMs
  }

  private look(share = 1): void {
    const { context, works } = this
    const { blobs, settings, store, uptime } = context
    if (store.isLocked || works.isBusy) return
    if (this.mayTry('keepFormerStores')) works.keepFormerStores()
    if (!works.areImagesProtected && blobs.isAllSealed && this.mayTry('protectImages')) {
      void works.protectImages()
    }
    const { enabled, intervalHours } = settings.onDevice().backup
    const hasAged = uptime() - this.madeAt >= share * intervalHours * HOUR_MS
    const isDue = (works.isUnfinished || (enabled && hasAged)) && this.mayTry('run')
    this.isWaiting = isDue && blobs.isSealing
    if (isDue && !this.isWaiting) void works.runDue()
  }

  private mayTry(work: Work): boolean {
    const failedAt = this.failedAt.get(work) ?? Number.NEGATIVE_INFINITY
    return this.context.uptime() - failedAt >= RETRY_MS
  }
}
