import type { CDPSession } from 'puppeteer-core'
import type { AppBrowser } from './app-browser'
import { showLastBackground } from './background'
import { WindowFrame } from './frame'
import { helperOf } from './helper'
import { loadClean } from './inspection'
import { guardPage } from './page-guard'
import { CAPTURE_SIZE } from './sizes'

// The small window for a quick note. Its page is loaded once: hidden, the window is only
// minimised, and stands there again at once.
export class CaptureWindow {
  private opened: Promise<WindowFrame> | null = null
  private page: CDPSession | null = null
  private zoom = 1

  constructor(
    private readonly app: AppBrowser,
    private readonly address: string,
  ) {}

  async show(): Promise<void> {
    this.opened ??= this.open().catch(error => {
      this.opened = null
      throw error
    })
    const frame = await this.opened
    await frame.show()
    await this.fit(frame)
  }

  async hide(): Promise<void> {
    await (await this.opened)?.minimize()
  }

  // What was typed there is kept with each key.
  async beginAnew(): Promise<void> {
    if (this.page) await loadClean(this.page, this.address)
  }

  private async open(): Promise<WindowFrame> {
    const { admitted, browser, machine, pageFrom } = this.app
    // With the keyboard, it would swallow what is typed before its page can take it.
    const quiet = { url: 'about:blank', type: 'popup', focused: false, ...CAPTURE_SIZE }
    const { target, page } = await pageFrom(() =>
      helperOf(browser).run(`chrome.windows.create(${JSON.stringify(quiet)}).then(() => {})`),
    )
    browser.on('targetdestroyed', gone => {
      if (gone !== target) return
      this.opened = null
      this.page = null
    })
    this.page = page
    const frame = new WindowFrame(page, () => {})
    await Promise.all([
      admitted,
      showLastBackground(page, machine.ground),
      page.send('Page.enable'),
      guardPage(page, this.address),
      frame.place(CAPTURE_SIZE),
    ])
    this.zoom = 1
    await page.send('Page.navigate', { url: this.address })
    // The page could be reloaded meanwhile.
    await page
      .send('Runtime.evaluate', { expression: `(${focusField})()`, awaitPromise: true })
      .catch(() => {})
    return frame
  }

  // The browser zooms all our pages alike. Until that changes the user's own size stays.
  private async fit(frame: WindowFrame): Promise<void> {
    const zoom = await frame.zoom()
    if (zoom === this.zoom) return
    this.zoom = zoom
    await frame.place({
      width: Math.round(CAPTURE_SIZE.width * zoom),
      height: Math.round(CAPTURE_SIZE.height * zoom),
    })
  }
}

// Runs in the page while that still loads. It is sent as text, so it can use nothing from outside.
function focusField(): Promise<void> {
  return new Promise(resolve => {
    const look = () => {
      const field = document.querySelector('textarea')
      field?.focus()
      if (field || document.readyState === 'complete') resolve()
      else setTimeout(look, 5)
    }
    look()
  })
}
