import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Access, type Cookie, WINDOW_HOST } from './access'
import { commonHeaders } from './headers'
import { isOfOtherAccount } from './own-account'

// An address that leads on to the pages as soon as they are let in.
export interface WaitingStart {
  address: string
  letIn(): void
}

// Where the pages come from. The browser must know it when it starts, which is before there is
// anything to show.
export interface LocalPort {
  http: Server
  port: number
  access: Access
  // The pages as the application window opens them, with the cookie it has to bring.
  windowAddress: string
  captureAddress: string
  start: WaitingStart
  readonly cookie: Cookie
  // Until then every request gets an empty page.
  serve(listener: RequestListener): void
}

export async function openPort(): Promise<LocalPort> {
  const refuse: RequestListener = ({ headers }, response) => {
    response.writeHead(403, { ...commonHeaders(headers.host), ...HTML })
    response.end(EMPTY)
  }
  let answer = refuse
  let letIn = () => {}
  const isLetIn = new Promise<void>(resolve => {
    letIn = resolve
  })
  const http = createServer(async (request, response) => {
    if (await isOfOtherAccount(request.socket)) return refuse(request, response)
    if (request.url !== START_PATH) return answer(request, response)
    await isLetIn
    response.writeHead(303, { ...commonHeaders(request.headers.host), ...HTML, Location: '/' })
    response.end()
  })
  // Known by the time its first request has come.
  http.on('connection', isOfOtherAccount)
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
    start: { address: `http://${WINDOW_HOST}${START_PATH}`, letIn },
    get cookie() {
      return access.windowCookie
    },
    serve(listener) {
      answer = listener
    },
  }
}

// The browser keeps the window's place by the path alone.
const START_PATH = '/?start'
export const HTML = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }
// Not an empty text: the browser would show an error page of its own instead.
export const EMPTY = '<!doctype html><meta name="color-scheme" content="light dark">'
