import { basename, join, relative, sep } from 'node:path'
import { t } from '../../shared/translate'
import { Turns } from '../../shared/turns'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { rmSync, statSync } from '../disk/own-files'
import type { StoreFollower } from '../store/follower'
import { attachSaved } from './attach'
import {
  isAsLent,
  isNobodysWork,
  markOf,
  namesIn,
  PART,
  pageBeside,
  removeEmpty,
  takeBackFormer,
} from './lent'

// What another program saved beside a copy that it was lent, or over it. It comes to the page that the
// copy is from: in a store with a password before that is locked, else when it is opened next, for the
// other program may go on with it. What can't come stays, and the user is told where.
export class SavedBeside implements StoreFollower {
  private readonly turns = new Turns()
  // To be told as soon as a page is there.
  private attached: string[] = []
  // The folder of what can't come.
  private left: string | null = null
  private hasPage = false

  constructor(private readonly context: Basis & { blobs: BlobFiles }) {}

  storeOpened(): void {
    const { home, log, store } = this.context
    takeBackFormer(home, store)
    this.turns
      .take(async () => {
        this.attached = await this.takeIn()
        this.tell()
      })
      .catch(error => log.error('saved beside', error))
  }

  // The store is about to be locked, or the program ends.
  beforeEnd(): Promise<void> {
    return this.turns.take(async () => {
      if (this.context.protection.isProtected()) await this.takeIn()
    })
  }

  storeLocked(): void {
    this.attached = []
  }

  pageListens(): void {
    this.hasPage = true
    this.tell()
  }

  private tell(): void {
    const { emit, settings, store } = this.context
    if (!this.hasPage) return
    const { uiLocale } = settings.onDevice()
    if (this.attached.length > 0) {
      const message = t(uiLocale, 'fileTransfer.savedBeside', { names: this.attached.join(', ') })
      emit('app:toast', { level: 'info', message })
    }
    if (this.left) {
      const message = t(uiLocale, 'fileTransfer.leftBeside', { path: this.left })
      // The lock screen shows nothing less.
      emit('app:toast', { level: store.isLocked ? 'error' : 'warn', message })
    }
    this.attached = []
    this.left = null
  }

  // Answers the names of what came to its page.
  private async takeIn(): Promise<string[]> {
    const { home, log } = this.context
    const attached: string[] = []
    this.left = null
    for (const folder of [home.opened, home.dragged]) {
      for (const place of namesIn(folder).map(name => join(folder, name))) {
        if (place.endsWith(PART)) continue
        for (const path of filesIn(place)) {
          if (isAsLent(home, path) || isNobodysWork(basename(path))) continue
          const name = relative(place, path).split(sep).join(' - ')
          const isDone = await this.attach(pageBeside(home, place), { name, path }).catch(error => {
            log.error('saved beside', error)
            return false
          })
          if (isDone) attached.push(name)
          else this.left = folder
        }
      }
      removeEmpty(folder)
    }
    return attached
  }

  private async attach(
    itemId: string | null,
    file: { name: string; path: string },
  ): Promise<boolean> {
    const mark = markOf(file.path)
    if (!itemId || !(await attachSaved(this.context, itemId, file))) return false
    // Else the other program has written on meanwhile: that comes the next time.
    if (markOf(file.path) === mark) rmSync(file.path, { force: true })
    return true
  }
}

// Below it too: a page that was saved with its pictures has a folder of them.
function filesIn(path: string): string[] {
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) return [path]
  return namesIn(path).flatMap(name => filesIn(join(path, name)))
}
