import { type IncomingMessage, request as requestPlain } from 'node:http'
import { request as requestSecure } from 'node:https'
import { trustedCertificates } from '../../net/trusted-certificates'
import { connectionFailure, LlmFailure } from './failure'

export interface Call {
  address: URL
  headers: Record<string, string>
  // Absent: it only asks.
  body?: string
  signal: AbortSignal
  // Without a sign of life for so long the service counts as silent.
  patienceMs: number
}

// Sends one request. It never follows to another address: what is sent is for this one alone.
export function send({
  address,
  headers,
  body,
  patienceMs,
  signal,
}: Call): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const length = body === undefined ? {} : { 'Content-Length': Buffer.byteLength(body) }
    const options = {
      method: body === undefined ? 'GET' : 'POST',
      headers: { ...headers, ...length },
      signal,
      // A connection that was kept could be closed at the very moment it is used.
      agent: false,
      timeout: Math.min(CONNECT_MS, patienceMs),
    }
    const request =
      address.protocol === 'https:'
        ? requestSecure(address, { ...options, ca: trustedCertificates() })
        : requestPlain(address, options)
    let answer: IncomingMessage | undefined
    request.setTimeout(patienceMs, () => {
      const isConnecting = request.socket?.connecting ?? true
      const failure = isConnecting
        ? connectionFailure(undefined, address)
        : silence(address, patienceMs)
      const stream = answer ?? request
      stream.destroy(failure)
    })
    request.once('response', response => {
      answer = response
      resolve(response)
    })
    request.on('error', error => reject(signal.aborted ? error : connectionFailure(error, address)))
    request.end(body)
  })
}

const CONNECT_MS = 15_000

export function silence({ host }: URL, patienceMs: number): LlmFailure {
  const seconds = Math.round(patienceMs / 1000)
  return seconds < 120
    ? new LlmFailure('llmTrouble.silentSeconds', { host, count: seconds })
    : new LlmFailure('llmTrouble.silentMinutes', { host, count: Math.round(seconds / 60) })
}

const TEXT_MAX_CHARS = 4_000_000

// A whole answer. A longer one is cut.
export async function readText(
  answer: IncomingMessage,
  maxChars = TEXT_MAX_CHARS,
): Promise<string> {
  let text = ''
  answer.setEncoding('utf8')
  for await (const part of answer) {
    text += part
    if (text.length >= maxChars) break
  }
  return text.slice(0, maxChars)
}
