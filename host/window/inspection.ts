import type { Browser, CDPSession } from 'puppeteer-core'
import type { Shown } from '../../backend/backend'
import { closeStray, isTools } from './app-browser'

// With the browser's tools for developers somebody sees through what covers a page, and leaves in it
// what he likes: a line that notes the keys, a value, a worker. So there are none while the store is
// locked, and what came in by them before doesn't outlive the lock.
export class Inspection {
  // Since the pages were loaded.
  private hasLookedIn = false

  constructor(
    private readonly browser: Browser,
    private readonly shown: () => Shown,
    // Loads the windows anew without asking their pages, which may be nobody's any more.
    private readonly beginAnew: () => Promise<unknown>,
  ) {
    browser.on('targetcreated', created => {
      if (!isTools(created)) return
      this.hasLookedIn = true
      if (shown() !== 'store') this.end().catch(error => console.error('[window]', error))
    })
  }

  // Pages that go on behind the lock come later.
  async end(): Promise<void> {
    await Promise.allSettled(this.browser.targets().filter(isTools).map(closeStray))
    if (!this.hasLookedIn || this.shown() !== 'lock') return
    this.hasLookedIn = false
    await this.beginAnew()
  }
}

const LEFT = 'file_systems,indexeddb,local_storage,service_workers,cache_storage'

// With nothing that somebody may have left for the next page.
export async function loadClean(page: CDPSession, address: string): Promise<void> {
  const { origin } = new URL(address)
  await page.send('Storage.clearDataForOrigin', { origin, storageTypes: LEFT })
  await page.send('DOMStorage.clear', {
    storageId: { securityOrigin: origin, isLocalStorage: false },
  })
  await page.send('Page.reload', { ignoreCache: true })
}
