import type { Page } from '@playwright/test'
import { reload } from './app'

declare const window: Window &
  typeof globalThis & {
    // Set by `makeCuttable`.
    connection: { cut(): void; mend(): void; sendByAnother(channel: string, payload: object): void }
  }

// From its next load on, the page's way to the backend can be cut and mended. Another one
// stays, as a second page would have it.
export async function makeCuttable(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const Socket = window.WebSocket
    const open: WebSocket[] = []
    let isCut = false
    window.WebSocket = class extends Socket {
      constructor(address: string | URL) {
        // Without a sender it is refused.
        super(isCut ? `ws://${location.host}/socket` : address)
        open.push(this)
      }
    }
    window.connection = {
      cut() {
        isCut = true
        for (const socket of open) socket.close()
      },
      mend() {
        isCut = false
      },
      sendByAnother(channel, payload) {
        const other = new Socket(
          `ws://${location.host}/socket?page=main&load=${crypto.randomUUID()}`,
        )
        const request = { kind: 'request', id: 1, channel, payload }
        other.addEventListener('open', () => other.send(JSON.stringify(request)))
      },
    }
  })
  await reload(page)
}
