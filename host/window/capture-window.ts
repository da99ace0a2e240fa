import type { AppBrowser } from './app-browser'
import { showLastBackground } from './background'
import { WindowFrame } from './frame'
import { guardPage } from './page-guard'

export const CAPTURE_SIZE = { width: 560, height: 200 }

// The small window for a quick note. Its page is loaded once: hidden, the window is only
// minimised, and stands there again at once.
export class CaptureWindow {
  private opened: Promise<WindowFrame> | null = null
  private zoom = 0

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

  private async open(): Promise<WindowFrame> {
    const { browser, openPage, profile } = this.app
    const { target, page } = await openPage(CAPTURE_SIZE)
    browser.on('targetdestroyed', gone => {
      if (gone === target) this.opened = null
    })
    const frame = new WindowFrame(page, () => {})
    await Promise.all([
      showLastBackground(page, profile),
      page.send('Page.enable'),
      guardPage(page, this.address),
    ])
    await page.send('Page.navigate', { url: this.address })
    this.zoom = 0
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
