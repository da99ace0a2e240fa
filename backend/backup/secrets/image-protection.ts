import { existsSync, rm } from '../../disk/own-files'
import type { Making } from '../making/make-image'
import type { FoundImage } from '../making/own-images'
import { openBackup } from '../manifest'
import { isDamaged } from '../refusal'
import { IMAGES_PROTECTED, protectImage, wrapsIn } from './protect-image'

// Images that were made before the store got its password, or under a former one: no other than the
// present one may open any. One after the other; what is cut off goes on when the store is opened next.
export class ImageProtection {
  private isRunning = false

  constructor(private readonly making: Making) {}

  // Also where nobody minds.
  get isDone(): boolean {
    const { store } = this.making
    return store.isLocked || !store.key || this.openFolders.length === 0
  }

  // False: some folder is away, or something failed. It has to be tried again.
  async run(): Promise<boolean> {
    if (this.isRunning || this.isDone) return true
    const { folders, store } = this.making
    const { key } = store
    const wraps = this.presentWraps
    const isCutOff = () => this.isCutOff || store.key !== key
    let isWhole = true
    this.isRunning = true
    try {
      for (const folder of this.openFolders) {
        const isAway = await folders.isAway(folder)
        const isProtected = !isAway && (await this.protectIn(folder, isCutOff))
        if (isCutOff()) return true
        if (isProtected) this.remember(folder, wraps)
        else isWhole = false
      }
    } finally {
      this.isRunning = false
    }
    // The password may have changed meanwhile.
    return isWhole && this.run()
  }

  private get isCutOff(): boolean {
    const { store, turns } = this.making
    return turns.isClosed || turns.isBreakingOff || store.isLocked
  }

  private async protectIn(folder: string, isCutOff: () => boolean): Promise<boolean> {
    const { folders, log, turns } = this.making
    let isWhole = true
    const fail = (error: unknown) => {
      if (isCutOff()) return
      isWhole = false
      log.error('backup', error)
    }
    // Not while one is written that has the former keys still.
    const images = await turns.alone(() => folders.find(folder)).catch(() => [])
    images.sort((one, other) => (one.all < other.all ? 1 : -1))
    // The newest first: the others may be thinned out by then.
    for (const image of images) {
      if (isCutOff()) return false
      await turns.alone(() => this.protectOne(image)).catch(fail)
    }
    // Attachments of images that are gone lie open still.
    if (!isCutOff() && existsSync(folder)) {
      await turns.alone(() => folders.removeUnusedFiles(folder)).catch(fail)
    }
    return isWhole
  }

  private async protectOne({ all, archive }: FoundImage): Promise<void> {
    if (!existsSync(all)) return
    try {
      const backup = archive && (await openBackup(archive))
      if (backup) return await protectImage(this.making, backup, this.making.workshop)
    } catch (error) {
      if (!isDamaged(error)) throw error
    }
    // It brings nothing back any more, and some of it could still be read.
    await rm(all, { recursive: true, force: true })
  }

  private get openFolders(): string[] {
    const { presentWraps, protectedFolders } = this
    return this.making.folders.all.filter(folder => protectedFolders[folder] !== presentWraps)
  }

  private get presentWraps(): string {
    const { folders, keyring } = this.making
    const keys = keyring.forBackup()
    const { putBackAt = [] } = folders.own.state
    return JSON.stringify((keys ? wrapsIn(keys).sort() : []).concat(putBackAt))
  }

  // By their paths: how the key of the store was wrapped then.
  private get protectedFolders(): Record<string, string> {
    const sql = 'SELECT value FROM meta WHERE key = ?'
    const row = this.making.store.get<{ value: string }>(sql, IMAGES_PROTECTED)
    // An earlier version wrote a list, which names no folder so.
    return row ? (JSON.parse(row.value) as Record<string, string>) : {}
  }

  private remember(folder: string, wraps: string): void {
    const { folders, store } = this.making
    const known = { ...this.protectedFolders, [folder]: wraps }
    const present = folders.all.flatMap(path => (known[path] ? [[path, known[path]]] : []))
    const text = JSON.stringify(Object.fromEntries(present))
    store.run('REPLACE INTO meta (key, value) VALUES (?, ?)', IMAGES_PROTECTED, text)
  }
}
