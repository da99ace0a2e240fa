import type { Connection } from '../../bridge/connection'
import { createPageBridge } from '../../bridge/page-bridge'

// For tests: a page whose bridge leads straight to `answer`, usually a whole backend in
// memory.
export function connectPage(answer: (channel: string, payload: unknown) => unknown) {
  const page = {
    // Every request in its order.
    sent: [] as { channel: string; payload: unknown }[],
    // Requests that fail on their way.
    failing: new Set<string>(),
    listeners: new Map<string, (payload: never) => void>(),
  }
  const connection: Connection = {
    async request(channel, payload) {
      page.sent.push({ channel, payload })
      if (page.failing.has(channel)) throw new Error('Связь прервалась')
      return answer(channel, payload)
    },
    listen(event, callback) {
      page.listeners.set(event, callback)
      return () => page.listeners.delete(event)
    },
    deliver() {},
  }
  const noFiles = { has: () => false, grant: async () => null }
  const letters = { takeFirstLetters: () => '', holdFirstLetters() {} }
  const facts = { platform: 'linux', places: null, ...letters } as const
  window.api = createPageBridge(connection, facts, noFiles, true)
  return page
}
