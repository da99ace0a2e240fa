import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { BackupFailureReason, BackupStatus, BackupUsage } from '../../shared/channels/backup'
import type { MessageKey } from '../../shared/translate'
import type { ExitFlush } from '../app/exit-flush'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { isMounted, mountOf } from '../disk/mount'
import {
  existsSync,
  mkdir,
  readdir,
  readdirSync,
  realPath,
  rename,
  rm,
  rmSync,
  stat,
  statSync,
} from '../disk/own-files'
import { UserError } from '../errors'
import type { Keyring } from '../keys/keyring'
import type { StoreFollower } from '../store/follower'
import { openReader } from '../store/open'
import { endArchiveWork } from './archive-work'
import { archiveOf, BackupError, type ImageOrder, writeImage } from './image'
import { commonFolder, KEPT_NAME } from './kept-files'
import { type OpenBackup, openBackup } from './manifest'
import { type FoundImage, freePath, idOf, KINDS, type Kind, OwnImages } from './own-images'
import { IMAGES_PROTECTED, protectImage, wrapsIn } from './protect-image'
import { isDamaged } from './refusal'

const MINUTE_MS = 60 * 1000
const HOUR_MS = 60 * MINUTE_MS
// After the store was opened. The window stands by then, and many a run ends within half a minute.
const FIRST_MS = 5 * 1000
// Of the time between two: who comes for a moment each day comes earlier some days.
const COMES_EARLIER = 0.9
// After one that failed.
const RETRY_MS = HOUR_MS
const LAST_MS = 2000

const FORMER = /^former-[\d-]+\.db$/

const REASON_TEXTS: Record<BackupFailureReason, MessageKey> = {
  'attachments-not-encrypted': 'backupFailure.attachmentsNotEncrypted',
  'attachments-scan-failed': 'backupFailure.attachmentsScanFailed',
  'vault-locked': 'backupFailure.vaultLocked',
  'snapshot-busy': 'backupFailure.snapshotBusy',
  'dest-unwritable': 'backupFailure.destUnwritable',
  'dest-away': 'backupFailure.destAway',
  unknown: 'backupFailure.unknown',
}

interface Needs extends Basis {
  blobs: BlobFiles
  exitFlush: ExitFlush
  keyring: Keyring
}

// Makes the images, by hand and by schedule, and thins them out. One piece of work at a time.
export class Backups implements StoreFollower {
  // Where half-done work lies.
  readonly workshop: string
  // What the user chose in this run: no other file is opened as a backup.
  readonly picked = new Set<string>()
  // Of these he knows that attachments are missing.
  readonly incomplete = new Set<string>()
  private first: NodeJS.Timeout | undefined
  private readonly timer: NodeJS.Timeout
  // All by the uptime.
  private madeAt = Number.NEGATIVE_INFINITY
  private failedAt = Number.NEGATIVE_INFINITY
  private last: Promise<unknown> = Promise.resolve()
  private isBusy = false
  private isBreakingOff = false
  private wasRefused = false
  private isClosed = false
  // One fell due while attachments are being sealed.
  private isWaiting = false
  private formerFailedAt = Number.NEGATIVE_INFINITY
  private isProtectingImages = false
  private imagesFailedAt = Number.NEGATIVE_INFINITY
  private readonly own: OwnImages

  constructor(private readonly context: Needs) {
    const { home } = context
    this.workshop = join(home.backups, 'unfinished')
    this.own = new OwnImages(home, context.log)
    this.recallTimes()
    try {
      // What a run left that ended in the middle.
      rmSync(this.workshop, { recursive: true, force: true })
      this.dropUndoneRestores()
    } catch (error) {
      context.log.error('backup', error)
    }
    for (const folder of new Set([home.backups, home.exports, this.folder])) {
      this.removeHalves(folder).catch(error => context.log.error('backup', error))
    }
    // Asked each minute: a machine that slept and a changed setting need nothing more.
    this.timer = setInterval(() => this.runWhenDue(), MINUTE_MS).unref()
  }

  get isAtWork(): boolean {
    return this.isBusy
  }

  async status(): Promise<BackupStatus> {
    const { lastBackupAt, lastFailure } = this.own.state
    return { lastBackupAt, lastFailure, usage: await this.usage() }
  }

  // Where new images go.
  get folder(): string {
    const chosen = this.context.settings.onDevice().backup.dir?.trim()
    return chosen ? realPath(chosen) : this.context.home.backups
  }

  async run(): Promise<string> {
    return this.alone(async () => {
      const { exitFlush, home, log, now, store, uptime } = this.context
      try {
        if (store.isLocked) throw new BackupError('vault-locked', null)
        await this.requireSealed()
        // What can't be saved now stays in its page; the rest is worth a backup all the same.
        await exitFlush.saveOpenPages()
        if (!store.isInPlace) throw new BackupError('unknown', new Error('The store is gone'))
        const wasCutOff = this.own.state.isUnderWay
        this.own.remember({ isUnderWay: true })
        const path = await this.make('backup', { live: home.database }, { isHasty: wasCutOff })
        this.own.remember({
          lastBackupAt: now().toISOString(),
          lastFailure: null,
          isUnderWay: false,
        })
        this.noteMount()
        this.madeAt = uptime()
        this.failedAt = Number.NEGATIVE_INFINITY
        await this.thinOut('backup', path)
        return path
      } catch (error) {
        // By the user, and made up for as soon as the store is open.
        if (this.isBreakingOff) throw new UserError('storage.locked')
        log.error('backup', error)
        const { reason, count } =
          error instanceof BackupError ? error : new BackupError('unknown', error)
        const at = now().toISOString()
        this.own.remember({
          lastFailure: { at, reason, ...(count > 0 && { count }) },
          isUnderWay: false,
        })
        this.failedAt = uptime()
        throw new UserError(REASON_TEXTS[reason], { count }, { cause: error })
      }
    })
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
    return this.inTurn(async () => {
      if (this.isBreakingOff) throw new UserError('storage.locked')
      return work()
    })
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const run = this.last
      .catch(() => {})
      .then(() => {
        this.isBusy = true
        return work().finally(() => {
          this.isBusy = false
        })
      })
    this.last = run
    return run
  }

  // Where an archive is written until it is whole.
  partOf(target: string): string {
    this.rememberMark()
    return this.own.partOf(target)
  }

  // For the database that a restore is about to replace.
  formerStorePath(): string {
    const { home, now } = this.context
    return freePath(now(), time => join(home.backups, `former-${time}.db`))
  }

  // Makes images of the databases that restores replaced. A failed one is tried again later.
  keepFormerStores(): void {
    const { log, store, uptime } = this.context
    if (store.isLocked) return
    this.alone(() => this.packFormerStores()).catch(error => {
      // By the user: it goes on when the store is opened next.
      if (this.isBreakingOff) return
      this.formerFailedAt = uptime()
      log.error('backup', error)
    })
  }

  // For whoever has the store to himself already.
  async packFormerStores(): Promise<void> {
    for (const name of await this.formerStores()) {
      if (this.isClosed) return
      const closed = join(this.context.home.backups, name)
      const path = await this.make('formerStore', { closed }, { id: this.idIn(closed) })
      await rm(closed)
      await this.thinOut('formerStore', path)
    }
  }

  private idIn(path: string): string | null {
    const former = openReader({ path, key: this.context.store.key })
    try {
      return idOf(former)
    } finally {
      former.close()
    }
  }

  // Also the store as it stands now, when nobody could open it later.
  async keepPresentStore(): Promise<void> {
    const path = await this.make('formerStore', { live: this.context.home.database })
    await this.thinOut('formerStore', path)
  }

  storeOpened(): void {
    this.storeReplaced()
    clearTimeout(this.first)
    // Behind what is under way: the next look may come too late.
    const look = () => this.alone(async () => {}).then(() => this.runWhenDue(COMES_EARLIER))
    this.first = setTimeout(() => void look().catch(() => {}), FIRST_MS).unref()
  }

  storeReplaced(): void {
    if (this.own.follow(this.context.store)) this.recallTimes()
  }

  // For whoever is about to put it in the place of the store.
  expect(backup: OpenBackup): void {
    this.own.expect(backup)
  }

  private recallTimes(): void {
    const { lastBackupAt, lastFailure } = this.own.state
    this.madeAt = this.uptimeAt(lastBackupAt)
    this.failedAt = this.uptimeAt(lastFailure?.at)
  }

  storeSealed(): void {
    void this.protectImages().then(() => {
      if (this.isWaiting) this.runWhenDue()
    })
  }

  // Images that were made before the store got its password, or under a former one: no other than
  // the present one may open any. One after the other; what is cut off goes on when the store is
  // opened next.
  async protectImages(): Promise<void> {
    if (this.isProtectingImages || this.areImagesProtected) return
    const { home, log, store } = this.context
    const { key } = store
    const wraps = this.presentWraps
    const isCutOff = () =>
      this.isClosed || this.isBreakingOff || store.isLocked || store.key !== key
    let isWhole = true
    const fail = (error: unknown) => {
      if (isCutOff()) return
      isWhole = false
      log.error('backup', error)
    }
    this.isProtectingImages = true
    for (const folder of new Set([home.backups, this.folder])) {
      // Looked for again each hour, and at each start.
      if (folder !== home.backups && this.isAway) isWhole = false
      // Not while one is written that has the former keys still.
      const images = await this.alone(() => this.own.find(folder)).catch(() => [])
      images.sort((one, other) => (one.all < other.all ? 1 : -1))
      // The newest first: the others may be thinned out by then.
      for (const image of images) {
        if (isCutOff()) break
        await this.alone(() => this.protectOne(image)).catch(fail)
      }
      // They lie open still.
      if (!isCutOff()) await this.alone(() => this.removeUnusedFiles(folder)).catch(fail)
    }
    this.isProtectingImages = false
    if (isCutOff()) return
    if (!isWhole) {
      this.imagesFailedAt = this.context.uptime()
      return
    }
    store.run('REPLACE INTO meta (key, value) VALUES (?, ?)', IMAGES_PROTECTED, wraps)
    // The password may have changed meanwhile.
    await this.protectImages()
  }

  // Of this store, and of those that were here before. `areAll`: no disk with some of them is away.
  async images(): Promise<{ images: FoundImage[]; areAll: boolean }> {
    const { home } = this.context
    await this.alone(() => this.packFormerStores())
    const folders = [...new Set([home.backups, this.folder])].filter(existsSync)
    const found = await Promise.all(folders.map(folder => this.own.find(folder)))
    return { images: found.flat(), areAll: this.folder === home.backups || !this.isAway }
  }

  private async protectOne({ all, archive }: FoundImage): Promise<void> {
    if (!existsSync(all)) return
    try {
      const backup = archive && (await openBackup(archive))
      if (backup) return await protectImage(this.context, backup, this.workshop)
    } catch (error) {
      if (!isDamaged(error)) throw error
    }
    // It brings nothing back any more, and some of it could still be read.
    await rm(all, { recursive: true, force: true })
  }

  // Or nobody minds.
  private get areImagesProtected(): boolean {
    const { store } = this.context
    if (store.isLocked || !store.key) return true
    const known = store.get<{ value: string }>(
      'SELECT value FROM meta WHERE key = ?',
      IMAGES_PROTECTED,
    )
    return known?.value === this.presentWraps
  }

  private get presentWraps(): string {
    const keys = this.context.keyring.forBackup()
    const { putBackAt = [] } = this.own.state
    return JSON.stringify([this.folder, ...(keys ? wrapsIn(keys).sort() : [])].concat(putBackAt))
  }

  // For the locking of the store: breaks off what is under way and what waits behind it.
  async breakOff<T>(work: () => Promise<T>): Promise<T> {
    this.isBreakingOff = true
    // Between two workers there is none to end.
    const ending = setInterval(endArchiveWork, 50)
    endArchiveWork()
    try {
      return await this.inTurn(() => {
        clearInterval(ending)
        return work()
      })
    } finally {
      clearInterval(ending)
      this.isBreakingOff = false
    }
  }

  // The program ends, and what is half done goes. It is made up for by the next run.
  async close(): Promise<void> {
    this.isClosed = true
    clearTimeout(this.first)
    clearInterval(this.timer)
    await Promise.race([this.breakOff(async () => {}), sleep(LAST_MS, null, { ref: false })])
  }

  private runWhenDue(share = 1): void {
    const { blobs, settings, store, uptime } = this.context
    if (store.isLocked) return
    const time = uptime()
    if (this.isBusy) return
    if (time - this.formerFailedAt >= RETRY_MS) this.keepFormerStores()
    if (!this.areImagesProtected && blobs.isAllSealed && time - this.imagesFailedAt >= RETRY_MS) {
      void this.protectImages()
    }
    const { enabled, intervalHours } = settings.onDevice().backup
    const hasAged = time - this.madeAt >= share * intervalHours * HOUR_MS
    const isDue = hasAged && time - this.failedAt >= RETRY_MS
    this.isWaiting = enabled && isDue && blobs.isSealing
    if (enabled && isDue && !this.isWaiting) {
      // The failure is logged and kept for the page.
      this.run().catch(() => {})
    }
  }

  // Of something that an earlier run may have done. What the clock puts into the future was done
  // nobody knows when.
  private uptimeAt(time: string | null | undefined): number {
    const agoMs = time ? this.context.now().getTime() - Date.parse(time) : -1
    return agoMs < 0 ? Number.NEGATIVE_INFINITY : this.context.uptime() - agoMs
  }

  // The image of a store with a password holds nothing that can be read without it.
  private async requireSealed(): Promise<void> {
    const count = await this.context.blobs.countOpen().catch(error => {
      throw new BackupError('attachments-scan-failed', error)
    })
    if (count > 0) throw new BackupError('attachments-not-encrypted', undefined, count)
  }

  private get isAway(): boolean {
    const { mount } = this.context.settings.onDevice().backup
    return (mount !== undefined && !isMounted(mount)) || !existsSync(this.folder)
  }

  // In the empty place of a disk that is away nobody would find a backup again.
  async makeFolder(): Promise<void> {
    const { mount } = this.context.settings.onDevice().backup
    if (mount && !isMounted(mount)) throw new BackupError('dest-away')
    await mkdir(this.folder, { recursive: true, mode: 0o700 }).catch(error => {
      throw new BackupError('dest-unwritable', error)
    })
  }

  // Of a folder that was chosen before this was kept.
  private noteMount(): void {
    const { log, settings } = this.context
    const { backup } = settings.onDevice()
    if (!backup.dir || backup.mount) return
    try {
      settings.save({ backup: { ...backup, mount: mountOf(this.folder) } })
    } catch (error) {
      // The backup is made all the same.
      log.error('backup', error)
    }
  }

  // `isHasty`: the last one was cut off, and this run may be as short. `id`: of the store that it holds,
  // if that isn't the present one.
  private async make(
    kind: Kind,
    database: { live: string } | { closed: string },
    { id = null, isHasty = false }: { id?: string | null; isHasty?: boolean } = {},
  ): Promise<string> {
    const { blobs, host, keyring, now, store } = this.context
    const { folder } = this
    this.rememberMark()
    await this.makeFolder()
    await this.removeHalves(folder)
    const { path: target, mark } = await this.own.begin(kind, folder, now(), id)
    const order: ImageOrder = {
      database: { ...database, key: store.key },
      keys: keyring.forBackup(),
      blobs,
      workshop: this.workshop,
      target,
      mark,
      isHasty,
      goOn: () => {
        if (this.isBreakingOff) throw new UserError('storage.locked')
      },
      appVersion: host.build.appVersion,
      now: now(),
    }
    try {
      await writeImage(order)
    } catch (error) {
      this.own.forget([basename(target)])
      throw error
    }
    return archiveOf(folder, basename(target))
  }

  private async thinOut(kind: Kind, newest: string): Promise<void> {
    const { log, settings } = this.context
    const { folder } = this
    try {
      const own = (await readdir(folder)).filter(name => this.own.has(folder, name)).sort()
      const placeOf = (name: string) => this.own.state.made.indexOf(name)
      const others = own
        .filter(name => name.startsWith(KINDS[kind]) && archiveOf(folder, name) !== newest)
        .sort((one, other) => placeOf(one) - placeOf(other))
      const keeps = settings.onDevice().backup.keepCount - 1
      const surplus = others.slice(0, Math.max(0, others.length - keeps))
      for (const name of surplus) {
        // Half of one would count.
        const going = join(folder, `${name}.part`)
        await rename(join(folder, name), going)
        await rm(going, { recursive: true })
      }
      await this.removeUnusedFiles(folder)
      this.own.forget(surplus)
    } catch (error) {
      // One too many harms nothing.
      log.error('backup', error)
    }
  }

  // Attachments that no image has any more.
  private async removeUnusedFiles(folder: string): Promise<void> {
    for (const mark of this.own.marksIn(folder)) await this.removeUnused(folder, mark)
  }

  private async removeUnused(folder: string, mark: string): Promise<void> {
    const common = commonFolder(folder, mark)
    const unused = new Set<string>()
    for (const name of await readdir(common).catch(() => [])) {
      if (!KEPT_NAME.test(name.replace(/\.part$/, ''))) continue
      // Where the disk can't tell, the images do.
      if ((await stat(join(common, name))).nlink === 1) unused.add(name)
    }
    if (unused.size === 0) return
    for (const { archive } of await this.own.find(folder)) {
      const backup = archive && (await openBackup(archive))
      if (!backup) continue
      backup.archive.close()
      for (const name of backup.manifest.attachments?.names ?? []) unused.delete(name)
    }
    for (const name of unused) await rm(join(common, name))
  }

  private async usage(): Promise<BackupUsage | null> {
    const { folder } = this
    try {
      const archives = (await readdir(folder))
        .filter(name => this.own.has(folder, name))
        .map(name => archiveOf(folder, name))
        // The user can have taken it out.
        .filter(existsSync)
      const common = commonFolder(folder, this.own.markIn(folder))
      const files = (await readdir(common).catch(() => [])).map(name => join(common, name))
      const sizes = await Promise.all(
        [...archives, ...files].map(async path => (await stat(path)).size),
      )
      return { count: archives.length, bytes: sizes.reduce((sum, size) => sum + size, 0) }
    } catch (error) {
      const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
      return isMissing ? { count: 0, bytes: 0 } : null
    }
  }

  private async formerStores(): Promise<string[]> {
    const { backups } = this.context.home
    const names = await readdir(backups).catch(() => [])
    return names.filter(name => FORMER.test(name) && existsSync(join(backups, name))).sort()
  }

  // The program ended just before the replacing: the file is still the store itself, under a
  // second name.
  private dropUndoneRestores(): void {
    const { backups, database } = this.context.home
    if (!existsSync(backups) || !existsSync(database)) return
    const { dev, ino } = statSync(database, { bigint: true })
    for (const name of readdirSync(backups)) {
      const path = join(backups, name)
      const isHalf = name.endsWith('.db.part')
      if (!isHalf && !FORMER.test(name)) continue
      const file = statSync(path, { bigint: true, throwIfNoEntry: false })
      if (isHalf || (file?.dev === dev && file.ino === ino)) rmSync(path)
    }
  }

  // Archives that a killed run was writing. Anybody could read the one that is made before a store
  // gets its password.
  private async removeHalves(folder: string): Promise<void> {
    const names = await readdir(folder).catch(() => [])
    for (const name of names) {
      if (!this.own.isHalf(folder, name)) continue
      await rm(join(folder, name), { recursive: true, force: true })
    }
  }

  // The next run has to know it.
  private rememberMark(): void {
    if (!existsSync(this.context.home.backupState)) this.own.remember({})
  }
}
