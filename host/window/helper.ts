import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { Browser, CDPSession } from 'puppeteer-core'

// What only extensions of the browser can do. Ours is an empty worker that runs what it is sent.
export class Helper {
  private worker: Promise<CDPSession> | null = null

  constructor(private readonly browser: Browser) {}

  // Answers what the expression resolves to.
  async run(expression: string): Promise<unknown> {
    try {
      this.worker ??= startWorker(this.browser)
      const worker = await this.worker
      for (;;) {
        const { exceptionDetails, result } = await worker.send(
          'Runtime.evaluate',
          { expression: onceReady(expression), awaitPromise: true, returnByValue: true },
          // The user may be asked, and thinks as long as he likes.
          { timeout: 0 },
        )
        if (exceptionDetails) {
          const { exception, text } = exceptionDetails
          throw new Error(exception?.description ?? text)
        }
        if (result.value) return result.value.answer
        await sleep(5)
      }
    } catch (error) {
      this.worker = null
      throw error
    }
  }
}

// One for each browser: put in again, it would end the one that is there.
export function helperOf(browser: Browser): Helper {
  const helper = helpers.get(browser) ?? new Helper(browser)
  helpers.set(browser, helper)
  return helper
}

const helpers = new WeakMap<Browser, Helper>()

async function startWorker(browser: Browser): Promise<CDPSession> {
  const id = await browser.installExtension(folder)
  const target = await browser.waitForTarget(
    each => each.type() === 'service_worker' && each.url().includes(id),
  )
  return target.createCDPSession()
}

// A worker that has just been started doesn't have the browser's functions yet: null. On a busy machine
// that was seen even after it had them, so whoever uses them looks in the same breath.
function onceReady(expression: string): string {
  return `globalThis.chrome?.windows ? (async () => ({ answer: await ${expression} }))() : null`
}

// Lies beside this file, and beside the built program too.
const folder = fileURLToPath(new URL('./extension/', import.meta.url))
