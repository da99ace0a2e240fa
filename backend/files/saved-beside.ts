import { basename, join, relative, sep } from 'node:path'
import { t } from '../../shared/translate'
import { Turns } from '../../shared/turns'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { rmSync, statSync } from '../disk/own-files'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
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
  // The folder of what can't come.
  private left: string | null = null
  private hasPage = false
  // The store can be open still, and nobody may read a name in it.
  private isHidden = false

  constructor(private readonly context: Basis & { blobs: BlobFiles }) {}

  storeOpened(): void {
    const { home, log, store } = this.context
    this.isHidden = false
    takeBackFormer(home, store)
    this.turns
      .take(async () => {
        await this.takeIn()
        this.tell()
      })
      .catch(error => log.error('saved beside', error))
  }

  storeHidden(): void {
    this.isHidden = true
  }

  storeShown(): void {
    this.isHidden = false
    this.tell()
  }

  // The store is about to be locked, or the program ends.
  beforeEnd(): Promise<void> {
    return this.turns.take(async () => {
      if (this.context.protection.isProtected()) await this.takeIn()
    })
  }

  pageListens(): void {
    this.hasPage = true
    this.tell()
  }

  private tell(): void {
    const { emit, settings, store } = this.context
    if (!this.hasPage) return
    const { uiLocale } = settings.onDevice()
    const names = this.isHidden || store.isLocked ? [] : untold(store)
    if (names.length > 0) {
      const message = t(uiLocale, 'fileTransfer.savedBeside', { names: names.join(', ') })
      emit('app:toast', { level: 'info', message })
      store.run('DELETE FROM meta WHERE key = ?', UNTOLD)
    }
    if (this.left) {
      const message = t(uiLocale, 'fileTransfer.leftBeside', { path: this.left })
      // The lock screen shows nothing less.
      emit('app:toast', { level: store.isLocked ? 'error' : 'warn', message })
    }
    this.left = null
  }

  private async takeIn(): Promise<void> {
    const { home, log } = this.context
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
          if (!isDone) this.left = folder
        }
      }
      removeEmpty(folder)
    }
  }

  private async attach(
    itemId: string | null,
    file: { name: string; path: string },
  ): Promise<boolean> {
    const { store } = this.context
    const mark = markOf(file.path)
    const name = itemId && (await attachSaved(this.context, itemId, file))
    if (!name) return false
    const names = JSON.stringify([...untold(store), name])
    store.run('INSERT OR REPLACE INTO meta VALUES (?, ?)', UNTOLD, names)
    // Else the other program has written on meanwhile: that comes the next time.
    if (markOf(file.path) === mark) rmSync(file.path, { force: true })
    return true
  }
}

// The names of what came to its page since somebody was told of it last: before a lock, say.
function untold(store: Store): string[] {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', UNTOLD)
  return JSON.parse(row?.value ?? '[]')
}

const UNTOLD = 'saved beside copies'

// Below it too: a page that was saved with its pictures has a folder of them.
function filesIn(path: string): string[] {
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) return [path]
  return namesIn(path).flatMap(name => filesIn(join(path, name)))
}
