import type { CDPSession } from 'puppeteer-core'
import { sanitizeUiZoom } from '../../shared/settings/ui-zoom'
import type { Helper } from './helper'

// The page's real zoom. The browser itself answers the gestures, and has the factor from its first
// frame on (profile.ts). Only to set another one it needs help.
export class Zoom {
  // Unknown until the page is there.
  private factor: number | null = null
  // A factor is on its way to the page: what the page has meanwhile says nothing.
  private isSetting = false

  constructor(
    private readonly helper: Helper,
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
      throw error
    } finally {
      this.isSetting = false
    }
  }

  private async apply(factor: number): Promise<void> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    await this.helper.run(`chrome.tabs.query({ windowId: ${windowId} })
      .then(([tab]) => chrome.tabs.setZoom(tab.id, ${exactZoom(factor)}))`)
  }

  private async read(): Promise<number> {
    const { cssVisualViewport } = await this.page.send('Page.getLayoutMetrics')
    // The browser gives 1.100000023841858 for 1.1.
    return Math.round((cssVisualViewport.zoom ?? 1) * 100) / 100
  }
}

// The browser's own step below 75 % is two thirds.
export function exactZoom(factor: number): number {
  return factor === 0.67 ? 2 / 3 : factor
}
