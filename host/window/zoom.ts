import { fileURLToPath } from 'node:url'
import type { Browser, CDPSession } from 'puppeteer-core'
import { sanitizeUiZoom } from '../../shared/settings/ui-zoom'

// The page's real zoom. The browser itself answers the gestures and keeps the factor in
// its profile, so that the next start has it from the first frame. Only to set a factor
// it needs help: an extension of ours whose worker is empty, and runs what is sent there.
export class Zoom {
  // Unknown until the page is there.
  private factor: number | null = null
  private worker: Promise<CDPSession> | null = null
  // A factor is on its way to the page: what the page has meanwhile says nothing.
  private isSetting = false

  constructor(
    private readonly browser: Browser,
    private readonly page: CDPSession,
    private readonly onGesture: (factor: number) => void,
  ) {}

  async start(): Promise<void> {
    const factor = await this.read()
    // Unless it was set in the meantime.
    this.factor ??= factor
  }

  // After each resize: a zoom is one for the page.
  async check(): Promise<void> {
    const before = this.factor
    const factor = await this.read()
    if (this.isSetting || this.factor !== before) return
    this.factor = factor
    if (before !== null && factor !== before) this.onGesture(sanitizeUiZoom(factor))
  }

  async set(factor: number): Promise<void> {
    // Also the answer to a gesture comes here. To set it again could undo the next one.
    if (factor === (this.factor ?? (await this.read()))) return
    this.factor = factor
    this.isSetting = true
    try {
      await this.apply(factor)
    } catch (error) {
      this.factor = null
      this.worker = null
      throw error
    } finally {
      this.isSetting = false
    }
  }

  private async apply(factor: number): Promise<void> {
    this.worker ??= startWorker(this.browser)
    const worker = await this.worker
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    // The browser's own step below 75 % is two thirds.
    const exact = factor === 0.67 ? 2 / 3 : factor
    const { exceptionDetails } = await worker.send('Runtime.evaluate', {
      expression: `chrome.tabs.query({ windowId: ${windowId} })
        .then(([tab]) => chrome.tabs.setZoom(tab.id, ${exact}))`,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.text)
  }

  private async read(): Promise<number> {
    const { cssVisualViewport } = await this.page.send('Page.getLayoutMetrics')
    // The browser gives 1.100000023841858 for 1.1.
    return Math.round((cssVisualViewport.zoom ?? 1) * 100) / 100
  }
}

async function startWorker(browser: Browser): Promise<CDPSession> {
  const id = await browser.installExtension(folder)
  const target = await browser.waitForTarget(
    each => each.type() === 'service_worker' && each.url().includes(id),
  )
  return target.createCDPSession()
}

// Lies beside this file, and beside the built program too.
const folder = fileURLToPath(new URL('./extension/', import.meta.url))
