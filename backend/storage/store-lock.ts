import type { MessageKey } from '../../shared/translate'
import { takeOver } from '../backup/take-over'
import type { Context } from '../context'
import { UserError } from '../errors'
import { removeLent } from '../files/lent'
import { storeError, unlockStore } from '../store/open'
import { Curtain } from './curtain'
import { OpenWork } from './open-work'

// Opens and closes the store while the program runs. One at a time, in the order of the wishes.
export class StoreLock {
  readonly work: OpenWork
  readonly curtain: Curtain
  // How often it was locked in this run: what was asked for before is cut off.
  locks = 0
  private last: Promise<unknown> = Promise.resolve()
  private pause: Promise<void> | null = null

  constructor(now: () => Date) {
    this.curtain = new Curtain(now)
    this.work = new OpenWork(this.curtain)
  }

  // Resolves when the pages have been told.
  lock(context: Context): Promise<void> {
    return this.inTurn(async () => {
      const { backups, keyring, store } = context
      if (!keyring.isProtected()) {
        throw new UserError('palette.nothingToLock')
      }
      if (!store.isLocked) await backups.breakOff(() => this.close(context))
    })
  }

  // The windows show a locked store from now on. It is open until what is under way has ended.
  hide(context: Context): Promise<void> {
    return this.inTurn(async () => {
      if (context.store.isLocked || this.curtain.isDown) return
      this.curtain.fall(context.exitFlush.openPages)
      await this.work.closeDoors(context)
      context.emit('storage:locked', { goesOn: true })
    })
  }

  // Unless somebody has come back meanwhile, or begun something.
  lockHidden(context: Context): Promise<void> {
    return this.inTurn(async () => {
      const { curtain } = this
      if (!curtain.isDown || curtain.isWorkBehind(context)) return
      await context.backups.breakOff(() => this.close(context))
    })
  }

  // `open` looks for the key, and answers whether it found it.
  unlock(context: Context, open: () => Promise<boolean>, wrong: MessageKey): Promise<void> {
    return this.inTurn(async () => {
      const { emit, home, keyring, settings, store } = context
      if (!(await open())) throw new UserError(wrong)
      if (!store.isLocked) {
        if (this.curtain.isDown) this.show(context)
        return
      }
      try {
        unlockStore(store, home.database, keyring.key('database'))
        if (keyring.isRestored) {
          takeOver(store)
          keyring.confirmRestored()
        }
        settings.followStore()
        this.work.begin(context)
      } catch (error) {
        // On a full disk, or from a newer version: it is as locked as before.
        await this.work.end(context).catch(() => {})
        store.lock()
        keyring.forget()
        forgetContent(context)
        throw storeError(error, home.database)
      }
      if (settings.onDevice().llm.apiKey) emit('settings:llm-changed', undefined)
    })
  }

  private show(context: Context): void {
    this.curtain.rise()
    this.work.heardInput()
    // As after a lock, pages with one of their own are closed.
    context.unlockedItems.clear()
    context.summaries.forget()
    context.treePages.forget()
    context.treeDiagrams.forget()
    this.work.openDoors(context)
  }

  // `change` may exchange the closed file. When that fails, the store is open as before.
  async close(context: Context, change = () => {}): Promise<void> {
    const { assistant, emit, extractions, home, imports, keyring, log, search, store } = context
    this.locks += 1
    assistant.forget()
    extractions.endAll()
    const endings = await Promise.allSettled([
      imports.close(),
      this.work.end(context),
      search.close(),
    ])
    for (const ending of endings) {
      if (ending.status === 'rejected') log.error('lock', ending.reason)
    }
    // A search may have begun meanwhile.
    await search.close()
    const { key } = store
    store.lock()
    try {
      change()
    } catch (error) {
      unlockStore(store, home.database, key)
      this.work.begin(context)
      this.locks -= 1
      throw error
    }
    key?.fill(0)
    keyring.forget()
    this.curtain.rise()
    removeLent(home)
    forgetContent(context)
    emit('storage:locked', undefined)
    // Events leave when the running work has ended.
    await new Promise(resolve => setImmediate(resolve))
  }

  // Nobody but `work` uses the store meanwhile: what pages ask for waits.
  async hold<T>(context: Context, work: () => Promise<T>): Promise<T> {
    let release = () => {}
    this.pause = new Promise(resolve => {
      release = resolve
    })
    try {
      await this.work.end(context)
      return await work()
    } finally {
      this.work.begin(context)
      this.pause = null
      release()
    }
  }

  // What has to pass before a request may use the store. Null: nothing.
  get held(): Promise<void> | null {
    return this.pause
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const run = this.last.catch(() => {}).then(work)
    this.last = run
    return run
  }
}

// All that was in the store and still lies in memory.
function forgetContent(context: Context): void {
  context.settings.forgetStore()
  context.summaries.forget()
  context.treePages.forget()
  context.treeDiagrams.forget()
  context.masking.forget()
  context.unlockedItems.clear()
  context.formerPlaces.clear()
  context.exportPlaces.clear()
  context.editorMenus.forget()
  context.readGrants.forget()
  context.outsideDocuments.close()
  context.lastPicture.itemId = null
}
