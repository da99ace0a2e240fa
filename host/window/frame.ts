import type { CDPSession, Protocol } from 'puppeteer-core'
import type { Size } from './app-browser'
import type { Helper } from './helper'

// The window's place on the screen; the system draws its title bar and buttons.
export class WindowFrame {
  private wasMaximized = false

  constructor(
    private readonly page: CDPSession,
    private readonly onMaximized: (isMaximized: boolean) => void,
  ) {}

  async start(): Promise<void> {
    this.wasMaximized = await this.isMaximized()
  }

  // After each resize: nothing else tells when the system has maximised the window.
  async check(): Promise<void> {
    const isMaximized = await this.isMaximized()
    if (isMaximized === this.wasMaximized) return
    this.wasMaximized = isMaximized
    this.onMaximized(isMaximized)
  }

  async zoom(): Promise<number> {
    return (await this.page.send('Page.getLayoutMetrics')).cssVisualViewport.zoom ?? 1
  }

  // Above the middle of the screen.
  async place({ width, height }: Size): Promise<void> {
    const { result } = await this.page.send('Runtime.evaluate', {
      expression: `({
        left: (screen.availWidth - ${width}) >> 1,
        top: (screen.availHeight - ${height}) >> 2
      })`,
      returnByValue: true,
    })
    await this.setBounds({ ...result.value, width, height })
  }

  async show(): Promise<void> {
    const { windowState } = await this.bounds()
    // A window that was maximised before comes back maximised.
    if (windowState === 'minimized') await this.setState('normal')
    await this.page.send('Page.bringToFront')
  }

  async minimize(): Promise<void> {
    await this.setState('minimized')
  }

  async toggleMaximize(): Promise<void> {
    await this.setState((await this.isMaximized()) ? 'normal' : 'maximized')
  }

  // The page can't say: it takes its own focus for that of the window while tools look at it.
  async isFocused(helper: Helper): Promise<boolean> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    return Boolean(await helper.run(`chrome.windows.get(${windowId}).then(each => each.focused)`))
  }

  async isMaximized(): Promise<boolean> {
    return (await this.bounds()).windowState === 'maximized'
  }

  private async bounds(): Promise<Protocol.Browser.Bounds> {
    return (await this.page.send('Browser.getWindowForTarget')).bounds
  }

  private setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    return this.setBounds({ windowState })
  }

  private async setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    await this.page.send('Browser.setWindowBounds', { windowId, bounds })
  }
}
