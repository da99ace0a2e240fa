import { t } from '../../shared/translate'
import type { Backups } from '../backup/backups'
import { formerStorePath } from '../backup/making/former-stores'
import { restoreCommand, setAside } from '../backup/restoring/without-store'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { Keyring } from '../keys/keyring'
import type { Search } from '../search/search'
import type { StoreFollower } from '../store/follower'
import type { Followers } from '../store/followers'
import { saveLost, writeAnew } from '../store/open'
import type { StoreLock } from './store-lock'

const LOOK_MS = 3000

type Message = 'gone' | 'deleted' | 'writtenAnew' | 'replaced' | 'writeOver'

interface Needs extends Basis {
  backups: Backups
  blobs: BlobFiles
  followers: Followers
  keyring: Keyring
  search: Search
  storeLock: StoreLock
}

// Says that the folder of the store is gone. The store itself refuses every write until it is back,
// so what is typed stays in its window.
export class PlaceWatch implements StoreFollower {
  private timer: NodeJS.Timeout | undefined
  private isAsked = false

  constructor(private readonly context: Needs) {}

  storeOpened(): void {
    const { log } = this.context
    this.timer = setInterval(() => {
      this.look().catch(error => log.error('place of the store', error))
    }, LOOK_MS).unref()
  }

  storeCloses(): void {
    clearInterval(this.timer)
  }

  private async look(): Promise<void> {
    const { emit, home, host, now, settings, store } = this.context
    if (store.isInPlace) {
      this.isAsked = false
      return
    }
    const say = (message: Message) =>
      t(settings.onDevice().uiLocale, `storeTrouble.${message}`, { path: home.name })
    const { isReplaced } = store
    // The same message again keeps the one that stands there.
    const message = say(isReplaced ? 'replaced' : 'gone')
    emit('app:toast', { level: 'error', message })
    if (this.isAsked || !(isReplaced || store.isDeleted)) return
    const copy = formerStorePath(home, now())
    // Whatever he answers, and also when the program ends before that, both are whole.
    if (isReplaced) saveLost(store, copy)
    this.isAsked = true
    const answer = await host.dialogs.confirm(say(isReplaced ? 'writeOver' : 'deleted'))
    if (answer === false) {
      if (isReplaced) await this.keepOther(copy)
      return
    }
    // When it fails he is asked again: nothing else holds his pages.
    this.isAsked = false
    const other = await this.writeAnew(copy)
    if (other) await this.keepOther(other)
    // Where nobody can be asked they must not end with the program.
    else if (answer === null) emit('app:toast', { level: 'warn', message: say('writtenAnew') })
  }

  // Answers where the file lies now that had taken the place.
  private async writeAnew(copy: string): Promise<string | null> {
    const { emit, followers, home, keyring, search, settings, store, storeLock } = this.context
    const other = await storeLock.hold(async () => {
      await search.close()
      saveLost(store, copy)
      // Before the keys, which may be those of the other one.
      const other = setAside(home)
      keyring.writeAgain()
      writeAnew(store, home.database, copy)
      followers.tell('storeRecoded')
      return other
    })
    emit('items:changed', {})
    settings.writeAgain()
    this.tellLostFiles()
    return other
  }

  // As a backup, with the pictures that it alone names. One that nobody can read now stays as it is.
  private async keepOther(closed: string): Promise<void> {
    const { backups, emit, home, settings } = this.context
    const command = restoreCommand(home, await backups.keepClosed(closed))
    const message = t(settings.onDevice().uiLocale, 'storeTrouble.bothKept', { command })
    emit('app:toast', { level: 'warn', message, stays: true })
  }

  // Nothing held their contents.
  private tellLostFiles(): void {
    const { blobs, emit, settings, store } = this.context
    const named = store.all<{ hash: string }>(
      'SELECT hash FROM blob_refs UNION SELECT hash FROM files WHERE hash IS NOT NULL',
    )
    const count = named.filter(({ hash }) => !blobs.has(hash)).length
    if (count === 0) return
    const message = t(settings.onDevice().uiLocale, 'storeTrouble.filesLost', { count })
    emit('app:toast', { level: 'error', message })
  }
}
