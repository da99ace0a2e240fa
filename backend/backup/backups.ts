import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { BackupFailureReason, BackupStatus } from '../../shared/channels/backup'
import { type MessageKey, t } from '../../shared/translate'
import type { ExitFlush } from '../app/exit-flush'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { rmSync } from '../disk/own-files'
import { UserError } from '../errors'
import type { Keyring } from '../keys/keyring'
import { rejectionText } from '../rejection-text'
import type { StoreFollower } from '../store/follower'
import { StoreError } from '../store/open'
import { workshopOf } from './backup-names'
import { BackupError } from './image'
import { dropUndoneRestores, packClosed, packFormerStores } from './making/former-stores'
import { ImageFolders } from './making/image-folders'
import { type Making, makeImage, requireSealed } from './making/make-image'
import { BackupSchedule } from './making/schedule'
import { WorkTurns } from './making/work-turns'
import type { OpenBackup } from './manifest'
import { withWayBack } from './restoring/without-store'
import { ImageProtection } from './secrets/image-protection'

const SHORT_MS = 1500
const LAST_MS = 2000
const DAY_MS = 24 * 60 * 60 * 1000

const REASON_TEXTS: Record<BackupFailureReason, MessageKey> = {
  'attachments-not-encrypted': 'backupFailure.attachmentsNotEncrypted',
  'attachments-scan-failed': 'backupFailure.attachmentsScanFailed',
  'vault-locked': 'backupFailure.vaultLocked',
  'snapshot-busy': 'backupFailure.snapshotBusy',
  'dest-unwritable': 'backupFailure.destUnwritable',
  'dest-away': 'backupFailure.destAway',
  'store-damaged': 'backupFailure.storeDamaged',
  unknown: 'backupFailure.unknown',
}

interface Needs extends Basis {
  blobs: BlobFiles
  exitFlush: ExitFlush
  keyring: Keyring
}

// The backups of the running program, by hand and by schedule.
export class Backups implements StoreFollower {
  // Where half-done work lies.
  readonly workshop: string
  readonly folders: ImageFolders
  // What the user chose in this run: no other file is opened as a backup.
  readonly picked = new Set<string>()
  // Of these he knows that attachments are missing.
  readonly incomplete = new Set<string>()
  private readonly turns = new WorkTurns()
  private readonly making: Making
  private readonly protection: ImageProtection
  private readonly schedule: BackupSchedule
  private wasRefused = false
  private toldAt = Number.NEGATIVE_INFINITY

  constructor(private readonly context: Needs) {
    const { home, log } = context
    this.workshop = workshopOf(home)
    this.folders = new ImageFolders(context)
    const { folders, turns, workshop } = this
    this.making = { ...context, folders, turns, workshop }
    this.protection = new ImageProtection(this.making)
    this.schedule = new BackupSchedule(context, this)
    this.schedule.recall(folders.own.state)
    try {
      // What a run left that ended in the middle.
      rmSync(workshop, { recursive: true, force: true })
      dropUndoneRestores(home)
    } catch (error) {
      log.error('backup', error)
    }
    folders.tidy()
  }

  get isBusy(): boolean {
    return this.turns.isBusy
  }

  get isAtWork(): boolean {
    return this.isBusy
  }

  get isUnfinished(): boolean {
    return this.folders.own.state.isUnderWay
  }

  async status(): Promise<BackupStatus> {
    const { lastBackupAt, lastFailure } = this.folders.own.state
    return { lastBackupAt, lastFailure, usage: await this.folders.usage() }
  }

  async run(): Promise<string> {
    return this.alone(async () => {
      const { blobs, exitFlush, home, log, now, store } = this.context
      const { own } = this.folders
      try {
        if (store.isLocked) throw new BackupError('vault-locked', null)
        const isHasty = own.state.isUnderWay
        own.remember({ isUnderWay: true })
        await requireSealed(blobs)
        // What can't be saved now stays in its page; the rest is worth a backup all the same.
        await exitFlush.saveOpenPages()
        if (!store.isInPlace) throw new BackupError('unknown', new Error('The store is gone'))
        const path = await makeImage(this.making, 'backup', { live: home.database }, { isHasty })
        own.remember({ lastBackupAt: now().toISOString(), lastFailure: null, isUnderWay: false })
        this.folders.noteMount()
        this.schedule.made()
        await this.folders.thinOut('backup', path)
        return path
      } catch (error) {
        // Throws if a lock broke it off. That is no failure to record: the backup is made up for as
        // soon as the store is open.
        this.turns.goOn()
        log.error('backup', error)
        const { reason, count } =
          error instanceof BackupError ? error : new BackupError('unknown', error)
        const at = now().toISOString()
        own.remember({
          lastFailure: { at, reason, ...(count > 0 && { count }) },
          isUnderWay: false,
        })
        this.schedule.failed('run')
        if (reason === 'store-damaged') {
          throw withWayBack(new StoreError('damaged', home.database), home)
        }
        throw new UserError(REASON_TEXTS[reason], { count }, { cause: error })
      }
    })
  }

  // Nobody waits for it. That the disk for it was away once needs no word.
  async runDue(): Promise<void> {
    const { emit, settings, uptime } = this.context
    const { own } = this.folders
    const former = own.state.lastFailure
    try {
      await this.run()
    } catch (error) {
      const { lastFailure } = own.state
      // A lock has broken it off.
      if (!lastFailure || lastFailure === former) return
      const isDamaged = lastFailure.reason === 'store-damaged'
      if ((!former && !isDamaged) || uptime() - this.toldAt < DAY_MS) return
      this.toldAt = uptime()
      const { uiLocale } = settings.onDevice()
      const reason = rejectionText(error, uiLocale)
      const message = isDamaged ? reason : t(uiLocale, 'backupFailure.again', { reason })
      emit('app:toast', { level: 'error', message, stays: true })
    }
  }

  // Saves the open pages before their store is replaced. What can't be saved holds up the first
  // try only: the restore may be the way out of what is wrong with the store.
  async mayReplaceStore(): Promise<boolean> {
    const mayReplace = (await this.context.exitFlush.saveForLock()) || this.wasRefused
    this.wasRefused = !mayReplace
    return mayReplace
  }

  // Waits for what is under way, and holds up what comes after it.
  alone<T>(work: () => Promise<T>): Promise<T> {
    return this.turns.alone(work)
  }

  idle(): Promise<void> {
    return this.alone(async () => {})
  }

  // For the locking of the store: breaks off what is under way and what waits behind it.
  breakOff<T>(work: () => Promise<T>): Promise<T> {
    return this.turns.breakOff(work)
  }

  get isBreakingOff(): boolean {
    return this.turns.isBreakingOff
  }

  // Where an archive is written until it is whole.
  partOf(target: string): string {
    return this.folders.own.partOf(target)
  }

  // Makes images of the databases that restores replaced. A failed one is tried again later.
  keepFormerStores(): void {
    const { log, store } = this.context
    // Without its place, it may have to take that again by one of them.
    if (store.isLocked || !store.isInPlace) return
    this.alone(() => this.packFormerStores()).catch(error => {
      // By the user: it goes on when the store is opened next.
      if (this.turns.isBreakingOff) return
      this.schedule.failed('keepFormerStores')
      log.error('backup', error)
    })
  }

  // For whoever has the store to himself already.
  packFormerStores(): Promise<void> {
    return packFormerStores(this.making)
  }

  // The same for one that lies beside the store. Where that fails it stays. Answers its place.
  async keepClosed(closed: string): Promise<string> {
    try {
      return dirname(await this.alone(() => packClosed(this.making, closed)))
    } catch (error) {
      this.context.log.error('backup', error)
      return closed
    }
  }

  // Also the store as it stands now, when nobody could open it later. False: it is damaged.
  async keepPresentStore(): Promise<boolean> {
    try {
      const path = await makeImage(this.making, 'formerStore', { live: this.context.home.database })
      await this.folders.thinOut('formerStore', path)
      return true
    } catch (error) {
      if (error instanceof BackupError && error.reason === 'store-damaged') return false
      throw error
    }
  }

  get areImagesProtected(): boolean {
    return this.protection.isDone
  }

  async protectImages(): Promise<void> {
    if (!(await this.protection.run())) this.schedule.failed('protectImages')
  }

  storeOpened(): void {
    this.storeReplaced()
    this.schedule.storeOpened()
  }

  storeReplaced(): void {
    const { own } = this.folders
    if (own.follow(this.context.store)) this.schedule.recall(own.state)
  }

  storeSealed(): void {
    void this.protectImages().then(() => this.schedule.attachmentsSealed())
  }

  // For whoever is about to put it in the place of the store.
  expect(backup: OpenBackup): void {
    this.folders.own.expect(backup)
  }

  // The program ends, and what is half done goes. It is made up for by the next run. `served`: what
  // pages have asked for. Only a small store's backup is worth waiting for.
  async close(served?: Promise<void>): Promise<void> {
    this.schedule.close()
    await Promise.race([
      served,
      ...(this.isUnfinished ? [sleep(SHORT_MS, null, { ref: false })] : []),
    ])
    await Promise.race([this.turns.close(), sleep(LAST_MS, null, { ref: false })])
  }
}
