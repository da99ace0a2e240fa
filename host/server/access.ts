import { randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

// Every program and every web page of the machine can reach the port. Served is only
// who brings the secret of this run, from a page of our own, under a name of ours:
// the name keeps out pages whose address was pointed at this machine, the origin keeps
// out those of other local servers, for cookies ignore ports.
export class Access {
  readonly secret = randomBytes(32).toString('base64url')
  readonly cookieName: string
  private readonly browserHost: string

  constructor(port: number) {
    this.cookieName = `zelkora-${port}`
    this.browserHost = `127.0.0.1:${port}`
  }

  // For a plain browser. It brings the secret once and then has the cookie.
  get browserAddress(): string {
    return `http://${this.browserHost}/?key=${this.secret}`
  }

  allows(request: IncomingMessage): boolean {
    return this.isOurPage(request) && this.matches(cookieOf(request, this.cookieName))
  }

  // A socket is always opened by a page, and pages always name their origin.
  allowsSocket(request: IncomingMessage): boolean {
    return request.headers.origin !== undefined && this.allows(request)
  }

  // The cookie for a request that brings the secret in its address.
  cookieFor(request: IncomingMessage): string | null {
    if (request.headers.host !== this.browserHost) return null
    const [path, query] = (request.url ?? '').split('?')
    if (path !== '/' || !this.matches(new URLSearchParams(query).get('key'))) return null
    return `${this.cookieName}=${this.secret}; Path=/; HttpOnly; SameSite=Strict`
  }

  private isOurPage({ headers }: IncomingMessage): boolean {
    const { host, origin } = headers
    if (host !== WINDOW_HOST && host !== this.browserHost) return false
    if (origin !== undefined) return origin === `http://${host}`
    // Pictures and scripts are asked for without an origin. The application window
    // is left out: it shows no other pages, and loads pictures by a redirect from
    // their own scheme, which counts as foreign.
    const site = headers['sec-fetch-site']
    return host === WINDOW_HOST || site === undefined || site === 'same-origin' || site === 'none'
  }

  private matches(text: string | null | undefined): boolean {
    const given = Buffer.from(text ?? '')
    const wanted = Buffer.from(this.secret)
    return given.length === wanted.length && timingSafeEqual(given, wanted)
  }
}

// Fixed whatever the port, so that the browser keeps the pages' local storage. Only the
// application window finds this server under the name.
export const WINDOW_HOST = 'zelkora.localhost'

function cookieOf(request: IncomingMessage, name: string): string | undefined {
  const cookies = request.headers.cookie?.split('; ') ?? []
  return cookies.find(cookie => cookie.startsWith(`${name}=`))?.slice(name.length + 1)
}
