import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { Browser, CDPSession } from 'puppeteer-core'

// What only extensions of the browser can do. Ours is an empty worker that runs what it is sent.
export class Helper {
  private worker: Promise<CDPSession> | null = null

  constructor(private readonly browser: Browser) {}

  // Answers what the expression resolves to. One that fails ends by itself alone: others may wait for
  // the same worker, and for a user who takes his time.
  async run(expression: string): Promise<unknown> {
    this.worker ??= startWorker(this.browser)
    const { worker } = this
    const answer = await evaluate(worker, expression).catch(error => {
      if (this.worker === worker) this.worker = null
      throw error
    })
    if ('failure' in answer) throw new Error(answer.failure)
    return answer.value
  }
}

type Answer = { value: unknown } | { failure: string }

async function evaluate(starting: Promise<CDPSession>, expression: string): Promise<Answer> {
  const worker = await starting
  for (const endsAt = performance.now() + LONGEST_START_MS; performance.now() < endsAt; ) {
    const { exceptionDetails, result } = await worker.send(
      'Runtime.evaluate',
      { expression: onceReady(expression), awaitPromise: true, returnByValue: true },
      // The user may be asked, and thinks as long as he likes.
      { timeout: 0 },
    )
    if (exceptionDetails) {
      return { failure: exceptionDetails.exception?.description ?? exceptionDetails.text }
    }
    if (result.value) return { value: result.value.answer }
    await sleep(5)
  }
  throw new Error('The worker never got the functions of the browser')
}

const LONGEST_START_MS = 30_000

// One for each browser: put in again, it would end the one that is there.
export function helperOf(browser: Browser): Helper {
  const helper = helpers.get(browser) ?? new Helper(browser)
  helpers.set(browser, helper)
  return helper
}

const helpers = new WeakMap<Browser, Helper>()

async function startWorker(browser: Browser): Promise<CDPSession> {
  // One that has ended can still be among them.
  const former = new Set(browser.targets())
  const id = await browser.installExtension(folder)
  const target = await browser.waitForTarget(
    each => !former.has(each) && each.type() === 'service_worker' && each.url().includes(id),
  )
  const worker = await target.createCDPSession()
  // Whoever waits for it would wait for ever.
  worker.once('Inspector.targetCrashed', () => worker.detach().catch(() => {}))
  await worker.send('Inspector.enable')
  return worker
}

// A worker that has just been started doesn't have the browser's functions yet: null. On a busy machine
// that was seen even after it had them, so whoever uses them looks in the same breath.
function onceReady(expression: string): string {
  return `globalThis.chrome?.windows ? (async () => ({ answer: await ${expression} }))() : null`
}

// Lies beside this file, and beside the built program too.
const folder = fileURLToPath(new URL('./extension/', import.meta.url))
