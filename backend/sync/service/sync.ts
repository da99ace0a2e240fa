import { setTimeout as sleep } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { StorageChoice, SyncStatus } from '../../../shared/channels/sync'
import { Turns } from '../../../shared/turns'
import type { Basis } from '../../basis'
import type { BlobFiles } from '../../blobs/blob-files'
import { UserError } from '../../errors'
import { randomId } from '../../ids'
import type { StoreFollower } from '../../store/follower'
import type { Exchange } from '../fleet'
import { localOf } from '../records/news'
import { stampChanges } from '../records/stamp-changes'
import { countingIn } from '../restored'
import { removeSpareProject } from '../spare-project'
import { openStorage } from '../storages/open-storage'
import type { SyncStorage } from '../storages/storage'
import { chooseStorage, chosenStorage, protectChoice } from './chosen-storage'
import { Engine, type EngineBasis } from './engine'
import { neverSetUp, readStatus } from './status'
import { stoppable } from './stoppable'

const LAST_MS = 5000
const LAST_PAUSE_MS = 100

// Sync in the running program. It goes on as long as the store is open and the user wants it.
export class Sync implements StoreFollower {
  // The storage of a fleet that the user is about to join. Until then the present one stays.
  candidate: StorageChoice | null = null
  private engine: Engine | null = null
  private isOpen = false
  // As it was last seen with the store open, and as the pages were last told.
  private known: SyncStatus | null = null
  private told: SyncStatus | null = null
  private readonly turns = new Turns()
  private closing = new AbortController()
  private readonly reached = new Map<string, SyncStorage>()

  constructor(private readonly context: Basis & { blobs: BlobFiles }) {}

  // What the other devices would bring back, or take for deleted, can't be done meanwhile (D4).
  get isOn(): boolean {
    return this.context.settings.onDevice().sync.enabled && (this.known?.configured ?? true)
  }

  get isAtWork(): boolean {
    return this.engine?.isBusy ?? false
  }

  storeOpened(): void {
    this.isOpen = true
    this.closing = new AbortController()
    this.start()
    this.tell()
    // R5. What was noted while sync is off doesn't pile up.
    if (this.engine) return
    this.turns
      .take(() => stampChanges(localOf(this.basis)))
      .catch(error => this.context.log.error('sync', error))
  }

  // The program ends. What was written last is wanted on the next computer, and its windows are
  // gone: nobody waits.
  async sendLast(): Promise<void> {
    const { engine } = this
    const end = AbortSignal.timeout(LAST_MS)
    const isOver = new Promise(resolve => end.addEventListener('abort', resolve))
    while (engine && !end.aborted && !engine.stop && !engine.failure) {
      if (this.status().outboxCount === 0) return
      await Promise.race([engine.runAnew(), isOver])
      // Attachments go up beside the cycles, and files wait for them.
      await sleep(LAST_PAUSE_MS)
    }
  }

  async storeCloses(): Promise<void> {
    this.isOpen = false
    this.closing.abort(new UserError('storage.locked'))
    for (const storage of this.reached.values()) storage.close?.()
    this.reached.clear()
    await this.turns.ended()
    await this.end()
  }

  status(): SyncStatus {
    if (this.isOpen) this.known = readStatus(this.basis, this.context.settings, this.engine)
    const { sync } = this.context.settings.onDevice()
    return this.known ?? { ...neverSetUp, ...sync, folderPath: sync.folderPath ?? '' }
  }

  // What a channel answers whose work was done: callers take any error for that work's own.
  get success(): SyncStatus {
    return { ...this.status(), lastError: null }
  }

  storeRecoded(): void {
    protectChoice(this.context)
  }

  // What another store says of a fleet can be old.
  storeReplaced(): void {
    if (this.context.settings.onDevice().sync.enabled) this.switch(false)
    this.tell()
  }

  // The candidate holds the password of its storage.
  storeLocked(): void {
    this.candidate = null
  }

  // Tells the pages, if anything is different.
  tell(): void {
    const status = this.status()
    if (isDeepStrictEqual(status, this.told)) return
    this.told = status
    this.context.emit('sync:status', status)
  }

  async run(): Promise<SyncStatus> {
    if (!this.isOpen) throw new UserError('storage.locked')
    if (!this.engine) {
      if (this.status().remedy === 'say what counts') return this.status()
      throw new UserError('syncTrouble.off')
    }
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

  heardInput(): void {
    this.engine?.heardInput()
  }

  expectRequests(): void {
    this.engine?.expectRequests()
  }

  // Somebody wants to see an attachment that isn't here. False: it isn't on its way either.
  ask(hash: string): boolean {
    return this.engine?.ask(hash) ?? false
  }

  // For a change of who this device is, or where it exchanges: nothing else runs meanwhile.
  change<Done>(work: () => Promise<Done>): Promise<Done> {
    return this.turns.take(async () => {
      if (!this.isOpen) throw new UserError('storage.locked')
      await this.end()
      try {
        return await work()
      } finally {
        this.start()
        this.tell()
      }
    })
  }

  // Inside `change`.
  choose(choice: StorageChoice, conditionalWrites: boolean, enabled: boolean): void {
    const { settings } = this.context
    const { backendType, folderPath } = choice
    chooseStorage(this.context, choice, conditionalWrites)
    settings.save({ sync: { backendType, folderPath, enabled } })
    this.candidate = null
  }

  switch(enabled: boolean): void {
    const { settings } = this.context
    settings.save({ sync: { ...settings.onDevice().sync, enabled } })
  }

  // Over any storage. It ends with the store.
  reach(choice: StorageChoice): Exchange {
    const key = JSON.stringify(choice)
    // Pages ask for the same one every few seconds: its connections are kept.
    const reached = this.reached.get(key) ?? openStorage(choice)
    this.reached.set(key, reached)
    const storage = stoppable(reached, this.closing.signal)
    const none = () => {}
    const listener = { onReceived: none, onRead: none, onSent: none }
    return { ...this.basis, ...listener, resting: new Map(), storage }
  }

  private get basis(): EngineBasis {
    const { emit, log, now, protection, store } = this.context
    const settleIn = () => removeSpareProject(this.context)
    return { emit, log, protection, randomId, settleIn, store, now: () => now().getTime() }
  }

  private start(): void {
    const { blobs, emit, log, settings } = this.context
    if (!this.isOpen || this.engine || !settings.onDevice().sync.enabled) return
    const chosen = chosenStorage(this.context)
    if (!chosen || countingIn(this.context.store) === 'asked') return
    if (chosen.access === 'shut') {
      this.unseal().catch(error => log.error('sync', error))
      return
    }
    try {
      this.engine = new Engine(this.basis, openStorage(chosen.choice), blobs, {
        onNews: () => this.tell(),
        onFault: error => log.error('sync', error),
        onRequest: request => emit('sync:enroll-incoming', request),
      })
    } catch (error) {
      // The store came from a machine whose folders have other paths.
      log.error('sync', error)
      this.switch(false)
    }
  }

  // What the desktop doesn't give out now is told by the status.
  private async unseal(): Promise<void> {
    await this.context.settings.keySeal.find(true)
    if (!this.isOpen) return
    if (chosenStorage(this.context)?.access !== 'shut') this.start()
    this.tell()
  }

  private async end(): Promise<void> {
    const { engine } = this
    this.engine = null
    await engine?.close()
  }
}
