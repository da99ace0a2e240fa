import { setTimeout as sleep } from 'node:timers/promises'
import type { SyncEnrollRequest } from '../../../shared/channels/sync'
import type { BlobFiles } from '../../blobs/blob-files'
import { rejectionText } from '../../rejection-text'
import { BlobArrivals } from '../blobs/arrivals'
import { lookAfterBlobs } from '../blobs/look'
import { BlobUploads } from '../blobs/uploads'
import { runCycle, type Stop } from '../cycle'
import type { Exchange } from '../fleet'
import { isSomebodyWaiting, lookForRequests } from '../joining/doorkeeper'
import { writeLog } from '../log/write-log'
import { StorageFailure } from '../storages/failure'
import type { FolderWatch, SyncStorage } from '../storages/storage'
import { stoppable } from './stoppable'

const SECOND_MS = 1000
const MINUTE_MS = 60 * SECOND_MS
const DAY_MS = 24 * 60 * MINUTE_MS

// While somebody writes, his page goes up only so often.
const CALM_MS = 2 * SECOND_MS
const LONGEST_WRITING_MS = 15 * SECOND_MS
const LONGEST_PAUSE_MS = 5 * MINUTE_MS
// Whoever wrote on another device a moment ago writes on there.
const LIVELY_PAUSE_MS = 10 * SECOND_MS
const LIVELY_MS = 5 * MINUTE_MS
// Each look for requests to join is billed by some servers.
const REQUESTS_MS = MINUTE_MS
const EXPECTED_REQUESTS_MS = 10 * SECOND_MS
const EXPECTING_MS = 10 * MINUTE_MS
// While somebody waits for a code.
const ANSWERS_MS = 2 * SECOND_MS
const TOO_MANY_MS = 60 * MINUTE_MS
const SIGN_OF_LIFE_DAYS = 3

export interface Listener {
  // Something of the following is different.
  onNews(): void
  onRequest(request: SyncEnrollRequest): void
  // An error of the program itself.
  onFault(error: unknown): void
}

export type EngineBasis = Omit<Exchange, 'storage' | 'resting' | 'onReceived' | 'onRead' | 'onSent'>

interface Positions {
  sent: number
  received: number
}

// Exchanges with one storage as long as sync is on: soon after a change here or there, else every
// minute, and more rarely while that fails.
export class Engine {
  // Why nothing is exchanged until the user does something.
  stop: Stop | null = null
  // What went wrong last, and may pass.
  failure: unknown = null
  // When the last cycle came to its end.
  cycleAt: Date | null = null
  // Records that went up since the last head: they keep their marks until the next one.
  sentAhead = 0
  private readonly exchange: Exchange
  private readonly uploads: BlobUploads
  private readonly arrivals: BlobArrivals
  private readonly stopping = new AbortController()
  private readonly watch: FolderWatch | undefined
  private readonly timer: NodeJS.Timeout
  private running: Promise<void> | null = null
  private looking: Promise<void> | null = null
  private failures = 0
  private nextCycleAt = 0
  private receivedAt = Number.NEGATIVE_INFINITY
  private inputAt = 0
  private nextLookAt = 0
  private expectingUntil = 0
  private tooManyUntil = 0
  // Changes here that no cycle has taken up yet.
  private change: { row: number; since: number; last: number } | null = null

  constructor(
    basis: EngineBasis,
    private readonly storage: SyncStorage,
    private readonly blobs: BlobFiles,
    private readonly listener: Listener,
  ) {
    this.exchange = {
      ...basis,
      resting: new Map(),
      storage: stoppable(storage, this.stopping.signal),
      onReceived: () => {
        this.noteReceived()
        this.arrivals.noteRecords()
        this.listener.onNews()
      },
      onRead: () => this.arrivals.start(),
      onSent: records => {
        this.sentAhead += records
        this.listener.onNews()
      },
    }
    const { emit, store } = basis
    this.uploads = new BlobUploads(this.exchange, blobs, () => this.runWithin(5 * SECOND_MS))
    this.arrivals = new BlobArrivals(this.exchange, { blobs: this.blobs, emit, store })
    this.watch = storage.watch?.(() => {
      this.failures = 0
      this.nextLookAt = 0
      this.runWithin(0)
    })
    this.timer = setInterval(() => this.tick(), SECOND_MS).unref()
  }

  get isWatchDegraded(): boolean {
    return this.watch?.isDegraded() ?? false
  }

  // Something goes up or comes in.
  get isBusy(): boolean {
    return this.running !== null || this.uploads.isBusy || this.arrivals.isBusy
  }

  // Only another name, password or key may help.
  get isAccessRefused(): boolean {
    return this.failure instanceof StorageFailure && this.failure.isAboutAccess
  }

  // J2. Somebody may try to get in.
  get hasTooManyRequests(): boolean {
    return performance.now() < this.tooManyUntil
  }

  // Joins a cycle that runs. Never rejects. Whoever asks for it wants everything to go up.
  async run(): Promise<void> {
    this.exchange.resting.clear()
    await this.runInTurn()
    const { failure, uploads } = this
    if (failure === null || failure !== uploads.failure || !uploads.isBusy) return
    // He may have made room: what goes up now says it, and not what failed before.
    this.failure = await Promise.race([
      uploads.outcome(),
      sleep(5 * SECOND_MS, null, { ref: false }),
    ])
    this.listener.onNews()
  }

  private runInTurn(): Promise<void> {
    this.running ??= this.cycle().finally(() => {
      this.running = null
      this.sentAhead = 0
      this.listener.onNews()
    })
    return this.running
  }

  // One that begins from now on.
  async runAnew(): Promise<void> {
    await this.running
    await this.run()
  }

  runWithin(ms: number): void {
    this.nextCycleAt = Math.min(this.nextCycleAt, performance.now() + ms)
  }

  // Whoever comes back to this computer wants what he wrote on another one meanwhile.
  heardInput(): void {
    const now = this.exchange.now()
    const wasAway = Math.abs(now - this.inputAt) >= MINUTE_MS
    this.inputAt = now
    if (wasAway && !this.isAccessRefused) this.runWithin(0)
  }

  // Somebody is about to bring another device in.
  expectRequests(): void {
    const now = performance.now()
    if (this.expectingUntil <= now) this.nextLookAt = 0
    this.expectingUntil = now + EXPECTING_MS
  }

  ask(hash: string): boolean {
    return this.arrivals.ask(hash)
  }

  // Resolves when nothing here uses the store any more.
  async close(): Promise<void> {
    clearInterval(this.timer)
    this.watch?.stop()
    this.stopping.abort(new Error('Sync was stopped'))
    this.storage.close?.()
    await Promise.all([this.running, this.looking])
    // A cycle may have begun some just before its end.
    await Promise.all([this.uploads.close(), this.arrivals.close()])
  }

  private tick(): void {
    this.noteChange()
    const now = performance.now()
    const isWritten =
      this.change !== null &&
      (now - this.change.last >= CALM_MS || now - this.change.since >= LONGEST_WRITING_MS)
    if (!this.running && (this.nextCycleAt <= now || (isWritten && this.failures === 0))) {
      void this.runInTurn()
    }
    const isReachable = this.cycleAt !== null && this.failures === 0 && this.stop === null
    if (!this.looking && isReachable && this.nextLookAt <= now) {
      this.nextLookAt = now + (this.expectingUntil > now ? EXPECTED_REQUESTS_MS : REQUESTS_MS)
      this.looking = this.look().finally(() => {
        this.looking = null
      })
    }
  }

  private noteChange(): void {
    const sql = 'SELECT max(row) AS row FROM sync_changes'
    const row = this.exchange.store.get<{ row: number | null }>(sql)?.row ?? null
    if (row === null) this.change = null
    else if (row !== this.change?.row) {
      const last = performance.now()
      this.change = { row, since: this.change?.since ?? last, last }
      this.listener.onNews()
    }
  }

  private async cycle(): Promise<void> {
    const before = this.positions()
    // Whoever wants another one from now on gets it.
    this.nextCycleAt = Number.POSITIVE_INFINITY
    try {
      this.stop = await runCycle(this.exchange)
      if (this.stop === null) await this.lookAfterStorage(this.positions().sent !== before.sent)
      this.settle(before)
      this.failures = 0
      this.runWithin(this.pauseMs())
    } catch (error) {
      if (this.stopping.signal.aborted) return
      this.failure = error
      if (rejectionText(error) === '') this.listener.onFault(error)
      // Servers shut out whoever tries a wrong password again and again.
      const longestMs = this.isAccessRefused ? 60 * MINUTE_MS : LONGEST_PAUSE_MS
      const pauseMs = Math.min(MINUTE_MS * 2 ** this.failures, longestMs)
      this.nextCycleAt = performance.now() + pauseMs
      this.failures++
    }
  }

  private pauseMs(): number {
    const isMissing = this.stop === 'no folder' || this.stop === 'no storage'
    // A folder may be back at any moment, and to look for it costs nothing.
    if (isMissing && this.watch) return 5 * SECOND_MS
    return performance.now() - this.receivedAt < LIVELY_MS ? LIVELY_PAUSE_MS : MINUTE_MS
  }

  private settle(before: Positions): void {
    this.change = null
    if (this.stop !== null) {
      this.uploads.pause()
      this.arrivals.pause()
      this.failure = null
      return
    }
    const { now, store } = this.exchange
    this.cycleAt = new Date(now())
    const time = this.cycleAt.toISOString()
    const after = this.positions()
    const hasSent = after.sent !== before.sent
    const hasReceived = after.received !== before.received
    if (hasSent) store.run('UPDATE sync_storage SET pushed_at = ?', time)
    if (hasReceived) {
      this.receivedAt = performance.now()
      this.noteReceived()
    }
    this.uploads.start()
    if (hasSent) this.arrivals.noteRecords()
    this.arrivals.start()
    this.failure = this.uploads.failure ?? this.arrivals.failure
  }

  private noteReceived(): void {
    const { now, store } = this.exchange
    store.run('UPDATE sync_storage SET pulled_at = ?', new Date(now()).toISOString())
  }

  private async lookAfterStorage(hasSent: boolean): Promise<void> {
    const { now, store } = this.exchange
    const known = store.get<{ blobs_looked_at: number; pushed_at: string | null }>(
      'SELECT blobs_looked_at, pushed_at FROM sync_storage',
    )
    if (!known) return
    // Also after a clock was set back.
    const isAgo = (time: number, days: number) => Math.abs(now() - time) >= days * DAY_MS
    if (isAgo(known.blobs_looked_at, 1)) await lookAfterBlobs(this.exchange)
    // Where nobody writes, the others see all the same that the device is there.
    const pushedAt = Date.parse(known.pushed_at ?? '') || 0
    if (!hasSent && isAgo(pushedAt, SIGN_OF_LIFE_DAYS)) {
      await writeLog(this.exchange, true)
    }
  }

  // Whoever wants to join gets an answer without anybody's doing.
  private async look(): Promise<void> {
    try {
      const { appeared, areTooMany } = await lookForRequests(this.exchange)
      for (const request of appeared) this.listener.onRequest(request)
      if (isSomebodyWaiting(this.exchange)) {
        this.expectingUntil = performance.now() + EXPECTING_MS
        this.nextLookAt = performance.now() + ANSWERS_MS
      }
      if (!areTooMany) return
      this.tooManyUntil = performance.now() + TOO_MANY_MS
      this.listener.onNews()
    } catch (error) {
      // What is wrong with the storage, the next cycle says.
      const isOwnFault = !this.stopping.signal.aborted && rejectionText(error) === ''
      if (isOwnFault) this.listener.onFault(error)
    }
  }

  // They grow with each head of this device, and with each one of others that was read.
  private positions(): Positions {
    const total = (sql: string) => this.exchange.store.get<{ total: number }>(sql)?.total ?? 0
    return {
      sent: total('SELECT max(number) AS total FROM sync_own_heads WHERE is_confirmed'),
      received: total('SELECT total(number) AS total FROM sync_read_heads'),
    }
  }
}
