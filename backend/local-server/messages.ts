import type { IncomingMessage, ServerResponse } from 'node:http'

export function sendJson(
  response: ServerResponse,
  status: number,
  value: unknown,
  headers: Record<string, string> = {},
): void {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    ...headers,
  })
  response.end(JSON.stringify(value))
}

export function sendBusy(response: ServerResponse): void {
  sendJson(response, 503, { error: 'busy' }, { 'Retry-After': '5' })
}

// Null: longer than allowed, no text, or broken off.
export function readText(request: IncomingMessage, maxBytes: number): Promise<string | null> {
  return new Promise(resolve => {
    let parts: Buffer[] = []
    let length = 0
    request.on('data', (part: Buffer) => {
      length += part.length
      if (length <= maxBytes) {
        parts.push(part)
        return
      }
      // The rest is thrown away as it comes, so that the client gets to read the answer.
      parts = []
      resolve(null)
    })
    request.once('end', () => resolve(decode(Buffer.concat(parts))))
    request.once('error', () => resolve(null))
  })
}

function decode(bytes: Buffer): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return null
  }
}
