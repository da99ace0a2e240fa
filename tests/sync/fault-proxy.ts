/*
 * Takes requests on a free local port and passes them to a test server on another port. For each
 * request the handler reads the whole body, takes the next fault from the queue and asks refusal;
 * pass then forwards it and answerWith writes the answer back. The returned proxy object is shared
 * with the handler, so faults and flags set by a test count from the next request on.
 */
import {
  createServer,
  type IncomingMessage,
  type RequestListener,
  request,
  type ServerResponse,
} from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { StorageServer } from './storage-servers'

// Stands before a test server. It refuses to create what is there already, as real stores do and the
// test servers don't, and it brings faults.

export type Fault =
  | 'request lost'
  | 'answer lost'
  | 'request twice'
  | 'request half written'
  | 'answer half read'
  | 'answer late'
  | 'answer longer than told'
  // Passes.
  | null
  // The server is never asked.
  | { status: number; headers?: Record<string, string>; body?: string }

export interface FaultProxy {
  address: string
  // Each takes the next request.
  faults: Fault[]
  /**
   * Counts for a PUT with If-None-Match to a path already put through this proxy: the answer is
   * 412.
   */
  refusesSecond: boolean
  // To a file whose folder isn't there: 500, as nginx does.
  failsWithoutFolder: boolean
  // Method and path of each.
  asked: string[]
  close(): Promise<void>
}

/**
 * The server has done its work before this wait begins; only the answer is late.
 */
export const LATE_MS = 500

interface Answer {
  status: number
  headers: IncomingMessage['headers']
  body: Buffer
}

export async function startFaultProxy(
  { port, refusal }: Pick<StorageServer, 'port' | 'refusal'>,
  tls?: { key: string; cert: string },
): Promise<FaultProxy> {
  // Knows only what went through this proxy, not what the server held before.
  const there = new Set<string>()
  const handle: RequestListener = async (asked, response) => {
    proxy.asked.push(`${asked.method} ${asked.url}`)
    // The fault is taken after the body is in, so of requests that overlap, the one that is
    // complete first gets the first fault.
    const body = await bodyOf(asked)
    const fault = proxy.faults.shift() ?? null
    if (fault !== null && typeof fault === 'object') {
      return void response.writeHead(fault.status, fault.headers).end(fault.body)
    }
    if (fault === 'request lost') return void asked.socket.destroy()
    const refused = refusal?.(asked, body)
    if (refused) return void response.writeHead(refused.status).end(refused.body)
    // The first answer is dropped. A PUT that creates thus gets 412 for its own file if
    // refusesSecond is set.
    if (fault === 'request twice') await pass(asked, body)
    const isHalf = fault === 'request half written'
    // Of 5 bytes 2 go on, and send announces 2, so the server takes the piece for a whole file.
    const answer = await pass(asked, isHalf ? body.subarray(0, body.length / 2) : body)
    // The client sees a broken connection, as with a lost request, but here the server has acted.
    if (isHalf || fault === 'answer lost') return void asked.socket.destroy()
    if (fault === 'answer longer than told') {
      // Written past the response object, so that four bytes can follow an announced length of 0.
      return void asked.socket.write('HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\nmore')
    }
    if (fault === 'answer late') await sleep(LATE_MS)
    await answerWith(response, answer, fault === 'answer half read')
  }
  const server = tls ? createSecureServer(tls, handle) : createServer(handle)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const proxy: FaultProxy = {
    address: `${tls ? 'https' : 'http'}://127.0.0.1:${(server.address() as AddressInfo).port}`,
    faults: [],
    refusesSecond: true,
    failsWithoutFolder: false,
    asked: [],
    async close() {
      // Connections that are kept open would otherwise hold up close.
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
  return proxy

  async function pass(asked: IncomingMessage, body: Buffer): Promise<Answer> {
    const { method = '', url = '', headers } = asked
    if (method === 'PUT') {
      // Nothing is awaited between looking and adding, so of two PUTs at once only one creates the
      // file.
      if (proxy.refusesSecond && headers['if-none-match'] && there.has(url)) {
        return { status: 412, headers: {}, body: Buffer.from('') }
      }
      there.add(url)
    }
    const answer = await send(port, asked, body)
    if (proxy.failsWithoutFolder && method === 'PUT' && answer.status === 409) answer.status = 500
    // A failed PUT gives the path free again, so that a new try isn't refused.
    if (method === 'DELETE' || (method === 'PUT' && answer.status >= 300)) there.delete(url)
    return answer
  }
}

function send(port: number, asked: IncomingMessage, body: Buffer): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const { method, url: path } = asked
    // The length of what is really sent; with the client's number the server would wait for the
    // missing half.
    const headers = { ...asked.headers, 'content-length': String(body.length) }
    const passed = request({ ...{ host: '127.0.0.1', port, method, path, headers }, agent: false })
    passed.on('error', reject)
    passed.on('response', async found => {
      resolve({
        status: found.statusCode ?? 0,
        headers: found.headers,
        body: await bodyOf(found),
      })
    })
    passed.end(body)
  })
}

async function bodyOf(message: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = []
  for await (const part of message) parts.push(part)
  return Buffer.concat(parts)
}

async function answerWith(
  response: ServerResponse,
  { status, headers, body }: Answer,
  isHalf: boolean,
): Promise<void> {
  // Both headers concern the connection to the server. The body is gathered by now, so its length
  // is told instead.
  const { 'transfer-encoding': _, connection: __, ...kept } = headers
  response.writeHead(status, status === 204 ? kept : { ...kept, 'content-length': body.length })
  if (!isHalf) return void response.end(body)
  // The announced length is that of the whole body, so the client can tell that half is missing.
  // The short wait lets the first half get out.
  response.write(body.subarray(0, body.length / 2))
  await sleep(20)
  response.destroy()
}
