/*
 * Tests the helper against a fake browser whose worker is a Node vm context: expressions sent by
 * Runtime.evaluate really run there, against a chrome object that the test supplies. So a test can
 * change what the worker offers while a request is waiting.
 */
import { createContext, runInContext } from 'node:vm'
import type { Browser } from 'puppeteer-core'
import { expect, it, vi } from 'vitest'
import { helperOf } from './helper'

// What the helper needs of a browser, with the functions of its extensions.
function browserWith(chrome: object) {
  const worker = createContext({ chrome, setTimeout })
  const send = async (method: string, { expression = '' } = {}) => {
    if (method !== 'Runtime.evaluate') return {}
    try {
      return { result: { value: await runInContext(expression, worker) } }
    } catch (error) {
      // A failing expression comes back as an answer, not as a rejection: on a rejected send the
      // helper forgets its worker and would install the extension again.
      return { exceptionDetails: { text: String(error) } }
    }
  }
  const installExtension = vi.fn(async () => 'id')
  const browser = {
    installExtension,
    targets: () => [],
    waitForTarget: async () => ({ createCDPSession: async () => ({ send, once() {} }) }),
  } as unknown as Browser
  return { helper: helperOf(browser), installExtension }
}

it('runs nothing before the browser has given its worker all functions', async () => {
  const chrome: { windows?: { create(): Promise<string> } } = {}
  const { helper } = browserWith(chrome)
  // The browser can start it anew.
  for (const start of ['first', 'second']) {
    // Without windows the wrapped expression yields null, so run keeps asking until the timer
    // below puts it back.
    delete chrome.windows
    setTimeout(() => {
      chrome.windows = { create: async () => start }
    }, 50)
    expect(await helper.run('chrome.windows.create()')).toBe(start)
  }
})

it('goes on after a request that fails, and those that wait for a user wait on', async () => {
  const { helper, installExtension } = browserWith({ windows: {} })
  // Not awaited yet, so the failure and the later request happen while it is pending.
  const waiting = helper.run("new Promise(resolve => setTimeout(resolve, 50, 'chosen'))")
  await expect(helper.run('Promise.reject(Error("Invalid filename"))')).rejects.toThrow('Invalid')
  expect(await helper.run('"later"')).toBe('later')
  expect(await waiting).toBe('chosen')
  // A second one would end the first, with all that wait for it.
  expect(installExtension).toHaveBeenCalledOnce()
})
