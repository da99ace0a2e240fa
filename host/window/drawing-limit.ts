import { setTimeout as sleep } from 'node:timers/promises'
import type { CDPSession } from 'puppeteer-core'
import { LONGEST_DRAWING_MS } from '../../shared/limits'

const ANSWER_MS = 1000

// A few words of Mermaid can keep a page busy for ever, and with it all that was typed there. No
// script of the page can end that, but its browser can.
export class DrawingLimit {
  private timer: NodeJS.Timeout | null = null

  constructor(private readonly page: CDPSession) {}

  watch(isDrawing: boolean): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = isDrawing
      ? setTimeout(() => this.look().catch(() => {}), LONGEST_DRAWING_MS)
      : null
  }

  private async look(): Promise<void> {
    const answer = this.page.send('Runtime.evaluate', { expression: '0' }).then(() => true)
    const isFree = await Promise.race([answer, sleep(ANSWER_MS, false)])
    if (!this.timer) return
    if (isFree) this.watch(true)
    else await this.page.send('Runtime.terminateExecution')
  }
}
