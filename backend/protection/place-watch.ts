import { t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { Search } from '../search/search'
import type { StoreFollower } from '../store/follower'
import { writeAnew } from '../store/open'
import type { StoreLock } from './store-lock'

const LOOK_MS = 3000

interface Needs extends Basis {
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
    const say = (key: 'storeTrouble.gone' | 'storeTrouble.deleted') =>
      t(settings.onDevice().uiLocale, key, { path: home.root })
    // The same message again keeps the one that stands there.
    emit('app:toast', { level: 'error', message: say('storeTrouble.gone') })
    if (this.isAsked || !store.isDeleted) return
    this.isAsked = true
    if (await host.dialogs.confirm(say('storeTrouble.deleted'))) await this.writeAnew()
  }

  private async writeAnew(): Promise<void> {
    const { emit, home, search, store, storeLock } = this.context
    await storeLock.hold(async () => {
      await search.close()
      writeAnew(store, home.database)
    })
    emit('items:changed', {})
  }
}
