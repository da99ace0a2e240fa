import { isDeepStrictEqual } from 'node:util'
import type { StorageChoice, SyncStatus } from '../../../shared/channels/sync'
import { t } from '../../../shared/translate'
import type { Context } from '../../context'
import { rejectionText, UserError } from '../../errors'
import { randomId } from '../../ids'
import { refusal } from '../../storage/refusal'
import { STORE_LOCKED } from '../../store/store'
import type { Exchange } from '../fleet'
import { firstNotice, silentDevices } from '../notices'
import { openStorage } from '../open-storage'
import { removeSpareProject } from '../spare-project'
import type { SyncStorage } from '../storage'
import { chooseStorage, chosenStorage } from './chosen-storage'
import { Engine } from './engine'
import { refusalKeys } from './words'

type Basis = Pick<Context, 'blobs' | 'emit' | 'log' | 'now' | 'protection' | 'settings' | 'store'>

// Sync in the running program. It goes on as long as the store is open and the user wants it.
export class Sync {
  // The storage of a fleet that the user is about to join. Until then the present one stays.
  candidate: StorageChoice | null = null
  private engine: Engine | null = null
  private isOpen = false
  private settleIn = () => {}
  // As it was last seen with the store open, and as the pages were last told.
  private known: SyncStatus | null = null
  private told: SyncStatus | null = null
  private last: Promise<unknown> = Promise.resolve()

  constructor(private readonly context: Basis) {}

  // What the other devices would bring back, or take for deleted, can't be done meanwhile (D4).
  get isOn(): boolean {
    return this.context.settings.onDevice().sync.enabled && (this.known?.configured ?? true)
  }

  // The store has been opened.
  open(context: Context): void {
    this.isOpen = true
    this.settleIn = () => removeSpareProject(context)
    this.start()
    this.tell()
  }

  // Before it is closed.
  async close(): Promise<void> {
    this.isOpen = false
    await this.last.catch(() => {})
    await this.end()
  }

  status(): SyncStatus {
    if (this.isOpen) this.known = this.readStatus()
    const { sync } = this.context.settings.onDevice()
    return this.known ?? { ...neverSetUp, ...sync, folderPath: sync.folderPath ?? '' }
  }

  // What a channel answers whose work was done: callers take any error for that work's own.
  get success(): SyncStatus {
    return { ...this.status(), lastError: null }
  }

  // Tells the pages, if anything is different.
  tell(): void {
    const status = this.status()
    if (isDeepStrictEqual(status, this.told)) return
    this.told = status
    this.context.emit('sync:status', status)
  }

  async run(): Promise<SyncStatus> {
    if (!this.isOpen) throw new UserError(STORE_LOCKED)
    if (!this.engine) throw refusal(this.context, 'syncTrouble.off')
    await this.engine.run()
    return this.status()
  }

  // What this device said goes out at once.
  async spread(): Promise<void> {
    await this.engine?.runAnew()
  }

  runSoon(): void {
    this.engine?.runWithin(0)
  }

  // Somebody wants to see an attachment that isn't here. False: it isn't on its way either.
  ask(hash: string): boolean {
    return this.engine?.ask(hash) ?? false
  }

  // For a change of who this device is, or where it exchanges: nothing else runs meanwhile.
  change<Done>(work: () => Promise<Done>): Promise<Done> {
    const run = this.last
      .catch(() => {})
      .then(async () => {
        if (!this.isOpen) throw new UserError(STORE_LOCKED)
        await this.end()
        try {
          return await work()
        } finally {
          this.start()
          this.tell()
        }
      })
    this.last = run
    return run
  }

  // Inside `change`.
  choose(choice: StorageChoice, conditionalWrites: boolean, enabled: boolean): void {
    const { settings, store } = this.context
    const { backendType, folderPath } = choice
    chooseStorage(store, choice, conditionalWrites)
    settings.save({ sync: { backendType, folderPath, enabled } })
    this.candidate = null
  }

  switch(enabled: boolean): void {
    const { settings } = this.context
    settings.save({ sync: { ...settings.onDevice().sync, enabled } })
  }

  exchangeOver(storage: SyncStorage): Exchange {
    const { emit, log, now, protection, store } = this.context
    const { settleIn } = this
    return {
      ...{ store, storage, protection, emit, log, randomId, settleIn },
      now: () => now().getTime(),
    }
  }

  private start(): void {
    const { blobs, emit, log, settings, store } = this.context
    const chosen = chosenStorage(store)
    if (!this.isOpen || this.engine || !chosen || !settings.onDevice().sync.enabled) return
    try {
      const storage = openStorage(chosen.choice)
      this.engine = new Engine(this.exchangeOver(storage), storage, blobs, {
        onNews: () => this.tell(),
        onFault: error => log.error('sync', error),
        onRequest: request => emit('sync:enroll-incoming', request),
      })
    } catch (error) {
      log.error('sync', error)
    }
  }

  private async end(): Promise<void> {
    const { engine } = this
    this.engine = null
    await engine?.close()
  }

  private readStatus(): SyncStatus {
    const { settings, store } = this.context
    const { sync } = settings.onDevice()
    const chosen = chosenStorage(store)
    const self = store.get<{ node: string }>('SELECT node FROM sync_self')
    if (!chosen || !self) return { ...neverSetUp, node: self?.node ?? '' }
    const { choice, conditionalWrites, pulledAt, pushedAt } = chosen
    return {
      enabled: sync.enabled,
      configured: true,
      backendType: choice.backendType,
      folderPath: choice.folderPath,
      node: self.node,
      lastError: sync.enabled ? this.trouble() : null,
      outboxCount: this.countOutbox(),
      lastPushAt: pushedAt,
      lastPullAt: pulledAt,
      lastCycleAt: this.engine?.cycleAt?.toISOString() ?? null,
      watchDegraded: this.engine?.isWatchDegraded ?? false,
      silentPeers: silentDevices(this.clock),
      conditionalWrites,
    }
  }

  private trouble(): string | null {
    const { engine } = this
    const { uiLocale } = this.context.settings.onDevice()
    if (!engine) return null
    if (engine.stop) return t(uiLocale, refusalKeys[engine.stop])
    if (engine.failure) return rejectionText(engine.failure) || t(uiLocale, 'syncTrouble.failed')
    if (engine.hasTooManyRequests) return t(uiLocale, 'syncTrouble.tooManyRequests')
    const notice = firstNotice(this.context.store, this.clock.now())
    return notice && t(uiLocale, notice.key, notice.params)
  }

  private countOutbox(): number {
    const row = this.context.store.get<{ count: number }>(
      `SELECT (SELECT count(*) FROM sync_records WHERE mark IS NOT NULL) +
         (SELECT count(DISTINCT record) FROM sync_changes WHERE NOT EXISTS
           (SELECT 1 FROM sync_records WHERE id = record AND mark IS NOT NULL)) AS count`,
    )
    return row?.count ?? 0
  }

  private get clock(): Pick<Exchange, 'store' | 'now'> {
    const { now, store } = this.context
    return { store, now: () => now().getTime() }
  }
}

const neverSetUp: SyncStatus = {
  enabled: false,
  configured: false,
  backendType: 'folder',
  folderPath: '',
  node: '',
  lastError: null,
  outboxCount: 0,
  lastPushAt: null,
  lastPullAt: null,
  lastCycleAt: null,
  watchDegraded: false,
  silentPeers: [],
  conditionalWrites: false,
}
