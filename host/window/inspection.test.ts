import { EventEmitter } from 'node:events'
import type { CDPSession } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { loadClean } from './inspection'

// The page is about to load anew by itself, and was told to stay: that takes back the first reload.
class StubbornPage extends EventEmitter {
  shown = 'former'
  private tries = 0

  async send(method: string): Promise<unknown> {
    if (method === 'Page.reload') this.reload()
    return { frameTree: { frame: { loaderId: this.shown } } }
  }

  private reload(): void {
    this.tries += 1
    if (this.tries === 1) {
      this.emit('Page.javascriptDialogClosed', { result: false })
      return
    }
    this.shown = 'clean'
    this.emit('Page.domContentEventFired', {})
  }
}

it('asks again until another page is there', async () => {
  const page = new StubbornPage()
  await loadClean(page as unknown as CDPSession, 'http://zelkora.localhost/')
  expect(page.shown).toBe('clean')
})
