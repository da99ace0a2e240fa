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
      const { exceptionDetails, result } = await worker.send(
        'Runtime.evaluate',
        { expression, awaitPromise: true, returnByValue: true },
        // The user may be asked, and thinks as long as he likes.
        { timeout: 0 },
      )
      if (exceptionDetails) {
        const { exception, text } = exceptionDetails
        throw new Error(exception?.description ?? text)
      }
      return result.value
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
  const worker = await target.createCDPSession()
  await worker.send('Runtime.evaluate', { expression: FUNCTIONS_ARE_THERE, awaitPromise: true })
  return worker
}

// A worker that is found right after its start doesn't have the browser's functions yet.
const FUNCTIONS_ARE_THERE = `new Promise(resolve => {
  const look = () => (globalThis.chrome?.windows ? resolve() : setTimeout(look, 5))
  look()
})`

// Lies beside this file, and beside the built program too.
const folder = fileURLToPath(new URL('./extension/', import.meta.url))
