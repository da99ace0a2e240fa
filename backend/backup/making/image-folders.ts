import { join } from 'node:path'
import type { BackupUsage } from '../../../shared/channels/backup'
import type { Basis } from '../../basis'
import { answersSoon } from '../../disk/answers'
import { isMounted, mountOf } from '../../disk/mount'
import { existsSync, mkdir, readdir, realPath, rename, rm, stat } from '../../disk/own-files'
import { KINDS, type Kind } from '../backup-names'
import { archiveOf, BackupError } from '../image'
import { commonFolder, KEPT_NAME } from '../kept-files'
import { openBackup } from '../manifest'
import { type FoundImage, newestFirst, OwnImages } from './own-images'

// The folders in which images lie, and what is too much there.
export class ImageFolders {
  readonly own: OwnImages
  // By the names that the user chose.
  private readonly realPaths = new Map<string, string>()
  private tidied = Promise.resolve()

  constructor(private readonly context: Basis) {
    this.own = new OwnImages(context.home, context.log)
  }

  // Where new images go. Links are followed once its disk has answered.
  get chosen(): string {
    const { dir } = this
    return dir ? (this.realPaths.get(dir) ?? dir) : this.context.home.backups
  }

  private get dir(): string | undefined {
    return this.context.settings.onDevice().backup.dir?.trim()
  }

  // The chosen folder. Null: its disk doesn't answer, and the whole program would wait for it.
  async reach(): Promise<string | null> {
    const { dir } = this
    if (!dir) return this.context.home.backups
    if (!(await answersSoon(dir))) return null
    this.realPaths.set(dir, realPath(dir))
    return this.chosen
  }

  // Also those that the user chose before: their images stay there.
  get all(): string[] {
    const former = this.own.state.elsewhere.map(({ path }) => path)
    return [...new Set([this.context.home.backups, this.chosen, ...former])]
  }

  // The disk with it isn't here now. The home's own folder is there as soon as something lies in it.
  async isAway(folder: string): Promise<boolean> {
    if (folder === this.context.home.backups) return false
    if (!(await answersSoon(folder))) return true
    const known = this.own.state.elsewhere.find(({ path }) => path === folder)
    const mount = (folder === this.chosen && this.chosenMount) || known?.mount
    return (mount !== undefined && !isMounted(mount)) || !existsSync(folder)
  }

  // In the empty place of a disk that is away nobody would find a backup again.
  async make(): Promise<string> {
    await this.tidied
    const folder = await this.reach()
    const mount = this.chosenMount
    if (!folder || (mount && !isMounted(mount))) throw new BackupError('dest-away')
    await mkdir(folder, { recursive: true, mode: 0o700 }).catch(error => {
      throw new BackupError('dest-unwritable', error)
    })
    return folder
  }

  // Where the disk of the chosen folder appears. Earlier versions didn't keep it.
  noteMount(): void {
    const { log, settings } = this.context
    const { backup } = settings.onDevice()
    if (!backup.dir || backup.mount) return
    try {
      settings.save({ backup: { ...backup, mount: mountOf(this.chosen) } })
    } catch (error) {
      // The backup is made all the same.
      log.error('backup', error)
    }
  }

  // Before another one is chosen, and when an image is made.
  async noteChosen(): Promise<void> {
    const folder = await this.reach()
    if (folder && !(await this.isAway(folder))) this.own.noteFolder(folder)
  }

  // Of this store, and of those that were here before.
  async find(folder: string): Promise<FoundImage[]> {
    return existsSync(folder) ? this.own.find(folder) : []
  }

  // Of each kind as many stay as the user wants, `newest` among them.
  async thinOut(kind: Kind, newest: string): Promise<void> {
    const { log, settings } = this.context
    const folder = this.chosen
    try {
      const others = (await readdir(folder))
        .filter(name => this.own.has(folder, name) && name.startsWith(KINDS[kind]))
        .filter(name => archiveOf(folder, name) !== newest)
        .map(name => ({ name }))
      const keeps = settings.onDevice().backup.keepCount - 1
      const surplus = newestFirst(others, this.own.state.made)
        .slice(keeps)
        .map(({ name }) => name)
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
  async removeUnusedFiles(folder: string): Promise<void> {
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

  // What the last run left, before anything new is made.
  tidy(): void {
    const { home, log } = this.context
    const fail = (error: unknown) => log.error('backup', error)
    const own = [home.exports, home.backups]
    // At once: after a wait for other disks something new is being written there.
    for (const folder of own) this.removeHalves(folder).catch(fail)
    const tidyElsewhere = async () => {
      await this.noteChosen()
      const others = this.all.filter(folder => !own.includes(folder))
      const tidy = async (folder: string) => {
        if (!(await this.isAway(folder))) await this.removeHalves(folder)
      }
      await Promise.all(others.map(folder => tidy(folder).catch(fail)))
    }
    this.tidied = tidyElsewhere().catch(fail)
  }

  // Archives that a killed run was writing. Anybody could read the one that is made before a store
  // gets its password.
  async removeHalves(folder: string): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      if (!this.own.isHalf(folder, name)) continue
      await rm(join(folder, name), { recursive: true, force: true })
    }
  }

  async usage(): Promise<BackupUsage | null> {
    const folder = await this.reach()
    if (!folder) return null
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

  private get chosenMount(): string | undefined {
    return this.context.settings.onDevice().backup.mount
  }
}
