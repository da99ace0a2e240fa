import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import type { Keyring } from '../keys/keyring'
import type { Search } from '../search/search'
import type { StoreFollower } from '../store/follower'
import type { Followers } from '../store/followers'
import { writeAnew } from '../store/open'
import type { StoreLock } from './store-lock'

const LOOK_MS = 3000

interface Needs extends Basis {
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
    const { emit, home, host, settings, store } = this.context
    if (store.isInPlace) {
      this.isAsked = false
      return
    }
    const say = (key: 'storeTrouble.gone' | 'storeTrouble.deleted' | 'storeTrouble.writtenAnew') =>
      t(settings.onDevice().uiLocale, key, { path: home.name })
    // The same message again keeps the one that stands there.
    emit('app:toast', { level: 'error', message: say('storeTrouble.gone') })
    if (this.isAsked || !store.isDeleted) return
    this.isAsked = true
    const answer = await host.dialogs.confirm(say('storeTrouble.deleted'))
    if (answer === false) return
    // When it fails he is asked again: nothing else holds his pages.
    this.isAsked = false
    await this.writeAnew()
    // Where nobody can be asked they must not end with the program.
    if (answer === null)
      emit('app:toast', { level: 'warn', message: say('storeTrouble.writtenAnew') })
  }

  private async writeAnew(): Promise<void> {
    const { emit, followers, home, keyring, search, settings, store, storeLock } = this.context
    await storeLock.hold(async () => {
      await search.close()
      keyring.writeAgain()
      writeAnew(store, home.database)
      followers.tell('storeRecoded')
    })
    emit('items:changed', {})
    settings.writeAgain()
    this.tellLostFiles()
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
