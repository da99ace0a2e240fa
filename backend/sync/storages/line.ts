import {
  type IncomingHttpHeaders,
  type IncomingMessage,
  Agent as PlainAgent,
  request as requestPlain,
} from 'node:http'
import { request as requestSecure, Agent as SecureAgent } from 'node:https'
import { setTimeout as sleep } from 'node:timers/promises'
import { trustedCertificates } from '../../net/trusted-certificates'
import { codeOf, StorageFailure, silence, unreachable } from './failure'
import { FILE_BYTES } from './storage'

export interface Ask {
  method: string
  address: URL
  headers?: Record<string, string>
  body?: Uint8Array
  // A longer answer counts as an empty one.
  mostBytes?: number | undefined
}

export interface Answer {
  status: number
  headers: IncomingHttpHeaders
  body: Buffer
}

// The way to one server. Every request may arrive twice: all that are sent here bear it.
export interface Line {
  (ask: Ask): Promise<Answer>
  // What is under way ends. Kept connections would hold the last headers, the password among them.
  close(): void
}

export interface LineOptions {
  // The headers that prove who asks. They go to the address that they were made for alone.
  prove(ask: Ask): Promise<Record<string, string>>
  // Certificates that nobody vouches for are accepted, on this line only.
  allowInsecureTls: boolean
  // Without a sign of life for so long the server counts as silent.
  patienceMs: number
}

export const PATIENCE_MS = 60_000
const CONNECT_MS = 15_000
// A kilobyte a second.
const SLOWEST_BYTES_PER_MS = 1

// Before the second and the third try, as shares of the patience.
const WAITS = [0.005, 0.025]
const LONGEST_WAIT_MS = 10_000
const REDIRECTS_MAX = 5

// Statuses of failures that pass by themselves. 423: another program has the file open.
const PASSING = new Set([408, 423, 425, 429, 500, 502, 503, 504])

export function openLine(options: LineOptions): Line {
  const closing = new AbortController()
  const kept = { keepAlive: true, maxSockets: 6 }
  const agents = {
    plain: new PlainAgent(kept),
    secure: new SecureAgent({
      ...kept,
      ca: trustedCertificates(),
      rejectUnauthorized: !options.allowInsecureTls,
    }),
  }

  const { signal } = closing
  const line = async (ask: Ask) => {
    for (let failures = 0; ; failures++) {
      const wait = WAITS[failures]
      const answer = await follow(ask).catch(error => {
        if (wait === undefined || !isPassing(error)) throw unreachable(error, ask.address)
        return null
      })
      if (answer && (wait === undefined || !PASSING.has(answer.status))) return answer
      const wantedMs = Number(answer?.headers['retry-after'] ?? 0) * 1000 || 0
      if (answer && wantedMs > LONGEST_WAIT_MS) return answer
      const waitMs = Math.max((wait ?? 0) * options.patienceMs, wantedMs)
      await sleep(waitMs, undefined, { signal })
    }
  }
  const close = () => {
    closing.abort()
    agents.plain.destroy()
    agents.secure.destroy()
  }
  return Object.assign(line, { close })

  async function follow(ask: Ask): Promise<Answer> {
    let { address } = ask
    for (let redirects = 0; ; redirects++) {
      const answer = await send({ ...ask, address })
      const { location } = answer.headers
      if (![301, 302, 307, 308].includes(answer.status) || !location) return answer
      const next = new URL(location, address)
      // What proves who asks, and the files themselves, are for this server alone.
      if (next.origin !== address.origin || redirects === REDIRECTS_MAX) {
        throw new StorageFailure('syncStorage.redirected', {
          host: address.host,
          target: next.origin,
        })
      }
      address = next
    }
  }

  async function send(ask: Ask): Promise<Answer> {
    const { method, address, body } = ask
    const headers = {
      ...ask.headers,
      ...(await options.prove(ask)),
      ...(body && { 'Content-Length': String(body.length) }),
    }
    // Some servers first put a large file in order, and answer afterwards.
    const patienceMs = options.patienceMs + (body?.length ?? 0) / 5000
    return new Promise((resolve, reject) => {
      const wanted = { method, headers, signal, timeout: Math.min(CONNECT_MS, patienceMs) }
      const request =
        address.protocol === 'https:'
          ? requestSecure(address, { ...wanted, agent: agents.secure })
          : requestPlain(address, { ...wanted, agent: agents.plain })
      let response: IncomingMessage | undefined
      request.setTimeout(patienceMs, () => {
        const isConnecting = request.socket?.connecting ?? true
        const stream = response ?? request
        stream.destroy(isConnecting ? unreachable(null, address) : silence(address, patienceMs))
      })
      request.on('error', error => {
        // A kept connection can be closed at the very moment it is used: that is no failure yet.
        if (request.reusedSocket && isPassing(error)) resolve(send(ask))
        else reject(error)
      })
      request.once('response', async found => {
        response = found
        try {
          const { statusCode: status = 0, headers } = found
          resolve({ status, headers, body: await readBody(found, ask) })
        } catch (error) {
          reject(error)
        }
      })
      request.end(body)
    })
  }

  // Each sign of life lets the server go on, but not for ever.
  async function readBody(
    response: IncomingMessage,
    { address, mostBytes = FILE_BYTES }: Ask,
  ): Promise<Buffer> {
    const startedAt = performance.now()
    const parts: Buffer[] = []
    let length = 0
    for await (const part of response as AsyncIterable<Buffer>) {
      parts.push(part)
      length += part.length
      // Leaving ends the connection.
      if (length > mostBytes) return Buffer.alloc(0)
      const patienceMs = options.patienceMs + length / SLOWEST_BYTES_PER_MS
      if (performance.now() - startedAt > patienceMs) throw silence(address, options.patienceMs)
    }
    return Buffer.concat(parts)
  }
}

// The connection was lost on the way, not refused, or the answer is longer than it said: another
// device wrote the file while the server sent it.
function isPassing(error: unknown): boolean {
  return /^(ECONNRESET|EPIPE|ECONNABORTED|HPE_.*)$/.test(codeOf(error))
}
