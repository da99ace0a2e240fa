import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { CDPSession } from 'puppeteer-core'

// The bridge's calls that no page can make. Its script runs in a world of its own, and
// its head comment (bridge/isolated.ts) gives the protocol.
export type PrivilegedChannel = 'files:grant-read-path' | 'attachments:grant-paste-urls'
export type OnPrivileged = (channel: PrivilegedChannel, payload: unknown) => Promise<unknown>

export const WORLD = 'zelkora-bridge'

interface BridgeCall {
  id: number
  channel: PrivilegedChannel
  payload: unknown
}

export async function serveBridge(page: CDPSession, onPrivileged: OnPrivileged): Promise<void> {
  page.on('Runtime.bindingCalled', async ({ name, payload: text, executionContextId }) => {
    if (name !== BINDING) return
    // Only our own script has the binding.
    const { id, channel, payload } = JSON.parse(text) as BridgeCall
    const evaluate = (expression: string) =>
      page.send('Runtime.evaluate', { expression, contextId: executionContextId })

    async function answerOf(): Promise<unknown> {
      if (channel !== 'files:grant-read-path') return onPrivileged(channel, payload)
      const { result } = await evaluate(`zelkoraFile(${id})`)
      if (!result.objectId) return null
      const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId })
      return path ? onPrivileged(channel, { path }) : null
    }

    const reply = await answerOf().then(
      answer => ({ id, answer }),
      error => ({ id, error: error instanceof Error ? error.message : String(error) }),
    )
    // Nobody waits any more when the page was loaded anew.
    evaluate(`zelkoraAnswer(${JSON.stringify(JSON.stringify(reply))})`).catch(() => {})
  })
  // Worlds to come would get the binding only while `Runtime` is enabled, which sends
  // every console message here and keeps its objects alive.
  page.on('Page.domContentEventFired', () => {
    page.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }).catch(() => {})
  })
  await page.send('Page.addScriptToEvaluateOnNewDocument', {
    source: readFileSync(script, 'utf8'),
    worldName: WORLD,
  })
}

const BINDING = 'zelkoraPrivileged'
// The same way from the built program and from this file.
const script = fileURLToPath(new URL('../../dist/bridge/isolated.js', import.meta.url))
