import type { Page } from '@playwright/test'

declare const window: Window &
  typeof globalThis & {
    api: import('../../bridge/page-bridge').PageBridge
    trouble?: (kind: Trouble, ms: number) => void
  }

// What can happen between a page and its backend.
export type Trouble =
  // Every text is refused.
  | 'refuse'
  // Nothing gets through, and nobody says so.
  | 'stall'
  // Requests are carried out at once, their answers take long.
  | 'answer late'
  // The connection is gone.
  | 'cut'

export function makeTrouble(page: Page, kind: Trouble, ms: number): Promise<void> {
  return page.evaluate(([kind, ms]) => window.trouble?.(kind, ms), [kind, ms] as const)
}

// Stands between the page's program and its socket. To be called anew after each load.
export async function takeConnection(page: Page): Promise<void> {
  await page.evaluate(async () => {
    if (window.trouble) return
    const Socket = window.WebSocket
    const sendNow = Socket.prototype.send
    const sockets = new Set<WebSocket>()
    let now: Trouble | null = null
    let timer: ReturnType<typeof setTimeout>
    let unsent: (() => void)[] = []
    let lastArrival = 0

    // One trouble takes the place of the one before.
    function begin(kind: Trouble | null) {
      now = kind
      clearTimeout(timer)
      for (const send of unsent.splice(0)) send()
      if (kind === 'cut') closeAll()
    }
    function closeAll() {
      for (const socket of sockets) socket.close()
    }
    window.trouble = (kind, ms) => {
      begin(kind)
      timer = setTimeout(begin, ms, null)
    }

    window.WebSocket = class extends Socket {
      constructor(address: string | URL) {
        // Without a sender it is refused.
        super(now === 'cut' ? `ws://${location.host}/socket` : address)
        this.addEventListener('message', receive)
      }
    }

    Socket.prototype.send = function (message) {
      if (!sockets.has(this)) {
        sockets.add(this)
        this.addEventListener('close', () => {
          sockets.delete(this)
          unsent = []
        })
      }
      const send = () => sendNow.call(this, now === 'refuse' ? spoiled(message) : message)
      if (now === 'stall') unsent.push(send)
      else send()
    }

    // What arrives stays in its order.
    function receive(this: WebSocket, event: MessageEvent) {
      const arrival = performance.now()
      const isLate = now === 'answer late'
      if (!event.isTrusted || (!isLate && lastArrival < arrival)) return
      event.stopImmediatePropagation()
      lastArrival = Math.max(lastArrival, arrival + (isLate ? 700 : 0))
      const late = new MessageEvent('message', { data: event.data })
      setTimeout(() => this.dispatchEvent(late), lastArrival - arrival)
    }

    // The backend refuses a text that belongs to no page.
    function spoiled(message: Parameters<WebSocket['send']>[0]) {
      const item = /("channel":"items:update","payload":\{"id":")./
      if (typeof message === 'string') return message.replace(item, '$1-')
      const bytes = new Uint8Array(message as ArrayBuffer)
      const place = item.exec(new TextDecoder('latin1').decode(bytes))
      return place ? bytes.with(place.index + place[0].length - 1, 45) : message
    }

    // Its socket shows itself by a request. At the start some have their answer already.
    await window.api.invoke('items:list')
    // What the page hears by that one can't be held back from it. Another is there before anybody
    // asks for more: what is asked while one closes is refused, such as the settings.
    closeAll()
    await window.api.invoke('items:list').catch(() => {})
    await window.api.invoke('items:list')
  })
}
