import { setTimeout as sleep } from 'node:timers/promises'
import type { MessageKey } from '../../shared/translate'
import { Turns } from '../../shared/turns'
import type { ExitFlush } from '../app/exit-flush'
import type { Backups } from '../backup/backups'
import { remembered } from '../backup/restoring/chosen-here'
import { takeOver } from '../backup/restoring/take-over'
import { withWayBack } from '../backup/restoring/without-store'
import type { Basis, Sender } from '../basis'
import { UserError } from '../errors'
import type { ExportPlaces } from '../export/places'
import { removeLent } from '../files/lent'
import type { ReplaceQuestions } from '../files/replace-questions'
import type { SavedBeside } from '../files/saved-beside'
import type { Keyring } from '../keys/keyring'
import type { Search } from '../search/search'
import type { Followers } from '../store/followers'
import { storeError, unlockStore } from '../store/open'
import { noteRestored } from '../sync/count-state'
import { Curtain } from './curtain'
import { isForLockedWindows } from './locked-windows'
import type { OpenDialogs } from './open-dialogs'

// A window that hangs, or that somebody else has opened, can't keep the store open. What others hold
// stays behind their lock screen, and is saved when the store is open again.
const SECOND_WISH_MS = 60_000
const SAVING_MS = 2_000

interface Needs extends Basis {
  backups: Backups
  exitFlush: ExitFlush
  exportPlaces: ExportPlaces
  followers: Followers
  keyring: Keyring
  openDialogs: OpenDialogs
  replaceQuestions: ReplaceQuestions
  savedBeside: SavedBeside
  search: Search
}

// Opens and closes the store while the program runs. One at a time, in the order of the wishes.
export class StoreLock {
  readonly curtain: Curtain
  // How often it was locked in this run: what was asked for before is cut off.
  locks = 0
  private readonly turns = new Turns()
  private pause: Promise<void> | null = null
  private refusedAt = Number.NEGATIVE_INFINITY

  constructor(private readonly context: Needs) {
    this.curtain = new Curtain(context)
  }

  // The store was opened.
  begin(): void {
    const { followers } = this.context
    followers.tell('storeOpened')
    if (!this.curtain.isDown) followers.tell('storeShown')
  }

  // What a page asks for that finds the store locked, or shown so.
  refuses(channel: string, sender: Sender): boolean {
    const isLocked = this.context.store.isLocked && !isForLockedWindows(channel)
    return isLocked || this.curtain.refuses(channel, sender)
  }

  // Resolves when the pages have been told.
  lock(): Promise<void> {
    return this.turns.take(async () => {
      const { exitFlush, keyring, store, uptime } = this.context
      if (!keyring.isProtected()) {
        throw new UserError('palette.nothingToLock')
      }
      if (store.isLocked) return
      // The window that asks has saved. Others may hold something too.
      const isWarned = uptime() - this.refusedAt <= SECOND_WISH_MS
      const saving = exitFlush.saveForLock()
      const isSaved = isWarned ? Promise.race([saving, sleep(SAVING_MS, false)]) : saving
      if (!(await isSaved) && !isWarned) {
        this.refusedAt = uptime()
        throw new UserError('palette.storageLockBlockedElsewhere')
      }
      await this.closeAndKeep()
    })
  }

  // With what other programs saved in the store's folder.
  private async closeAndKeep(): Promise<void> {
    const { backups, log, savedBeside } = this.context
    await savedBeside.beforeEnd().catch(error => log.error('lock', error))
    await backups.breakOff(() => this.close())
  }

  // The windows show a locked store from now on. It is open until what is under way has ended.
  // `goesOn`: their pages have a part in that.
  hide(goesOn: boolean): Promise<void> {
    return this.turns.take(async () => {
      const { emit, exitFlush, followers, keyring, store } = this.context
      if (store.isLocked || this.curtain.isDown) return
      this.curtain.fall(goesOn ? exitFlush.openPages : new Set())
      await followers.end('storeHidden')
      emit('storage:locked', goesOn ? { goesOn } : undefined)
      await keyring.distrustDevice()
    })
  }

  // The pages that went on are done, and go.
  emptyWindows(): Promise<void> {
    return this.turns.take(async () => {
      const { curtain } = this
      if (!curtain.hasPagesBehind) return
      curtain.fall(new Set())
      this.context.emit('storage:locked', undefined)
    })
  }

  // Unless somebody has come back meanwhile, or begun something.
  lockHidden(): Promise<void> {
    return this.turns.take(async () => {
      const { curtain } = this
      if (!curtain.isDown || curtain.isWorkBehind) return
      await this.closeAndKeep()
    })
  }

  // `open` looks for the key, and answers whether it found it.
  unlock(open: () => Promise<boolean>, wrong: MessageKey): Promise<void> {
    return this.turns.take(async () => {
      const { emit, followers, home, keyring, store } = this.context
      if (!(await open())) throw new UserError(wrong)
      this.trustDevice()
      if (!store.isLocked) {
        if (this.curtain.isDown) this.show()
        return
      }
      try {
        unlockStore(store, home.database, keyring.key('database'))
        if (keyring.isRestored) {
          takeOver(store, home)
          // One that was lost goes on exchanging. The backup can be older than sync.
          const { enabled } = this.context.settings.onDevice().sync
          if (!enabled && remembered(home).devices?.length) noteRestored(this.context, null)
          keyring.confirmRestored()
        }
        this.begin()
      } catch (error) {
        // On a full disk, or from a newer version: it is as locked as before.
        await followers.end('storeHidden', 'storeCloses').catch(() => {})
        store.lock()
        keyring.forget()
        followers.tell('storeLocked')
        throw withWayBack(storeError(error, home.database), home, keyring.isRestored)
      }
      emit('settings:llm-changed', undefined)
    })
  }

  // The desktop can take seconds, for which nobody waits but the next lock.
  private trustDevice(): void {
    const { keyring, log } = this.context
    this.turns.take(() => keyring.trustDeviceAgain()).catch(error => log.error('key store', error))
  }

  private show(): void {
    this.curtain.rise()
    // As after a lock, pages with one of their own are closed.
    this.context.unlockedItems.clear()
    this.context.followers.tell('storeShown')
  }

  // `change` may exchange the closed file. When that fails, the store is open as before.
  async close(change = () => {}): Promise<void> {
    const { emit, followers, home, keyring, log, search, store } = this.context
    this.locks += 1
    await followers
      .end('cutOff', 'storeHidden', 'storeCloses')
      .catch(error => log.error('lock', error))
    // A search may have begun meanwhile.
    await search.close()
    const { key } = store
    store.lock()
    try {
      change()
    } catch (error) {
      unlockStore(store, home.database, key)
      this.begin()
      this.locks -= 1
      throw error
    }
    key?.fill(0)
    keyring.forget()
    this.curtain.rise()
    removeLent(home)
    followers.tell('storeLocked')
    emit('storage:locked', undefined)
    // Events leave when the running work has ended.
    await new Promise(resolve => setImmediate(resolve))
    await keyring.distrustDevice()
  }

  // Nobody but `work` uses the store meanwhile: what pages ask for waits.
  async hold<T>(work: () => Promise<T>): Promise<T> {
    let release = () => {}
    this.pause = new Promise(resolve => {
      release = resolve
    })
    try {
      await this.context.followers.end('storeHidden', 'storeCloses')
      return await work()
    } finally {
      this.pause = null
      // Whoever waits goes on after `begin`, also when that fails.
      release()
      this.begin()
    }
  }

  // What has to pass before a request may use the store. Null: nothing.
  get held(): Promise<void> | null {
    return this.pause
  }
}
