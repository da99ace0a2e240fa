import type { Browser, CDPSession, Protocol } from 'puppeteer-core'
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

// With nothing that somebody may have left for the next page. The present one may ask to stay, and be
// loading anew by itself: one loading takes the place of the other, and a no that was meant for the
// first takes back the second. So it is over only when another page is there.
export async function loadClean(page: CDPSession, address: string): Promise<void> {
  const letGo = ({ type }: Protocol.Page.JavascriptDialogOpeningEvent) => {
    if (type !== 'beforeunload') return
    page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {})
  }
  page.on('Page.javascriptDialogOpening', letGo)
  try {
    const { origin } = new URL(address)
    await page.send('Storage.clearDataForOrigin', { origin, storageTypes: LEFT })
    await page.send('DOMStorage.clear', {
      storageId: { securityOrigin: origin, isLocalStorage: false },
    })
    const former = await shownIn(page)
    do {
      const isSettled = settling(page)
      // The browser refuses it while another page is just coming.
      await page.send('Page.reload', { ignoreCache: true }).catch(() => {})
      await isSettled
    } while ((await shownIn(page)) === former)
  } finally {
    page.off('Page.javascriptDialogOpening', letGo)
  }
}

async function shownIn(page: CDPSession): Promise<string> {
  const { frameTree } = await page.send('Page.getFrameTree')
  return frameTree.frame.loaderId
}

// Another page has come, or the present one stays.
function settling(page: CDPSession): Promise<void> {
  return new Promise(resolve => {
    page.once('Page.domContentEventFired', () => resolve())
    page.once('Page.frameStoppedLoading', () => resolve())
    page.once('Page.javascriptDialogClosed', ({ result }) => result || resolve())
  })
}
