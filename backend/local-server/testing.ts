/*
 * Gives tests a loopback port that nobody listens on, and a way to send single HTTP requests with
 * headers of their own choosing.
 */
import { type IncomingHttpHeaders, type RequestOptions, request } from 'node:http'
import { type AddressInfo, createServer } from 'node:net'

export async function freePort(): Promise<number> {
  const server = createServer()
  // Port 0 lets the system pick a free one.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  // The caller can listen on the port only after this server has let go of it.
  await new Promise(resolve => server.close(resolve))
  return port
}

interface Answer {
  status: number
  headers: IncomingHttpHeaders
  // Of the answer's JSON.
  body: unknown
}

// `fetch` names the host by itself, and this must not.
export function call(
  options: RequestOptions & { port: number },
  body?: string | Uint8Array,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const sent = request({ host: '127.0.0.1', agent: false, ...options }, response => {
      const parts: Buffer[] = []
      response.on('data', part => parts.push(part))
      response.on('end', () => {
        const text = Buffer.concat(parts).toString()
        const { headers, statusCode: status = 0 } = response
        // An empty body stays an empty string, for JSON.parse would throw on it.
        resolve({ status, headers, body: text && JSON.parse(text) })
      })
      response.on('error', reject)
    })
    sent.on('error', reject)
    sent.end(body)
  })
}
