import { createContext, runInContext } from 'node:vm'
import type { Browser } from 'puppeteer-core'
import { expect, it } from 'vitest'
import { helperOf } from './helper'

it('runs nothing before the browser has given its worker all functions', async () => {
  const chrome: { windows?: { create(): Promise<string> } } = {}
  const worker = createContext({ chrome, setTimeout })
  const send = async (_method: string, { expression }: { expression: string }) => {
    try {
      return { result: { value: await runInContext(expression, worker) } }
    } catch (error) {
      return { exceptionDetails: { text: String(error) } }
    }
  }
  // What the helper needs of a browser.
  const browser = {
    installExtension: async () => 'id',
    waitForTarget: async () => ({ createCDPSession: async () => ({ send }) }),
  } as unknown as Browser
  // The browser can start it anew.
  for (const start of ['first', 'second']) {
    delete chrome.windows
    setTimeout(() => {
      chrome.windows = { create: async () => start }
    }, 50)
    expect(await helperOf(browser).run('chrome.windows.create()')).toBe(start)
  }
})
