import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Access, WINDOW_HOST } from './access'
import { commonHeaders } from './headers'

// Where the pages come from. The browser must know it when it starts, which is before there is
// anything to show.
export interface LocalPort {
  http: Server
  port: number
  access: Access
  // The pages as the application window opens them, with the cookie it has to bring.
  windowAddress: string
  captureAddress: string
  cookie: { name: string; value: string }
  // Until then every request gets an empty page.
  serve(listener: RequestListener): void
}

export async function openPort(): Promise<LocalPort> {
  let answer: RequestListener = ({ headers }, response) => {
    response.writeHead(403, { ...commonHeaders(headers.host), ...HTML })
    response.end(EMPTY)
  }
  const http = createServer((request, response) => answer(request, response))
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(0, '127.0.0.1', resolve)
  })
  const { port } = http.address() as AddressInfo
  const access = new Access(port)
  return {
    http,
    port,
    access,
    windowAddress: `http://${WINDOW_HOST}/`,
    captureAddress: `http://${WINDOW_HOST}/capture/`,
    cookie: { name: access.cookieName, value: access.secret },
    serve(listener) {
      answer = listener
    },
  }
}

export const HTML = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }
// Not an empty text: the browser would show an error page of its own instead.
export const EMPTY = '<!doctype html><meta name="color-scheme" content="light dark">'
